// The gauge's members by number, for those who do not call them by name.
#include "gauge/dialix41.h"
#include "platform/controls.h"

namespace gauge {

using platform::Access;
using platform::ControlError;

namespace {

// One access to one member. It refers to the gauge and the arguments without owning them, so it
// must not outlive the call that it describes.
struct Call {
  Dialix41& gauge;
  Access access;
  const QVariantList& arguments;

  template <class T>
  T Argument(int index) const {
    // Thrown before the setter runs, so a call with too few arguments changes nothing.
    if (index >= arguments.size()) throw ControlError{449, "Argument not optional"};
    // Numbers of other hosts are signed.
    if constexpr (std::is_same_v<T, uint32_t>) return uint32_t(arguments[index].toLongLong());
    // What cannot be converted becomes a default value, such as 0 or an empty text, without an
    // error.
    return arguments[index].value<T>();
  }
};

using Member = std::function<QVariant(const Call& call)>;

// Wraps a getter and setter pair without parameters. T is the type that is read and taken from the
// arguments, Put the setter's parameter; they differ where a setter takes a const reference.
// Naming both in the table also picks the right overloads, since getter and setter share one name.
template <class T, class Put>
Member Property(T (Dialix41::*get)() const, void (Dialix41::*put)(Put)) {
  return [=](const Call& call) {
    // Whatever is not a Put counts as a read.
    if (call.access != Access::Put) return QVariant::fromValue((call.gauge.*get)());
    (call.gauge.*put)(call.Argument<T>(0));
    return QVariant();
  };
}

// The same for members with an id: argument 0 is the id, and a Put brings the value as argument 1.
template <class T>
Member Slots(T (Dialix41::*get)(int) const, void (Dialix41::*put)(int, T)) {
  return [=](const Call& call) {
    const int id = call.Argument<int>(0);
    if (call.access != Access::Put) return QVariant::fromValue((call.gauge.*get)(id));
    (call.gauge.*put)(id, call.Argument<T>(1));
    return QVariant();
  };
}

// Addresses travel as integers, because a QVariant list of plain numbers is what callers hand in.
// Arguments are id, bank and, for a Put, the address; 0 becomes null and so removes it.
QVariant PeekAddr(const Call& call) {
  const int id = call.Argument<int>(0), bank = call.Argument<int>(1);
  if (call.access != Access::Put) return QVariant::fromValue(reinterpret_cast<quintptr>(call.gauge.PeekAddr(id, bank)));
  call.gauge.PeekAddr(id, bank, reinterpret_cast<const void*>(call.Argument<quintptr>(2)));
  return {};
}

const QHash<int, Member>& Members() {
  using D = Dialix41;
  // Built at the first call and then shared by all gauges: the entries hold member pointers, and
  // the gauge comes with each Call. Being local, the table does not depend on the order in which
  // static objects are initialised.
  static const QHash<int, Member> members = {
      {1, Property<bool, bool>(&D::enabled, &D::enabled)},
      {2, Property<QString, const QString&>(&D::Caption, &D::Caption)},
      {3, Property<QString, const QString&>(&D::Units, &D::Units)},
      {4, Property<int, int>(&D::Speed, &D::Speed)},
      {5, Property<QString, const QString&>(&D::FontName, &D::FontName)},
      {6, Property<QString, const QString&>(&D::Background, &D::Background)},
      {7, Property<int, int>(&D::DoNotMove, &D::DoNotMove)},
      {8, Property<float, float>(&D::MaxPeak, &D::MaxPeak)},
      {9, Property<float, float>(&D::ControlScale, &D::ControlScale)},
      {10, Property<float, float>(&D::ControlOffset, &D::ControlOffset)},
      {11, Property<int, int>(&D::SlowDivider, &D::SlowDivider)},
      {12, Property<float, float>(&D::MaxPeakWaitTime, &D::MaxPeakWaitTime)},
      {13, Property<int, int>(&D::Key, &D::Key)},
      {14, Property<int, int>(&D::EnableFifo, &D::EnableFifo)},
      {15, Property<int, int>(&D::Option, &D::Option)},
      {16, Property<int, int>(&D::Subtype, &D::Subtype)},
      {17, Property<int, int>(&D::AntiAliasing, &D::AntiAliasing)},
      {18, Property<int, int>(&D::redraw, &D::redraw)},
      {19, Property<float, float>(&D::MaxPeakDecayPct, &D::MaxPeakDecayPct)},
      {20, Property<int, int>(&D::Type, &D::Type)},
      {21, Property<float, float>(&D::Max, &D::Max)},
      {22, Property<float, float>(&D::Min, &D::Min)},
      {23, Property<float, float>(&D::WarningMax, &D::WarningMax)},
      {24, Property<float, float>(&D::WarningMin, &D::WarningMin)},
      {25, Property<int, int>(&D::decs, &D::decs)},
      {26, Property<int, int>(&D::Style, &D::Style)},
      {27, Property<int, int>(&D::CharSet, &D::CharSet)},
      {28, Property<int, int>(&D::ShowPeak, &D::ShowPeak)},
      {29, Property<float, float>(&D::WarningTime, &D::WarningTime)},
      {30, [](const Call& call) { return QVariant(call.gauge.GetM(call.Argument<int>(0))); }},
      {31, [](const Call& call) { return QVariant::fromValue(reinterpret_cast<quintptr>(call.gauge.GetPtr())); }},
      {32, Slots<float>(&D::Value, &D::Value)},
      {33, Slots<int>(&D::Keys, &D::Keys)},
      {34, Slots<int>(&D::ShowNumber, &D::ShowNumber)},
      {35, Slots<uint32_t>(&D::GraphColour, &D::GraphColour)},
      {36, PeekAddr},
      {37, Slots<float>(&D::TimeOffset, &D::TimeOffset)},
      {38, Slots<uint32_t>(&D::color, &D::color)},
      {-513, Property<uint32_t, uint32_t>(&D::ForeColor, &D::ForeColor)},
      {-512, Property<QFont, const QFont&>(&D::Font, &D::Font)},
      {-515, [](const Call& call) { return QVariant::fromValue(call.gauge.hWnd()); }},
  };
  return members;
}

QVariant InvokeGauge(Dialix41& gauge, int id, Access access, const QVariantList& arguments) {
  const auto member = Members().constFind(id);
  // Numbers without an entry end here, before anything is touched.
  if (member == Members().cend()) throw ControlError{438, "Object doesn't support this property or method"};
  return (*member)({gauge, access, arguments});
}

const platform::ControlClass<Dialix41> registration({"Dialix41Lib.Dialix41", "DIALIX41.Dialix41Ctrl.1"}, InvokeGauge);

// In the order in which they are set: the kind comes before what it would forget.
constexpr std::pair<const char*, int> kKept[] = {
    {"key", 13}, {"type", 20}, {"donotmove", 7}, {"style", 26}, {"decs", 25},    {"charset", 27},
    {"min", 22}, {"max", 21},  {"caption", 2},   {"units", 3},  {"fontname", 5}, {"subtype", 16},
};

}  // namespace

// The cast takes away const only because InvokeGauge serves both directions. With Access::Get the
// members in kKept run their const getters, so the gauge stays as it is.
QVariantMap Dialix41::Properties() const {
  QVariantMap values;
  for (const auto& [name, id] : kKept) {
    values[name] = InvokeGauge(const_cast<Dialix41&>(*this), id, Access::Get, {});
  }
  return values;
}

void Dialix41::Properties(const QVariantMap& values) {
  // Goes through kKept and not through the map, which is sorted by name and would put "caption"
  // and "subtype" before or after "type" by spelling alone. Setting the type replaces the face,
  // where the subtype lives, so the type has to come first.
  for (const auto& [name, id] : kKept) {
    // A name that is missing leaves its property as it was, so a partial map can be applied.
    if (values.contains(name)) InvokeGauge(*this, id, Access::Put, {values[name]});
  }
}

}  // namespace gauge
