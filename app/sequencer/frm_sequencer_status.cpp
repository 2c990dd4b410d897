#include "app/sequencer/frm_sequencer_status.h"

#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/profile/gps_track.h"
#include "app/sequencer/sequence_run.h"
#include "app/sequencer/steps/step_test.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

constexpr int statusGreen = 0x00FF00, statusBlack = 0;
constexpr const char* chosenPlace = "_chosen";  // former versions have stored, without this, where it opened by itself

// Controls that blink or come and go keep their room, so that the others stand still.
static void KeepRoomOf(std::initializer_list<QWidget*> controls) {
  for (QWidget* control : controls) {
    QSizePolicy policy = control->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    control->setSizePolicy(policy);
  }
}

frmSequencerStatus::frmSequencerStatus()
    : ProgramWindow("frmSequencerStatus", "Sequencer Status", 537, KeepsFontSizes) {
  const auto disable = [this] {
    if (cargando) return;
    Config.ShowSequencerStatus = !chkDisableSeq->isChecked();
    StoreSetting("sequencer/ShowSequencerStatus");
  };
  lblSequencer = Label("lblSequencer", "-", FontSize{24}, Fore{statusGreen}, Centred, Growing);
  Content(Column{
      picContainer = Panel("picContainer", Back{statusBlack}, Row{lblSequencer}),
      Row{Column{Row{lbletloop = Label("lbletloop", "Loop:", FontSize{8}, Hidden),
                     lblLoop = Label("lblLoop", "0", FontSize{18}, Hidden), Spring,
                     lblTime = Label("lblTime", "0", FontSize{18}, RightAligned, Hidden),
                     txtSteadyTimer = Text("txtSteadyTimer", FontSize{14}, Chars{6}, RightAligned, ReadOnly,
                                           Back{statusBlack}, Fore{statusGreen}, Hidden)},
                 Fields{{lblRPM = Label("lblRPM", "RPM", Hidden), pgbRPM = Progress("pgbRPM", Hidden)},
                        {lblTHR = Label("Label2", "THR", Hidden), pgbTHR = Progress("pgbTHR", Range{0, 100}, Hidden)}}},
          picStep = Picture("picStep", Width{110}, Height{110}, Back{statusBlack}, Hidden,
                            Tip{"Across: the speed against its target. Down: the change of the load."}),
          picGPS = Picture("picGPS", Width{140}, Height{110}, Hidden)},
      lblKeysMessage = Label("lblKeysMessage", "(Press any key to stop the Sequencer)", 538, FontSize{14}, Centred),
      chkDisableSeq = Check("chkDisableSeq", "Do not display this message again", 201, disable),
  });
  picAUX = Picture("picAUX", Hidden);
  picAUX->setParent(picGPS);
  cirStep = Picture("cirStep", Width{14}, Height{14}, Back{statusGreen});
  cirStep->setParent(picStep);
  picContainer->layout()->setContentsMargins(8, 8, 8, 8);
  lblSequencer->setTextFormat(Qt::PlainText);
  lblSequencer->setMinimumWidth(1);  // a long line does not widen the window
  setMinimumWidth(520);
  pgbRPM->setFormat("%v");
  txtSteadyTimer->setFocusPolicy(Qt::NoFocus);
  chkDisableSeq->setFocusPolicy(Qt::NoFocus);
  KeepRoomOf({lblKeysMessage, lblTime, lblRPM, pgbRPM, lblTHR, pgbTHR});
}

static bool AnyKeyStops() {
  return Config.TestTypeMode > TM_STEADY;
}

void frmSequencerStatus::Load() {
  const Loading loading(this);
  Topmost(true);
  chkDisableSeq->setChecked(!Config.ShowSequencerStatus);
  chkDisableSeq->setVisible(SequencerState.SequencerRunning);  // step tests always need this window
  if (!AnyKeyStops()) lblKeysMessage->setText("(Press Esc to stop the Sequencer)");
  if (!SequencerState.SequencerRunning) UpdateTimerStatus();
  if (!RestoreWindowPlacement(this, chosenPlace) && MainWindow.estado) {
    resize(minimumWidth(), 240);
    const QPoint frame(0, 30);  // its title bar
    // Over the vehicle's data, which nobody needs during a run; Stop and the sliders, on the right, stay in sight.
    // Without the set-up it stands above the status bar, with some air, as its content may make it a little higher.
    const auto* setup = dynamic_cast<QWidget*>(OpenTestSetup());
    move(setup && setup->isVisible() ? setup->mapToGlobal(setup->rect().bottomLeft() - rect().bottomLeft()) - frame
                                     : MainWindow.estado->mapToGlobal(QPoint(MainWindow.estado->width() - 1, -10)) -
                                           rect().bottomRight() - frame);
  }
  tmrBlink.start();
}

void frmSequencerStatus::KeyDown(int& key, int shift) {
  if (key == keys::Shift || key == keys::Ctrl || key == keys::Alt) return;  // the first half of a relay's key
  const bool isStart = key == keys::F5 && !shift, isStep = key == keys::F8 && !shift;
  // This window has taken the focus from the one in which a script is being stepped through.
  auto* sequencer = Loaded<frmSequencer>();
  if (sequencer && ((isStep && SequencerState.ScriptRunActive) || (isStart && IsSequencerPaused())))
    return sequencer->KeyDown(key, shift);
  hooks::HandleRemoteKey(key, shift);
  if (key == 0 || keys::IsRepeat()) return;
  if (key != keys::Escape && !isStart && !AnyKeyStops()) return;
  key = 0;
  close();
}

void frmSequencerStatus::Unload() {
  // Which place leaves the controls free is another one at each run: only one that somebody has chosen is kept.
  if (openedAt.isValid() && Place() != openedAt) SaveWindowPlacement(this, chosenPlace);
  if (!stopsTheRun || !EngineControl || ProgramClosing) return;
  StopSequencer();
  if (IsRecording() && RunState() >= WM_RECORD) StopRun();
}

void DismissSequencerStatus() {
  auto* status = Loaded<frmSequencerStatus>();
  if (!status) return;
  status->stopsTheRun = false;
  status->close();
}

QRect frmSequencerStatus::Place() const {
  return {pos(), size()};
}

void frmSequencerStatus::Blink() {
  if (!openedAt.isValid()) openedAt = Place();  // by now the desktop has put it where it stays
  // Brings the keyboard back to this window, unless a question or a paused sequence needs it.
  if (!QuestionOpen() && !IsSequencerPaused()) activateWindow();
  lblKeysMessage->setVisible(lblKeysMessage->isHidden());
  ShowControlBar();
  if (done) Highlight(std::exchange(blink, !blink));
}

void frmSequencerStatus::ShowControlBar() {
  const int mode = BrakeMode();
  const bool isSpeed = KindOfBrakeMode(mode).holdsSpeed, isBrake = mode == TM_BRAKE;
  lblRPM->setVisible(mode != TM_INERTIAL);
  pgbRPM->setVisible(mode != TM_INERTIAL);
  pgbTHR->setValue(std::clamp(ToLong(UnitParameterOr(CMD_THR1, 0)), 0, 100));
  if (!isSpeed && !isBrake) return;
  const int most = isBrake ? 100 : std::max(Config.max_engine_rpm, 1);
  pgbRPM->setMaximum(most);
  pgbRPM->setValue(std::clamp(
      ToLong(isBrake ? UnitParameterOr(CMD_BRAKE1, Config.manual_brake_Value) : EngineControl->ChValue(CH_PID_REF)), 0,
      most));
  lblRPM->setText(isBrake ? "BRK" : "RPM");
  BackColour(lblRPM, isBrake ? colours::warning : BackColour(this));
  ForeColour(lblRPM, isBrake ? colours::white : colours::text);
}

void frmSequencerStatus::Highlight(bool on) {
  BackColour(picContainer, on ? statusGreen : statusBlack);
  ForeColour(lblSequencer, on ? statusBlack : statusGreen);
}

void frmSequencerStatus::UpdateStatusText(const QString& txt) {
  lblSequencer->setText(txt);
  if (Config.TestTypeMode == TM_STEADY) Highlight(done);
}

void frmSequencerStatus::UpdateStatus(const QString& cadena, float rpm, float THR) {
  UpdateStatusText(cadena);
  lblTHR->setVisible(rpm != 0 || THR != 0);
  pgbTHR->setVisible(rpm != 0 || THR != 0);
  pgbTHR->setValue(std::clamp(ToLong(THR), 0, 100));
  if (SequencerState.SequencerRunning && SequencerState.sequencer_type == SEQ_DRIVE_PROFILE) {
    DrawGpsPosition(picGPS, picAUX, TEST_SIMULATION, EngineControl->SimulationPosition());
  }
}

void frmSequencerStatus::UpdateLblLoop(int loop_val, bool visible_) {
  lblLoop->setNum(loop_val);
  lblLoop->setVisible(visible_);
  lbletloop->setVisible(visible_);
}

void frmSequencerStatus::ShowTime(const QString& text) {
  lblTime->setText(text);
  lblTime->setVisible(!text.isEmpty());
}

void frmSequencerStatus::UpdateTimerStatus() {
  if (!KindOfTest(Config.TestTypeMode).measuresSteps) return;
  txtSteadyTimer->show();
  txtSteadyTimer->setText(PlainNumber(StepRecordTime()));
  UpdateStatus("Step: " + QString::number(StepTarget()), float(StepTarget()), ThrottleOfSteps());
}

void frmSequencerStatus::ShowStability(float speed, float load, bool stable, double secondsLeft) {
  // A value far off the target leaves the marker at the edge.
  const auto place = [](float off, int room, int own) {
    return std::clamp(ToLong((off + 0.5) * room - own / 2.0), 0, std::max(room - own, 0));
  };
  cirStep->move(place(speed, picStep->width(), cirStep->width()), place(load, picStep->height(), cirStep->height()));
  BackColour(picStep, stable ? statusGreen : statusBlack);
  BackColour(cirStep, stable ? statusBlack : statusGreen);
  txtSteadyTimer->setText(NumberOrDash(secondsLeft, 1));
}

}  // namespace app
