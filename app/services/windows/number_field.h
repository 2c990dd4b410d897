#pragma once

#include <limits>

#include "app/services/text/numbers.h"
#include "platform/forms/controls.h"

// A field for one number, bound to where the number lives:
//   {"Weight", NumberBox("txtWeight", BoundTo(Config.weight), NumberLimits{0, 9999}, NumberDecimals{1}, [this] {
//   Redraw(); }), "kg"}
// What the operator has typed is limited and stored when the field is committed; then its function runs. What code
// shows in it is never stored, so passing through a field changes nothing. It takes all that Text takes, but Validate.
namespace app {

constexpr double missingNumber = std::numeric_limits<double>::quiet_NaN();
QString NumberOrDash(double value, int decimals);  // a dash for what is missing or infinite; never "-0"

struct NumberBinding {
  std::function<double()> get;
  std::function<void(double)> set;
};
template <class T>
NumberBinding BoundTo(T& variable) {  // it must outlive the field
  return {[&variable] { return double(variable); },
          [&variable](double value) {
            constexpr double least = std::numeric_limits<T>::lowest(), most = std::numeric_limits<T>::max();
            value = std::clamp(value, least, most);
            variable = std::is_integral_v<T> ? T(ToLong(value)) : T(value);
          }};
}
NumberBinding BoundToSetting(const QString& section, const QString& key, double fallback = 0);
NumberBinding BoundToItem(int item);  // of the engine, REC_CTRL_TYPE

// clang-format off
struct NumberLimits { double least, most; };                // what lies outside becomes the nearer one
struct NumberDecimals { int count; };                       // shown; without it, as many as it has, up to 7 digits
struct NumberCheck { std::function<bool(double&)> accepts; };  // may correct it; false brings the former value back
// Without a check of its own a field takes any number. A text that is none, so an emptied field, brings the former
// value back; so does, for a field with a Plausible, what can not be.
// clang-format on

class NumberField : public QLineEdit {
 public:
  NumberField();

  NumberBinding binding;  // without one the field keeps the number itself
  NumberLimits limits{-std::numeric_limits<float>::max(), std::numeric_limits<float>::max()};
  int decimals = -1;
  NumberCheck check;
  std::function<void()> stored;

  double Value() const { return ParseDecimal(text()); }  // of its text: 0 when that is no number
  void Show(double value);                               // stores nothing
  void Echo(double value);                               // the same, but leaves alone what the operator is typing
  void Refresh();                                        // echoes what it is bound to
  void Enter(double value);                              // as if it had been typed and committed
  void Commit();                                         // stores what was typed, if anything

 private:
  void Take(double value);
  bool IsEdited() const { return text() != shownText || isModified(); }
  double shown = missingNumber;
  QString shownText;
};

void Give(NumberField* field, const NumberBinding& binding);
void Give(NumberField* field, NumberLimits limits);
void Give(NumberField* field, NumberDecimals decimals);
void Give(NumberField* field, const NumberCheck& check);
void Give(NumberField* field, const Plausible& range);
void Give(NumberField* field, Plausible (*range)());  // which may change
void Give(NumberField* field, const std::function<void()>& stored);
void Give(NumberField* field, const platform::Validate&) = delete;  // it would replace the field's own step

template <class... R>
NumberField* NumberBox(const QString& name, const R&... rest) {
  NumberField* field = platform::Named(new NumberField, name, rest...);
  field->Refresh();
  return field;
}

void RefreshNumberFields(QWidget* window);  // after their values have changed elsewhere

}  // namespace app
