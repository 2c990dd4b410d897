/*
 * Checks NextState, which makes an alarm's new state from its record, its last state and one look
 * at the bench. A case starts with a fresh state and takes it through a list of looks, and Told
 * puts each result into words. The order of the looks matters, because the state remembers whether
 * a warning is on and whether a value has been heard.
 */
#include "app/sequencer/alarms/alarm_state.h"

#include <gtest/gtest.h>

namespace {

using namespace app;

// The words come in a fixed order, each with a blank after it, so expected texts end in a blank
// too. The last state is needed because "again" is a change and not a state.
std::string Told(const AlarmState& now, const AlarmState& before) {
  std::string told;
  for (const auto& [is, word] : {std::pair(now.warningOn, "warning "),
                                 {now.alarmOn, "alarm "},
                                 {now.lacksValue, "no value "},
                                 {now.HasValueAgain(before), "again "}}) {
    if (is) told += word;
  }
  return told;
}

// On above 120, but not at 120 itself. Once the throttle is closed, a missing value keeps it so
// while the run is under way; after the run only "no value" is left.
constexpr AlarmRecord tooHot{.isHigh = true, .level = 120, .action = ALARM_THROTTLE_CLOSED};
// From 91 it warns, and from 121 it gives the alarm too. Back at 85 the alarm is gone but the
// warning lasts, until 79 is below the end of the band.
constexpr AlarmRecord fan{.warningOff = 80, .warningOn = 90, .warningAction = 3, .isHigh = true, .level = 120};
// At 95 it is on only while the rollers may turn. If they stand and the value is lost, a run under
// way still keeps it on.
constexpr AlarmRecord fanOnTheRoad{.isHigh = true, .level = 90, .action = 3, .onlyIfRunning = true};
// Guards against low values: it warns below 2 until the value is above 3, and gives the alarm
// below 1. So 0 brings both and 2.5 leaves the warning. While the engine is starting, 0 brings
// neither.
constexpr AlarmRecord oil{.warningOff = 3,
                          .warningOn = 2,
                          .warningAction = ALARM_THROTTLE_CLOSED,
                          .level = 1,
                          .action = ALARM_IGNITION_OFF,
                          .onlyIfRunning = true};
// Without onlyIfRunning, a value of 0 gives the alarm even when the rollers stand and the engine
// is starting.
constexpr AlarmRecord anyOil{.level = 1, .action = ALARM_IGNITION_OFF};

// Each case is one alarm, and what it tells after each look at the bench.
TEST(AlarmState, IsWhatTheReadingsMakeOfIt) {
  const struct {
    const char* what;
    AlarmRecord alarm;
    // A look without .value is one at which the channel gave nothing. A channel not heard before
    // is missed only once a run is under way; after it has been heard, its silence counts outside
    // a run as well.
    std::vector<std::pair<AlarmReadings, std::string>> looks;
  } cases[] = {
      {"it is off at its level", tooHot, {{{.value = 120}, ""}, {{.value = 121}, "alarm "}, {{.value = 120}, ""}}},
      {"a warning lasts to the end of its band",
       fan,
       {{{.value = 85}, ""},
        {{.value = 91}, "warning "},
        {{.value = 121}, "warning alarm "},
        {{.value = 85}, "warning "},
        {{.value = 79}, ""}}},
      {"a level of 0 is none", {.warningAction = 3, .isHigh = true}, {{{.value = 5}, ""}, {{.value = -5}, ""}}},

      {"only if running: off when the rollers stand, and on again when they turn",
       fanOnTheRoad,
       {{{.value = 95, .mayTurn = false}, ""}, {{.value = 95}, "alarm "}, {{.value = 95, .mayTurn = false}, ""}}},
      {"only if running: what is too low waits until the engine has started",
       oil,
       {{{.value = 0, .isEngineStarting = true}, ""}, {{.value = 0}, "warning alarm "}, {{.value = 2.5}, "warning "}}},
      {"what is too high does not", fanOnTheRoad, {{{.value = 95, .isEngineStarting = true}, "alarm "}}},
      {"nor what guards always", anyOil, {{{.value = 0, .mayTurn = false, .isEngineStarting = true}, "alarm "}}},

      {"a channel that was never heard is missed in a run only",
       anyOil,
       {{{}, ""},
        {{.isRunUnderWay = true}, "no value "},
        {{}, "no value "},
        {{.value = 5}, "again "},
        {{}, "no value "}}},
      {"nobody misses a value while the alarm is not due",
       oil,
       {{{.value = 5}, ""}, {{.mayTurn = false}, ""}, {{}, "no value "}}},
      {"a roller that stands is not missed",
       tooHot,
       {{{.value = 5}, ""}, {{.isRollerAtRest = true, .isRunUnderWay = true}, ""}, {{.value = 5}, ""}}},

      {"a missing value is not good again: the throttle stays closed in its run, and is free after it",
       tooHot,
       {{{.value = 121, .isRunUnderWay = true}, "alarm "},
        {{.isRunUnderWay = true}, "alarm no value "},
        {{.mayTurn = false, .isRunUnderWay = true}, "alarm no value "},
        {{}, "no value "}}},
      {"the fan goes on without a value, and acts again with one",
       fan,
       {{{.value = 95}, "warning "}, {{}, "warning no value "}, {{.value = 95}, "warning again "}}},
      {"a fan only for driving goes off without a value when the rollers stand and no run is under way",
       fanOnTheRoad,
       {{{.value = 95}, "alarm "},
        {{.mayTurn = false, .isRunUnderWay = true}, "alarm "},
        {{}, "alarm no value "},
        {{.mayTurn = false}, ""}}},
  };
  for (const auto& one : cases) {
    AlarmState state;
    for (size_t look = 0; look < one.looks.size(); ++look) {
      // Kept because both NextState and Told compare with the state before this look.
      const AlarmState before = state;
      state = NextState(one.alarm, before, one.looks[look].first);
      EXPECT_EQ(Told(state, before), one.looks[look].second) << one.what << ", look " << look + 1;
    }
  }
}

}  // namespace
