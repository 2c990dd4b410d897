#include "app/config/stepper_settings.h"

#include "app/config/config_values.h"
#include "app/config/number_text.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace app {

static const QString section = "stepper";

static QString Stored(const char* key, const char* fallback) {
  return GetSettingValue(settingsOwner, section, key, fallback);
}

void LoadStepperSettings() {
  if (!EngineControl) return;
  const auto number = [](const char* key, const char* fallback) { return TextValue(Stored(key, fallback)); };
  Config.StepperEnabled = ToInteger(number("enable", "0"));
  EngineControl->RecCtrl(CTRL_STP_homing_type, float(number("fb_type", "0")));
  EngineControl->RecCtrl(CTRL_STP_homing_channel, float(HexToLong(Stored("fb_channel", "4A"))));
  Config.StepperRange = ToInteger(number("range", "1000"));
  EngineControl->RecCtrl(CTRL_STP_min_pos, float(number("pos_min", "10")));
  Config.StepperMaxPos = float(number("pos_max", "90"));
  EngineControl->RecCtrl(CTRL_STP_pot_target, float(number("pot_target", "0.5")));
}

void SaveStepperSettings() {
  if (!EngineControl) return;
  const auto save = [](const char* key, const QString& text) { SaveSettingValue(settingsOwner, section, key, text); };
  save("enable", QString::number(Config.StepperEnabled));
  save("fb_type", PlainNumber(EngineControl->RecCtrl(CTRL_STP_homing_type)));
  save("fb_channel", QString::number(int(EngineControl->RecCtrl(CTRL_STP_homing_channel)), 16).toUpper());
  save("range", QString::number(Config.StepperRange));
  save("pos_min", SpacedNumber(EngineControl->RecCtrl(CTRL_STP_min_pos)));
  save("pos_max", SpacedNumber(Config.StepperMaxPos));
  save("pot_target", SpacedNumber(EngineControl->RecCtrl(CTRL_STP_pot_target)));
}

}  // namespace app
