/*
 * Reads and writes the settings of the section "stepper", some of which live in Config and the
 * others in the engine. Both directions walk one table, so a new row is loaded and saved alike.
 * Without an engine neither does anything, since the places of the engine would call into it.
 */
#include "app/config/stepper_settings.h"

#include "app/config/config_values.h"
#include "app/config/settings_catalogue.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace app {

static const std::vector<Setting>& StepperSettings() {
  // Built at the first call and then kept. A default is parsed like a stored text, so "4A" means
  // 74.
  static const std::vector<Setting> settings = {{"enable", "0", Config.StepperEnabled},
                                                {"fb_type", "0", Item(CTRL_STP_homing_type)},
                                                {"fb_channel", "4A", HexItem(CTRL_STP_homing_channel)},
                                                {"range", "1000", Config.StepperRange},
                                                {"pos_min", "10", Spaced(Item(CTRL_STP_min_pos))},
                                                {"pos_max", "90", Spaced(Config.StepperMaxPos)},
                                                {"pot_target", "0.5", Spaced(Item(CTRL_STP_pot_target))}};
  return settings;
}

void LoadStepperSettings() {
  if (!EngineControl) return;
  for (const Setting& setting : StepperSettings()) LoadSetting("stepper", setting);
}

void SaveStepperSettings() {
  if (!EngineControl) return;
  for (const Setting& setting : StepperSettings()) SaveSetting("stepper", setting);
}

}  // namespace app
