#pragma once

#include <QString>
#include <cstdint>
#include <limits>
#include <optional>

#include "app/services/services.h"

namespace app {

enum AlarmAction : int16_t {
  ALARM_MESSAGE,
  ALARM_IGNITION_OFF,  // and the sequence ends
  ALARM_THROTTLE_CLOSED,
  ALARM_FIRST_RELAY,  // fan 1, and on down to relay 0
  ALARM_LAST_RELAY = 8,
  ALARM_EMERGENCY_BRAKE,
  ALARM_ALL_RELAYS_OFF
};
bool ClosesThrottle(int action);

// What one alarm watches and does. It is stored as a text of ten fields, each followed by a comma.
struct AlarmRecord {
  enum Field {
    Key,
    Name,
    WarningOff,
    WarningOn,
    WarningAction,
    Direction,
    Level,
    Action,
    OnlyIfRunning,
    Tenth,
    Fields
  };

  // The end of a band above warningOn that ends there, too.
  static constexpr float noEnd = -std::numeric_limits<float>::infinity();

  int16_t key = 0;                      // of the channel; 0 watches nothing
  float warningOff = 0, warningOn = 0;  // with warningOn 0 there is no band
  int16_t warningAction = 0;
  bool isHigh = false;
  float level = 0;  // 0 is none
  int16_t action = 0;
  bool onlyIfRunning = false;
  int16_t tenth = 0;  // meaning unknown: kept as it was read

  bool operator==(const AlarmRecord&) const = default;
  bool IsHighBand() const { return warningOn > warningOff; }  // warns of what is too high
  bool Warns(float value, bool warnedBefore) const;
  bool Alarms(float value) const;
};

// Nothing when the text is damaged: cut off, with fields out of their places, or numbers that do not fit.
std::optional<AlarmRecord> ReadAlarmRecord(const QString& text);
AlarmRecord InOtherUnits(AlarmRecord record, const UnitChange& units);
QString InOtherUnits(const QString& text, const UnitChange& units);  // a damaged text stays as it is
int ReadAlarmKey(const QString& field);                              // "31", "5-"; 0 when it names no live channel

}  // namespace app
