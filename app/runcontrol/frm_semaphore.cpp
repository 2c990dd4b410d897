#include "app/runcontrol/frm_semaphore.h"

#include <cmath>

#include "app/channels/channels.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

int MessageWindowMode = 0;

constexpr int white = 0xFFFFFF;

enum Mode { StartLights = 2, Steady = 3, Coasting = 4, HiddenGauges = 5 };

// To be read from three metres away.
constexpr FontSize huge{80}, large{64}, medium{20};

frmSemaphore::frmSemaphore() : ProgramWindow("frmSemaphore", "Message", {}, KeepsFontSizes) {
  constexpr const char* lamps[] = {"light_red", "light_green", "light_amber"};
  const auto lamp = [&](int i) {
    auto* picture = imgSemaphore[size_t(i)] = Label(At("imgSemaphore", i), "", Hidden);
    picture->setPixmap(Icon(lamps[i]).pixmap(176));
    return picture;
  };
  const auto speed = [&](int i, QLabel* caption, QLabel* value) {
    return Item(Column{Row{caption, lblRpm[size_t(i)] = Label(At("lblRpm", i), "RPM", medium)}, value});
  };
  Content(Column{
      Row{Many(3, lamp), Gap(16), lblStatus = Label("lblStatus", "GO", huge, Bold, Growing)},
      Gap(8),
      picRPM = Frame("picRPM", "",
                     Row{speed(0, Label("lblCurrent", "Current", medium),
                               txtActual = Label("txtActual", "0", large, Bold, Width{340})),
                         Gap(40),
                         speed(1, lblStart = Label("lblStart", "Start", medium),
                               txtStartRPM = Label("txtStartRPM", "0", large, Width{340}))}),
      Gap(8),
      lblMessage = Label("lblMessage", "Warm up the engine and press the button to start the test.", 57, medium,
                         Wrapped, Growing),
      Row{chkDisable = Check("chkDisable", "", "*", [this] { Disable(); }), Spring,
          cmdFixControls = Button("cmdFixControls", "Fix Controls", [] { FindHiddenControls(); }),
          cmdCancel = Button("cmdCancel", "Cancel", [this] { close(); })},
  });
}

void frmSemaphore::Load() {
  BackColour(picRPM, white);
  lblMessage->setAlignment(Qt::AlignTop | Qt::AlignLeft);
  resize(820, 540);
  RestoreWindowPlacement(this);
  Topmost(true);
}

void frmSemaphore::Resize() {
  constexpr int blue = 0xFFC0C0, yellow = 0xA0FFFF;
  Background().Clear();
  // The lower half of the gradient lies outside.
  PaintGradient(Background(), 0, width(), 2 * height(), MessageWindowMode == Coasting ? yellow : blue, white);
}

void frmSemaphore::Show(Lamp lamp, const QString& word) {
  for (size_t i = 0; i < imgSemaphore.size(); ++i) imgSemaphore[i]->setVisible(i == size_t(lamp));
  lblStatus->setText(word);
}

static QString Whole(float value) {
  return QString::number(ToLong(std::floor(value)));
}

void frmSemaphore::ShowPrompt(const QString& caption, const QString& prompt, float speed) {
  setWindowTitle(caption);
  lblMessage->setText(prompt);
  txtStartRPM->setText(Whole(speed));
}

static void PrepareVehicle() {
  SetRatioEnabled(0);
  if (Config.OpenThrottle) SendUnitParameter(CMD_THR1, Config.fixed_thr_on_Value);
}

void frmSemaphore::ShowMessage(int mode) {
  MessageWindowMode = mode;
  const bool isWarning = mode == HiddenGauges;
  {
    const Loading loading(this);
    const bool isEngineSpeed = int(EngineControl->RecCtrl(CTRL_ramp_rpm_mode)) == RAM_ENGINE;
    for (QLabel* unit : lblRpm) unit->setText(isEngineSpeed ? LangText(49) : MeasurementUnits.SpeedUnitText);
    lblStart->setText(mode == Coasting ? "End" : "Start");
    picRPM->setVisible(!isWarning);
    lblStatus->setVisible(!isWarning);
    cmdFixControls->setVisible(isWarning);
    cmdCancel->setVisible(isWarning);
    chkDisable->setVisible(isWarning || mode == StartLights);
    chkDisable->setText(LangText(isWarning ? 201 : 200));
    chkDisable->setChecked(false);
  }
  switch (mode) {
    case StartLights: {
      PrepareVehicle();
      const bool isAutomatic = EngineControl->RecCtrl(CTRL_AutomaticStart) != 0;
      if (isAutomatic && EngineControl->RecCtrl(CTRL_auto_rpm_ini) == 0)
        EngineControl->RecCtrl(CTRL_auto_rpm_ini, 6000);
      ShowPrompt(LangText(32), LangText(isAutomatic ? 195 : 57), GetStartDisplayValue());
      break;
    }
    case Steady:
      PrepareVehicle();
      ShowPrompt("Stabilization / Precharge", LangText(557), GetSteadyDisplayTarget());
      steady.Begin();
      break;
    case Coasting:
      ShowPrompt(LangText(33), LangText(551), GetCoastEndDisplayValue());
      Show(Lamp::Amber, "CLUTCH");
      break;
    case HiddenGauges:
      for (QLabel* lamp : imgSemaphore) lamp->hide();
      setWindowTitle("Message");
      lblMessage->setText(LangText(812));
      break;
  }
  if (isWarning) adjustSize();
  Resize();
  show();
  Timer1.start(isWarning ? 10000 : 100);
  if (!isWarning) Update();
}

void WarnOfHiddenGauges(bool show) {
  // Start lights matter more.
  if (show && MessageWindowMode == 0 && RunState() <= WM_GAUGES) Get<frmSemaphore>()->ShowMessage(HiddenGauges);
  if (!show && MessageWindowMode == HiddenGauges) UnloadSafe(Loaded<frmSemaphore>());
}

void frmSemaphore::Update() {
  txtActual->setText(Whole(EngineControl->RecCtrl(CTRL_current_speed_filt)));
  const int state = RunState();
  if (state == WM_RED) Show(Lamp::Red, "SLOW");
  if (state == WM_GREEN) Show(Lamp::Green, "GO");
  if (state == WM_STEADY) {
    const SteadyPhase::Advice advice = steady.Step();
    Show(advice.lamp, advice.word);
    if (advice.isOver) NextRunState(0);  // again and again until it counts
  }
  if (state <= WM_GAUGES) close();  // the run is off
}

void frmSemaphore::Tick() {
  MessageWindowMode == HiddenGauges ? void(close()) : Update();
}

void frmSemaphore::Disable() {
  if (cargando) return;
  if (MessageWindowMode == StartLights) EngineControl->RecCtrl(CTRL_AutomaticStart, 0);
  if (MessageWindowMode != HiddenGauges) return;
  if (chkDisable->isChecked()) Config.show_hidden_controls_message = 0;
  close();
}

void frmSemaphore::KeyDown(int& key, int shift) {
  if (key == platform::keys::Escape) {
    close();
    return;
  }
  const int pressed = key;
  HandleRemoteKey(*this, key, shift);
  if (pressed == platform::keys::F5 && shift == 0) NextRunState(0);
}

static bool IsWaiting(int state) {
  return state == WM_RATIO || state == WM_STEADY || state == WM_RED || state == WM_GREEN;
}
static bool IsUnderWay(int state) {
  return state == WM_RECORD || state == WM_COASTING;
}

static void TakeRunBack() {
  const int state = RunState();
  if (IsUnderWay(state)) StopRun();
  if (IsWaiting(state)) CallOffRun();
}

void frmSemaphore::Unload() {
  if (std::exchange(MessageWindowMode, 0) == HiddenGauges) return;
  SaveWindowPlacement(this);
  // Once it is gone: the run may need a new one at once.
  if (IsWaiting(RunState()) || IsUnderWay(RunState())) {
    QTimer::singleShot(0, EngineControl.data(), TakeRunBack);
  }
}

}  // namespace app
