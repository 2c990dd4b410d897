#pragma once

#include "app/services/services.h"

// A number field for a parameter of the unit:
//   {"KP", txtP = ParameterBox("txtP", CMD_KP, [this] { SaveProfile(); })}
//   void UpdateSettings(int& key, float& value) override { EchoParameter(this, key, value); }
// An edit goes out by SendByHand, with the limits and decimals of the key. An echo is shown and never sent back.
namespace app {

class ParameterField : public NumberField {
 public:
  explicit ParameterField(int key);
  const int key;
};

template <class... R>
ParameterField* ParameterBox(const QString& name, int key, const R&... rest) {
  ParameterField* field = platform::Named(new ParameterField(key), name, rest...);
  field->Refresh();
  return field;
}

// Shows the value in the window's fields of that key, and gives the last of them; null when it has none.
ParameterField* EchoParameter(QWidget* window, int key, float value);

}  // namespace app
