/*
 * Checks how one line of text becomes an AlarmRecord and how Warns uses the two levels of its
 * warning. A line that is damaged gives no record at all, so a half-read alarm cannot act. The
 * tests of the band feed each answer back in as the previous state, since inside the band the
 * answer depends on it.
 */
#include "app/sequencer/alarms/alarm_record.h"

#include <gtest/gtest.h>

namespace {

using namespace app;

TEST(AlarmRecord, IsReadWholeOrNotAtAll) {
  // The key is hexadecimal, so "31" is 49. Of "9-Emergency Brake" only the number is kept.
  const AlarmRecord whole{.key = 49, .warningOff = 90, .warningOn = 100, .isHigh = true, .level = 120, .action = 9};
  EXPECT_EQ(ReadAlarmRecord("31,RPM, 90,100,0-Message Only,Higher,120,9-Emergency Brake,,0,"), whole);
  EXPECT_EQ(ReadAlarmRecord("5-,Name,,,,higher,,,,,more,fields"), AlarmRecord{.key = 5});
  // Among these are a line cut short, a missing key, a field too many in the middle, and numbers
  // that do not fit their type.
  for (const char* damaged : {
           "31,RPM,90,100,0-Message Only,Higher,12",
           ",RPM,90,100,0,Higher,120,9,,0,",
           "FFFFFFFFFF,RPM,90,100,0,Higher,120,9,,0,",
           "31,RPM,90,5,100,0-Message Only,Higher,120,9-Emergency Brake,,0,",
           "31,RPM,90,100,0-Message Only,Higher,120,5,9-Emergency Brake,,0,",
           "31,RPM,90,100,0,Higher,120,70000,,0,",
           "31,RPM,90,1E60,0,Higher,120,9,,0,",
       }) {
    EXPECT_FALSE(ReadAlarmRecord(damaged)) << damaged;
  }
}

TEST(AlarmRecord, ABandKeepsItsStateBetweenItsLevelsAndAtThem) {
  // With 90 and 100, the value 100 does not warn yet, 101 does, 90 still does and 89 ends it. If
  // the level for on is the lower one, as in 20 and 10, the warning is for low values.
  const struct {
    float off, on;
    std::vector<float> values;
    std::string states;
  } cases[] = {{90, 100, {95, 100, 101, 95, 90, 89}, "001110"},
               {20, 10, {15, 9, 15, 21}, "0110"},
               {10, 10, {9, 10, 11, 10}, "1100"}};
  for (const auto& one : cases) {
    const AlarmRecord record{.warningOff = one.off, .warningOn = one.on};
    std::string states;
    for (const float value : one.values) states += record.Warns(value, states.ends_with('1')) ? '1' : '0';
    EXPECT_EQ(states, one.states);
  }
}

// "Warning OFF" was left empty, or an editor has made a 0 of that.
TEST(AlarmRecord, ABandWithoutAnEndEndsWhereItBegins) {
  // With 120 alone, 121 warns and 120 still does, but 119 ends it. A real end at 0 would have kept
  // the warning on at 119.
  const struct {
    const char* levels;
    const char* direction;
    std::vector<float> values;
    std::string states;
  } cases[] = {{",120", "Higher", {119, 121, 120, 119, 0}, "01100"},
               {" 0, 120", "", {119, 121, 119}, "010"},
               {",1.5", "Lower", {2, 1, 2}, "010"},
               {",-5", "Higher", {0, -6, 1}, "010"}};
  for (const auto& one : cases) {
    const AlarmRecord record = *ReadAlarmRecord(QString("42,Oil,%1,2,%2,,,,0,").arg(one.levels, one.direction));
    std::string states;
    for (const float value : one.values) states += record.Warns(value, states.ends_with('1')) ? '1' : '0';
    EXPECT_EQ(states, one.states) << one.levels;
  }
}

}  // namespace
