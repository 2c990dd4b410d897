#include "app/config/link/parameter_field.h"

#include "app/config/link/unit_parameters.h"
#include "shared/config_exchange.h"
#include "shared/unit_commands.h"

namespace app {

ParameterField::ParameterField(int key) : key(key) {
  binding = {[key] { return HasUnitParameter(key) ? GetUnitParameter(key) : missingNumber; },
             [key](double value) { SendByHand(key, float(value)); }};
  if (EngineControl) decimals = int(EngineControl->ReadConfig(shared::CFG_GET_DECS, key));
}

ParameterField* EchoParameter(QWidget* window, int key, float value) {
  ParameterField* found = nullptr;
  for (QLineEdit* box : window->findChildren<QLineEdit*>()) {
    auto* field = dynamic_cast<ParameterField*>(box);
    if (!field || field->key != key) continue;
    field->Echo(value);
    found = field;
  }
  return found;
}

}  // namespace app
