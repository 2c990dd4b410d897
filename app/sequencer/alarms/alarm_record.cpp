/*
 * Turns the stored text of an alarm into a checked record, and tells whether a value lies in its
 * warning band or beyond its level. A change of units goes through the same reading, then puts
 * only the changed numbers back into the text, so that names and other fields survive as they
 * were.
 */
#include "app/sequencer/alarms/alarm_record.h"

#include <QRegularExpression>
#include <cmath>

#include "app/config/config.h"

namespace app {

bool ClosesThrottle(int action) {
  return action == ALARM_IGNITION_OFF || action == ALARM_THROTTLE_CLOSED || action == ALARM_EMERGENCY_BRAKE ||
         action == ALARM_ALL_RELAYS_OFF;
}

// Between the two limits the former state holds, so that a wavering value does not switch the
// warning on and off. With on 100 and off 90, 101 warns, 95 changes nothing and 89 ends it; with
// on 10 and off 15, 9 warns and 16 ends it.
bool AlarmRecord::Warns(float value, bool warnedBefore) const {
  if (IsHighBand() ? value > warningOn : value < warningOn) return true;
  const float end = warningOff == noEnd ? warningOn : warningOff;
  if (IsHighBand() ? value < end : value > end) return false;
  return warnedBefore;
}

// A value equal to the level does not count. Level 0 is not treated as none here: the caller has
// to check that first.
bool AlarmRecord::Alarms(float value) const {
  return isHigh ? value > level : value < level;
}

// The digits are hexadecimal: "31" is 49, and "5-" is 5. Without leading digits, or above 255, the
// result is 0.
int ReadAlarmKey(const QString& field) {
  static const QRegularExpression digits("^\\s*([0-9A-Fa-f]+)");
  const int key = digits.match(field).captured(1).toInt(nullptr, 16);
  return key <= 255 ? key : 0;
}

std::optional<AlarmRecord> ReadAlarmRecord(const QString& text) {
  using R = AlarmRecord;
  const QStringList fields = text.split(',');
  // Nine fields are enough, since the last one is read by value(), which copes with its absence.
  if (fields.size() <= R::Action + 1) return {};

  // A stray comma moves the text of an action, which begins with its code, into the field after it.
  static const QRegularExpression beginsWithDigit("^\\s*\\d"), numberOrNothing("^[\\s\\d.-]*$");
  bool isWhole = !fields[R::Direction].contains(beginsWithDigit) && fields[R::OnlyIfRunning].contains(numberOrNothing);
  // One number out of range, or not a number at all, spoils the whole record; it is then dropped
  // below.
  const auto number = [&](R::Field field, double largest) {
    const double value = TextValue(fields.value(field));
    isWhole = isWhole && std::abs(value) <= largest;
    return isWhole ? value : 0;
  };
  const auto level = [&](R::Field field) { return float(number(field, std::numeric_limits<float>::max())); };
  const auto whole = [&](R::Field field) { return ToInteger(number(field, 32767)); };
  AlarmRecord record{.key = int16_t(ReadAlarmKey(fields[R::Key])),
                     .warningOff = level(R::WarningOff),
                     .warningOn = level(R::WarningOn),
                     .warningAction = whole(R::WarningAction),
                     .isHigh = fields[R::Direction].startsWith('H'),
                     .level = level(R::Level),
                     .action = whole(R::Action),
                     .onlyIfRunning = whole(R::OnlyIfRunning) != 0,
                     .tenth = whole(R::Tenth)};
  if (!isWhole || record.key == 0) return {};
  // An end that was left empty may have been stored as 0, at which a band above it would never end.
  if (record.warningOff == 0 && record.warningOn > 0) {
    const bool guardsLowerLimit = !record.isHigh && !fields[R::Direction].isEmpty();
    // "L" with on 10 and off 0 becomes a low band that ends at 10. With "H" or no direction, on
    // 100 and off 0 become a high band that ends below 100.
    record.warningOff = guardsLowerLimit ? record.warningOn : R::noEnd;
  }
  return record;
}

AlarmRecord InOtherUnits(AlarmRecord record, const UnitChange& units) {
  // The mark for a missing end is no measured value and must stay recognisable.
  if (record.warningOn != 0 && record.warningOff != AlarmRecord::noEnd)
    record.warningOff = units.Value(record.key, record.warningOff);
  record.warningOn = units.Limit(record.key, record.warningOn);
  record.level = units.Limit(record.key, record.level);
  return record;
}

QString InOtherUnits(const QString& text, const UnitChange& units) {
  const std::optional<AlarmRecord> before = ReadAlarmRecord(text);
  if (!before) return text;
  const AlarmRecord after = InOtherUnits(*before, units);
  QStringList fields = text.split(',');
  const auto take = [&](AlarmRecord::Field field, float from, float to) {
    // Compared with the record as read, not with the text, so noEnd, which stays equal to itself,
    // is never written out.
    if (to != from) fields[field] = PlainNumber(to);
  };
  take(AlarmRecord::WarningOff, before->warningOff, after.warningOff);
  take(AlarmRecord::WarningOn, before->warningOn, after.warningOn);
  take(AlarmRecord::Level, before->level, after.level);
  return fields.join(',');
}

}  // namespace app
