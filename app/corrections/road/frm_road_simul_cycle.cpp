// The page of the drive cycle, and the run along it.
#include "app/corrections/hooks.h"
#include "app/corrections/road/frm_road_simul.h"
#include "engine/link/daq_link.h"
#include "platform/clock.h"
#include "platform/places.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

static QString RoadSetting(const char* key) {
  return GetSettingValue(settingsOwner, "roadsimul", key, {});
}

// What a speed of 1 in the cycle's file is in the chosen unit.
constexpr char cycleSpeedUnit[] = "WLTP_speed_unit";
// A missing, zero, negative or unreadable setting gives 1, so the file's speeds are then taken to
// be in the chosen unit already.
static float CycleSpeedUnit() {
  const auto unit = float(TextValue(RoadSetting(cycleSpeedUnit)));
  return unit > 0 ? unit : 1;
}

// Gives missingNumber when there is no fresh speed. UpdateWLTPcycle then records no sample, and
// the trace leaves out its dot, so an old speed is never judged against the band.
static double DrivenSpeed() {
  // The link counts as lost only after seconds; the last speed is stale long before.
  constexpr int silentTicks = 14;  // 0.2 s
  const bool isStale = EngineControl->ChTimeout(CH_ROLLER_M) <= engine::DaqLink::frameTimeout - silentTicks;
  if (!UnitConnected || isStale) return missingNumber;
  return EngineControl->ChValue(CH_ROLLER_M) * RollerSpeedFactor(MainRollerDiameter());
}

// An alarm, the end of a recording or a key may have given the brake other orders.
bool frmRoadSimul::IsOnTheRoad() {
  return EngineControl->ReadCommand(CMD_MODE) == float(TM_ROAD_SIMUL);
}

// Who drives on the road already goes on with it.
bool frmRoadSimul::MayTakeBench() {
  return (IsOnTheRoad() && !RunHasBench()) || IsBenchFreeFor("a drive cycle");
}

// In an inertial test the engine leaves the load cell out: the road would never feel the vehicle push.
void frmRoadSimul::UseTestType(int type) {
  // An open setup window is told first, while Config still holds the old type for the comparison;
  // SetTestType follows in either case.
  if (TestSetupWindow* setup = OpenTestSetup(); setup && Config.TestTypeMode != type) setup->ChooseTestType(type);
  SetTestType(type);
}

Layout frmRoadSimul::DriveCyclePage() {
  // The stored state is set before the handler is attached, so restoring a box does not write its
  // setting again.
  const auto setting = [](const char* name, const char* caption, const char* key) {
    QCheckBox* box = Check(name, caption);
    box->setChecked(TextValue(RoadSetting(key)) != 0);
    platform::Give(box, [box, key] { SaveSettingValue(settingsOwner, "roadsimul", key, int(box->isChecked())); });
    return box;
  };
  const auto display = [](const char* name, const char* text, int chars) {
    QLineEdit* box = Text(name, "*", FontSize{28}, Chars{chars}, Centred, ReadOnly, Back{0});
    box->setText(text);
    box->setFocusPolicy(Qt::NoFocus);
    return box;
  };
  chkEnableWLTPCycle = setting("chkEnableWLTPCycle", "Enable WLTP Cycle", "enable_WLTP_cycle");
  chkWLTPTrial = setting("chkWLTPTrial", "Trial mode", "WLTP_trial_set");
  chkRecTest = setting("chkRecTest", "Record a Standard Test", "record_test");
  cmbAWDmode = Combo("cmbAWDmode", Chars{16}, Tip{"Dyno Profile"}, [this] { cmbAWDmode_Click(); });
  cmdStart = Button("cmdStart", "&Start (F5)", Deliberate, [this] { StartRun(); });
  cmdStop = Button("cmdStop", "&Stop (Esc)", Hidden, [this] { StopRun(); });
  cmdOpenWLTP = Button("cmdOpenWLTP", "&Open", [this] { OpenCycle(); });
  cmdSaveWLTP = Button("cmdSaveWLTP", "Save &Report", Disabled, [this] { SaveReport(); });
  lblWLTPcycleFileName = Label("lblWLTPcycleFileName", {}, "*");
  picWLTP = Named(new CyclePreview, "picWLTP");
  picMAP = Named(new CycleTrace, "picMAP", Hidden);
  fraWLTPCycle = Frame(
      "fraWLTPCycle", "WLTP Cycle",
      Column{
          Row{"Time", txtTime = display("txtTime", "00:00", 5), "Gear", txtGear = display("txtGear", "0", 2), Spring},
          picWLTP, picMAP,
          Row{"WLTP Cycle File", lblWLTPcycleFileName, Spring, cmdOpenWLTP, cmdSaveWLTP, cmdStart, cmdStop}});
  return Column{Row{chkEnableWLTPCycle, chkRecTest, chkWLTPTrial, Spring,
                    lblAWDmode = Label("lblAWDmode", "Roller Channels", 565), cmbAWDmode},
                fraWLTPCycle};
}

void frmRoadSimul::LoadCyclePage() {
  // Two settings are involved: this one decides whether the trial box is shown, and WLTP_trial_set
  // holds whether it is checked.
  if (TextValue(RoadSetting("WLTP_trial")) == 0) chkWLTPTrial->hide();
  fraWLTPCycle->setEnabled(chkEnableWLTPCycle->isChecked());
  connect(chkEnableWLTPCycle, &QCheckBox::toggled, fraWLTPCycle, &QWidget::setEnabled);
  for (QLineEdit* box : {txtTime, txtGear}) ForeColour(box, 0x00FF00);
  for (Timer* timer : {&Timer1, &tmrFrame}) timer->setTimerType(Qt::PreciseTimer);
  if (const QString path = RoadSetting("WLTP_file"); LoadRoadCycleFile(path, CycleSpeedUnit())) ShowCycleName(path);
  picWLTP->DrawCyclePreview();

  // A change of tab must not disturb a drive, so it is ignored from the lead-in on. The call below
  // is needed because Load has restored the tab before this connection exists, and it has to
  // follow the loading of the cycle: without one, StartCycleTrace falls back to the preview.
  const auto followPage = [this] {
    if (IsDriving()) return;
    stab->currentIndex() == CyclePage ? StartCycleTrace(Phase::LiveView) : Enter(Phase::Preview);
  };
  connect(stab, &QTabWidget::currentChanged, this, followPage);
  followPage();
  // The recorded test is forgotten before the phase changes, so a later StopRun does not end a
  // recording that is already over. Ways out that belong to a run leave the brake's orders alone;
  // the others stop the drive and release the road.
  OnWayOut(this, [this](WayOut way) {
    // Who ends the recording, at the console for one, ends the run: the bench now slows the vehicle down.
    if (way == WayOut::RunEnded && std::exchange(recordedTest, TestId::None) != TestId::None) Enter(Phase::Preview);
    if (IsOfRun(way)) return;
    if (IsDriving()) Enter(Phase::Preview);
    ReleaseRoad();
    if (way == WayOut::ProgramEnds && formerTestType) SetTestType(*formerTestType);
  });
}

void frmRoadSimul::ShowCycleName(const QString& path) {
  lblWLTPcycleFileName->setText(fontMetrics().elidedText(path, Qt::ElideLeft, 300));
  lblWLTPcycleFileName->setToolTip(path);
}

// If the window has closed during the dialog or the file does not load, settings, name and preview
// stay as they were. A newly opened file is read in the unit chosen now, hence the stored 1. The
// button is disabled during a drive, so the cycle cannot be exchanged under it.
void frmRoadSimul::OpenCycle() {
  const QPointer<Form> self = this;
  const QString last = RoadSetting("WLTP_file");
  const QString path =
      AskOpenFile({}, "CSV Files (*.csv)|*.csv|All Files|*.*", last.isEmpty() ? FindFile("sample_cycle.csv") : last);
  if (!self || !LoadRoadCycleFile(path)) return;
  SaveSettingValue(settingsOwner, "roadsimul", "WLTP_file", path);
  SaveSettingValue(settingsOwner, "roadsimul", cycleSpeedUnit, 1);
  ShowCycleName(path);
  picWLTP->DrawCyclePreview();
  Enter(Phase::Preview);
}

// Works without a window too, since the cycle is kept outside it. From km/h to mph a stored 1
// becomes about 0.621, so that a 100 in the file loads as 62.1 next time. The samples are
// converted along with it, or one report would mix two units.
void frmRoadSimul::ConvertCycle(const UnitChange& units) {
  const auto convert = [&units](float speed) { return units.Speed(speed); };
  SaveSettingValue(settingsOwner, "roadsimul", cycleSpeedUnit, convert(CycleSpeedUnit()));
  LoadedCycle.ConvertSpeeds(convert);
  auto* window = Loaded<frmRoadSimul>();
  if (!window) return;
  for (CycleSample& sample : window->CycleResults) {
    for (float* speed : {&sample.low, &sample.high, &sample.speed}) *speed = convert(*speed);
  }
  window->picWLTP->DrawCyclePreview();
}

// --- Trace -----------------------------------------------------------------------------------------------------------

void frmRoadSimul::Enter(Phase next) {
  // Makes timers and controls follow the phase. The timers run in the live view as well, where the
  // trace moves but UpdateWLTPcycle records nothing.
  phase = next;
  const bool isTraced = phase != Phase::Preview;
  picWLTP->setVisible(!isTraced);
  picMAP->setVisible(isTraced);
  for (Timer* timer : {&Timer1, &tmrFrame, &tmrUpdate}) isTraced ? timer->start() : timer->stop();
  // Read before the buttons swap, because hiding the focused one moves the focus elsewhere. It is
  // then handed to the button that takes its place, so the keyboard keeps working on the same
  // spot.
  const bool hadFocus = cmdStart->hasFocus() || cmdStop->hasFocus();
  cmdStart->setVisible(!IsDriving());
  cmdStop->setVisible(IsDriving());
  if (hadFocus) (IsDriving() ? cmdStop : cmdStart)->setFocus();
  // These would change the cycle, the drive mode or the recording under a run. The trial box is
  // left out, so trial mode can be switched while driving.
  for (QWidget* control : std::initializer_list<QWidget*>{cmdOpenWLTP, cmbAWDmode, chkEnableWLTPCycle, chkRecTest}) {
    control->setEnabled(!IsDriving());
  }
  cmdSaveWLTP->setEnabled(ResultsUnsaved && !IsDriving());
  setWindowTitle(LangText(IsDriving() ? texts::CycleRunning : texts::RoadSimulation));
}

double frmRoadSimul::CycleTime() const {
  // The start lies in the future during the lead-in; the time then stands at 0 instead of being
  // negative.
  return std::max(Now() - TraceStartTime, 0.0);
}

void frmRoadSimul::StartCycleTrace(Phase next) {
  constexpr int maximised = 2;
  // Without a cycle there is nothing to look at but the words that say so.
  if (next == Phase::LiveView && LoadedCycle.RoadCycleTable.empty()) return Enter(Phase::Preview);
  // For this second CycleTime stays 0 and the trace stands still. In a lead-in, UpdateWLTPcycle
  // begins the run as soon as the moment is reached.
  TraceStartTime = Now() + 1;  // the driver's moment to get ready
  isInBand = true;
  picMAP->Restart();
  Enter(next);
  WindowState(this, maximised);
  if (UnitConnected) TellUnit('R');
  ShowFrame();
}

void frmRoadSimul::ShowFrame() {
  const double time = CycleTime();
  picMAP->Show(time, DrivenSpeed());
  const auto show = [](QLineEdit* box, const QString& text) {
    if (box->text() != text) box->setText(text);
  };
  const RoadCycleRow row = LoadedCycle.Row(LoadedCycle.At(time).CycleRow);
  // Past the end of the cycle the row has no duration, and the last gear stays on display. The
  // time is shown during a drive only: 75.4 s reads 01:15, and the minutes start again at 00 after
  // an hour.
  if (row.Duration > 0) show(txtGear, QString::number(row.Gear));
  if (IsDriving()) show(txtTime, QString::asprintf("%02d:%02d", int(time) / 60 % 60, int(time) % 60));
}

// --- Run -------------------------------------------------------------------------------------------------------------

bool frmRoadSimul::MayDiscardResults() {
  return !ResultsUnsaved || AskBeforeDestroying("WLTP test has not been saved!\nDo you wish to discard it?");
}

// The questions and StopRun may let the window close or the link drop, so both are tested again
// before anything is changed. A restart during a drive asks neither for the bench nor about the
// old results, which are cleared.
void frmRoadSimul::StartRun() {
  const QPointer<Form> self = this;
  if (QuestionOpen()) return;
  if (!UnitConnected) return ShowMessage(LangText(texts::Disconnected), MessageIcon::Warning);
  if (IsDriving()) {
    StopRun();  // it starts again from the beginning
  } else if (!MayTakeBench() || !MayDiscardResults()) {
    return;
  }
  if (!self || !IsLoaded() || !UnitConnected) return;
  if (txtSimulMass->Value() < txtMinMass->Value()) txtSimulMass->Enter(txtMinMass->Value());
  CycleResults.clear();
  ResultsUnsaved = false;
  for (QLineEdit* box : {txtTime, txtGear}) ForeColour(box, 0x00FF00);
  // The phase has to be LeadIn before the tab changes: followPage ignores the change during a
  // drive, but would otherwise start the live view over this trace.
  StartCycleTrace(Phase::LeadIn);
  stab->setCurrentIndex(CyclePage);
}

void frmRoadSimul::BeginRun() {
  if (!MayTakeBench() || QuestionOpen()) return Enter(Phase::Preview);  // somebody has taken the bench meanwhile
  // Remembered only when another type is replaced, so a second run does not overwrite the
  // operator's type with the road simulation. If he had the inertial type, Config holds that again
  // while the settings are saved, and UseTestType then switches to the road.
  if (Config.TestTypeMode != TM_ROAD_SIMUL) formerTestType = Config.TestTypeMode;
  Config.TestTypeMode = formerTestType.value_or(TM_ROAD_SIMUL);
  SaveAllSettings();  // as each run does, with the operator's own type
  UseTestType(TM_ROAD_SIMUL);
  hooks::TakeBench();
  // Set directly, without Enter: the controls and timers are the same for LeadIn and Running, as
  // both count as driving.
  phase = Phase::Running;
  ResultsUnsaved = true;
  SendByProgram(CMD_MODE, float(TM_ROAD_SIMUL));
  SetConnectionState(LINK_DECIDE);
  const QPointer<Form> self = this;
  // Starting the recording can let events run in which the window closes or the run stops. A
  // recording that then has no run is ended at once; otherwise its id is kept so that StopRun can
  // end it.
  if (!chkRecTest->isChecked() || !hooks::StartTest()) return;
  if (!self || !RoadRunActive()) return hooks::EndTest();  // it was stopped while the recording began
  recordedTest = Tests.Id(0);
  raise();
  activateWindow();
}

// The rollers go on as the road does: the vehicle may be at speed.
void frmRoadSimul::StopRun() {
  Enter(Phase::Preview);
  // Forgotten before EndTest, so that the handler of OnWayOut finds no recording of this run and
  // does not enter the preview a second time.
  if (std::exchange(recordedTest, TestId::None) == TestId::None) return;
  const QPointer<Form> self = this;
  hooks::EndTest();
  if (self) activateWindow();
}

// An operator who has chosen this type of test himself keeps his road.
void frmRoadSimul::ReleaseRoad() {
  if (formerTestType && Config.TestTypeMode == TM_ROAD_SIMUL && !IsRecording()) {
    SendUnitParameter(CMD_MODE, float(TM_INERTIAL));
  }
}

// Called every 50 ms, which gives up to 20 samples a second. It also turns the lead-in into the
// run, and BeginRun may close the window or fall back to the preview, hence the test after it.
void frmRoadSimul::UpdateWLTPcycle() {
  const QPointer<Form> self = this;
  if (phase == Phase::LeadIn && Now() >= TraceStartTime) BeginRun();
  if (!self || !RoadRunActive()) return;
  if (!UnitConnected || !IsOnTheRoad()) return StopRun();
  const double time = CycleTime();
  const float target = LoadedCycle.At(time).target, tolerance = LoadedCycle.CycleTolerance;
  const CycleSample sample{float(time), target - tolerance, target + tolerance, float(DrivenSpeed())};
  // A gap in the measurement is neither recorded nor counted as leaving the band; the run goes on
  // with the next valid speed.
  if (std::isnan(sample.speed)) return;
  CycleResults.push_back(sample);
  // The first sample is accepted whatever it is. After that, a target of 50 with a tolerance of 2
  // allows 48 to 52, limits included; 52.3 ends the run unless trial mode is on. The sample that
  // ends it is already in the results.
  isInBand = CycleResults.size() == 1 || (sample.low <= sample.speed && sample.speed <= sample.high);
  if (isInBand || chkWLTPTrial->isChecked()) return;
  for (QLineEdit* box : {txtTime, txtGear}) ForeColour(box, 0x5050FF);
  StopRun();
}

void frmRoadSimul::SaveReport() {
  if (!ResultsUnsaved) return;
  const QPointer<Form> self = this;
  // Composed before the dialog, so writing it needs nothing of the window, which may close
  // meanwhile. A cancelled dialog or a failed write leaves the results unsaved and the button
  // enabled.
  const QByteArray report = CycleReport(CycleResults);
  const QString path = AskSaveFile("Save WLTP Report", "Text Files (*.txt)|*.txt|All Files|*.*", TestFolder, "*.csv");
  if (path.isEmpty() || !WriteOrWarn(path, report) || !self) return;
  ResultsUnsaved = false;
  cmdSaveWLTP->setEnabled(false);
}

}  // namespace app
