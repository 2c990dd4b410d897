#include "app/config/link/power_supplies.h"

#include <algorithm>
#include <vector>

#include "app/config/config_values.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/link/unit_window.h"
#include "app/services/services.h"
#include "platform/forms/form.h"
#include "platform/wait.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace app {

std::array<float, mostPowerSupplies> VrxValue{};
std::array<int, mostPowerSupplies> VrxStatusCode{}, VrxStatusHold{};

void UpdateVrxStatus() {
  const int count = std::min<int>(Config.max_vrx, mostPowerSupplies);
  for (int i = 0; i < count; ++i) {
    const float raw = EngineControl->ChRaw(CH_CAN_VRX1 + i);
    if (raw < 0) {
      VrxStatusCode[i] = ToInteger(raw);
      VrxStatusHold[i] = 60;
    } else {
      VrxValue[i] = raw / 500;
    }
    if (VrxStatusHold[i] > 0 && --VrxStatusHold[i] == 0) VrxStatusCode[i] = 0;
  }
}

QString VrxStatusText(int code) {
  if (code >= 0) return {};
  switch (code) {
    case -8:
      return "Positive Leakage";
    case -9:
      return "Negative Leakage";
  }
  static constexpr int texts[] = {811, 733, 734, 735, 736, 737, 738, 0, 0, 724, 739, 740};  // by code, from -1 on
  return code >= -int(std::size(texts)) ? LangText(texts[-code - 1]) : "NOK";
}

static std::vector<int> SuppliesInUse() {
  switch (int(UnitParameterOr(CMD_DRIVE_MODE, WD_FRONT))) {
    case WD_FRONT:
      return {0};
    case WD_REAR:
      return {1};
    case WD_AWD_MODE:
      return {0, 1};
    case WD_HUB2_FRONT:
      return {0, 2};
    case WD_HUB2_REAR:
      return {1, 3};
    case WD_HUB4_AWD:
      return {0, 1, 2, 3};
    default:
      return {};
  }
}

static QString Faults(const std::vector<int>& supplies) {
  if (EngineControl->ChTimeout(CH_CAN_VRX1) == 0) return "    " + LangText(texts::NoData) + "\r\n";
  QString faults;
  for (const int supply : supplies) {
    if (VrxStatusHold[supply] == 0) continue;
    faults += QString("    VRX%1 : %2\r\n").arg(supply).arg(VrxStatusText(VrxStatusCode[supply]));
  }
  return faults;
}

bool CheckVrxBeforeStart() {
  if (!Config.check_CAN_brakes || !EngineControl) return true;
  const std::vector<int> supplies = SuppliesInUse();
  for (;;) {
    const QString faults = Faults(supplies);
    if (faults.isEmpty()) return true;
    const Answer answer = Ask({QString(LangText(texts::BrakeSuppliesNotReady)).replace("%s", faults),
                               MessageIcon::Warning, "VRX", Buttons::AbortRetryIgnore});
    if (answer != Answer::Retry) return answer == Answer::Ignore;
    const QWidget* dashboard = OpenForm<DashboardWindow>();
    const QPointer<QWidget> gauges = dashboard ? dashboard->window() : nullptr;
    if (gauges) gauges->setCursor(Qt::WaitCursor);
    platform::Wait(1);
    if (gauges) gauges->unsetCursor();
    if (!EngineControl) return false;  // the program was closed meanwhile
  }
}

}  // namespace app
