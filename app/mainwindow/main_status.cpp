#include "app/mainwindow/main_status.h"

#include "app/config/config.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/mainwindow/commands.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "platform/clock.h"
#include "platform/forms/colours.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;
using platform::Deadline;

namespace app {

static void Show(const char* panel, const QString& text) {
  if (MainWindow.estado) MainWindow.estado->Text(panel, text);
}

static QString UnitName() {
  const int model = UnitModel();
  if (model <= 0) return " (QV?)";
  QString name = model == DEVICE_QV1_PLUS ? " (VI1+" : " (QV" + QString::number(model);
  if (model <= DEVICE_QV3) name += " v" + PlainNumber(RecCtrl(CTRL_vFW));
  return name + ')';
}

void ShowConnection() {
  const char* picture = !UnitConnected ? "disconnected" : ConnectionState >= LINK_STOPPED ? "connected" : "connecting";
  const int text = !UnitConnected                    ? texts::Disconnected
                   : ConnectionState >= LINK_STOPPED ? texts::Connected
                                                     : texts::Connecting;
  if (MainWindow.estado) MainWindow.estado->Picture("connect", platform::Icon(picture));
  Show("connect", UnitConnected ? LangText(text) + UnitName() : LangText(text));
}

void UpdatePanels() {
  platform::StatusBar* bar = MainWindow.estado;
  if (!bar) return;
  if (EngineControl->TestComparison()) {
    bar->Add("test2", 3000, 3);
  } else {
    bar->Remove("test2");
  }
}

void OpenPanelWindow(const QString& key) {
  if (key == "warning") ShowAlarmWarning();
  // The search closes the link.
  if (key == "connect" && CanUseCommand("mnAuto") && RunState() <= WM_GAUGES) SearchUnit();
  // These leave a run alone: what it records can not be changed in them meanwhile.
  if (key == "weather") ShowWeatherStation();
  if (key == "OBDII") ShowObdii();
  if (key == "KLN") ShowKln();
  if (key == "CAN") ShowExternalDataSources();
}

// What the unit's controller does. Its target may change many times a second: the panel follows once a second.
static void ShowPidStatus(int mode, int target, int brake) {
  static Deadline next(0);
  static int lastMode = 0;
  static QString text;
  static bool follows = false;
  const BrakeModeKind& kind = KindOfBrakeMode(mode);
  if (*kind.name) text = kind.text != 0 ? LangText(kind.text) : kind.name;
  if (kind.holdsSpeed || mode == TM_BRAKE) text += ": " + QString::number(kind.holdsSpeed ? target : brake);
  const auto show = [] { Show("PID_stat", text); };
  if (next.Passed() || mode != lastMode) {
    show();
    next.Set(1);
    lastMode = mode;
  } else if (!std::exchange(follows, true)) {
    platform::Timer::singleShot(1000, qApp, [show] { follows = false, show(); });
  }
}

void ShowUnitParameter(int key, float& value) {
  static int mode = 0, target = 0, brake = 0;
  switch (key) {
    case CMD_RELAYS:
      if (value < 0 || value > 255) value = 0;
      ApplyRelayOutputs(int(value));
      return;
    case CMD_BRAKE1:
      value = std::clamp(value, 0.f, 100.f);
      brake = ToLong(value);
      break;
    case CMD_PID_TARGET:
      value = std::max(value, 0.f);
      target = ToLong(value);
      break;
    case CMD_RAMP_RATE:
      return mode == TM_RAMP ? ShowPidStatus(mode, ToLong(value), brake) : void();
    case CMD_MODE:
      if (value < 0 || value >= float(TM_END)) value = 0;
      mode = int(value);
      break;
    default:
      return;
  }
  ShowPidStatus(mode, target, brake);
  if (key == CMD_PID_TARGET && Config.TestTypeMode == TM_STEADY) StepTargetChanged(value);
}

}  // namespace app
