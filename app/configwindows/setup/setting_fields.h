#pragma once

#include <functional>
#include <vector>

#include "app/config/config.h"

namespace app {

// Makes the lines of a page of settings, and carries the values between them and where they live.
class SettingFields {
 public:
  using Line = std::vector<platform::Item>;  // of Fields

  // One setting. Its control bears the key as its name.
  struct Field {
    QString key;  // "section/key" of the catalogue, or any name when there is a binding
    QString caption, tip;
    std::function<void()> atOnce = {};  // with it a change does not wait for Apply, and this follows it
    NumberBinding binding = {};
    platform::Tag tag = {};  // the number of its caption in the language file
  };
  struct Choice {
    QString text;
    int value;
  };

  explicit SettingFields(platform::Form* window) : window(window) {}

  Line Switch(const Field& field);
  Line InvertedSwitch(const Field& field);  // for a setting that says "disable"
  // What is no number or lies outside the limits is refused.
  Line Number(const Field& field, NumberLimits limits, const QString& unit = {}, int decimals = 0);
  NumberField* NumberOnly(const Field& field, NumberLimits limits, int decimals = 0);
  Line OneOf(const Field& field, const std::vector<Choice>& choices);
  Line ColourOf(const Field& field);
  QWidget* ColourOnly(const Field& field);
  Line StoredText(const Field& field);  // its "section/key" lives in the settings of this PC only

  void Show();           // all values as they are now; what was waiting is dropped
  void ShowImmediate();  // the same for those that never wait
  void Apply();          // what the operator has changed since
  // The key or click that is being handled made a field refuse its entry.
  bool HasJustRefused() const { return hasJustRefused; }

 private:
  struct Bound {
    NumberBinding setting, control;
    std::function<void()> atOnce;
    double shown = 0;
  };

  // Answers the handler for a change of the control.
  std::function<void()> Bind(const Field& field, NumberBinding control);

  platform::Form* const window;
  std::vector<Bound> fields;
  std::vector<std::pair<QString, QLineEdit*>> texts;  // by section
  bool hasJustRefused = false;
};

NumberBinding ScaledBy(const NumberBinding& binding, double factor);  // shown as so many times the value

}  // namespace app
