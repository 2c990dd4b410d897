#pragma once

#include <QByteArray>
#include <QRandomGenerator>
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "devicelib/linkbox40/linkbox40.h"
#include "platform/timer.h"

namespace devicelib {

// The slot of a channel, as its driver writes it.
class FreshFlagFloat : public shared::ValueSlot {
 public:
  void Publish(double value) { Store(Measured(value)); }
  void PublishUnmarked(double value) { Copy(std::bit_cast<float>(std::bit_cast<uint32_t>(Measured(value)) & ~1u)); }
  void Clear() { Copy(0); }

  // Tells whether the value is new, and takes that mark off.
  float Take(int16_t* fresh) {
    float value;
    const bool isNew = TakeFresh(value);
    if (fresh) *fresh = isNew;
    return value;
  }

 private:
  // Readers take an exact 0 for "no data".
  static float Measured(double value) {
    using Limits = std::numeric_limits<float>;
    if (std::isnan(value)) return 0;
    if (std::abs(value) < Limits::min()) return Limits::min();
    return static_cast<float>(std::clamp<double>(value, Limits::lowest(), Limits::max()));
  }
};

// Null when the index lies outside.
template <class Table>
auto* Entry(Table& table, int index) {
  return index >= 0 && index < std::ssize(table) ? &table[index] : nullptr;
}

template <size_t count>
void ClearAll(std::array<FreshFlagFloat, count>& values) {
  for (FreshFlagFloat& value : values) value.Clear();
}

// Towards zero, and never beyond 32 bits.
inline int32_t Truncated(double value) {
  return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

// The noise of the simulators: 0 to 32767.
inline int Noise() {
  return QRandomGenerator::global()->bounded(32768);
}

// Ticks that are left until a device counts as silent.
class Countdown {
 public:
  void Set(int ticks) { left = ticks; }
  // One reply is always waited for, however long the period.
  void SetOneSecond(int periodMs) { left = std::max(1000 / periodMs, 2); }
  bool RunsOut() { return left > 0 && --left == 0; }  // one tick
  int Left() const { return left; }

 private:
  int left = 0;
};

struct ChannelName {
  const char* name;
  const char* unit;
};
constexpr char degreesCelsius[] = {'\xBA', 'C', 0};

// What the host keeps with a rule or a definition, and how a raw number becomes its value.
struct ChannelScaling {
  QByteArray name, unit;
  float spare = 0, scale = 0, offset = 0;

  void Set(int attribute, float value, const void* text) {
    const auto cut = [text](size_t length) {
      const auto* characters = static_cast<const char*>(text);
      return text ? QByteArray(characters, static_cast<qsizetype>(qstrnlen(characters, length))) : QByteArray();
    };
    if (attribute == ATTR_NAME) name = cut(9);
    if (attribute == ATTR_UNIT) unit = cut(3);
    if (attribute == ATTR_SPARE) spare = value;
    if (attribute == ATTR_SCALE) scale = value;
    if (attribute == ATTR_OFFSET) offset = value;
  }
  double Of(int32_t raw) const { return static_cast<double>(raw) * scale + offset; }
};

// What stands behind a device number. By itself it is the device that does not exist.
class Driver {
 public:
  virtual ~Driver() = default;

  virtual int Open(int /*port*/, int /*option*/) { return 0; }
  virtual void Close() {}
  virtual int Status() const { return DEV_CLOSED; }
  virtual std::optional<QByteArray> StatusText() const { return std::nullopt; }
  virtual int Command(int /*command*/, int /*value*/) { return 0; }

  virtual FreshFlagFloat* Slot(int /*channel*/) { return nullptr; }
  virtual float Value(int channel, int16_t* /*fresh*/) {
    const FreshFlagFloat* slot = Slot(channel);
    return slot ? slot->Load() : 0;
  }
  virtual int32_t Raw(int /*channel*/) const { return 0; }
  virtual int Timeout(int /*channel*/) const { return 0; }
  virtual const ChannelName* Name(int /*channel*/) const { return nullptr; }
  virtual void SetAttribute(int /*channel*/, int /*attribute*/, float /*value*/, void* /*textOrAddress*/) {}
  virtual float Attribute(int /*channel*/, int /*attribute*/, char* /*text*/) const { return 0; }
};

inline QByteArray StatusWords(int status) {
  switch (status) {
    case DEV_CLOSED:
      return "Closed";
    case DEV_DATA:
      return "Open. Data ON";
    case DEV_NO_DATA:
      return "Open. No Data";
    case DEV_OPEN_FAILED:
      return "CAN Open Error";
    case DEV_UNKNOWN_ADAPTER:
      return "DLL Not Found";
    default:
      return "Undefined";
  }
}

}  // namespace devicelib
