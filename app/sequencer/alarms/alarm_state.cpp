#include "app/sequencer/alarms/alarm_state.h"

namespace app {

// Before a run, a channel that has not spoken yet may just not be connected.
static AlarmState::Channel NextChannel(AlarmState::Channel before, const AlarmReadings& now) {
  if (now.value) return AlarmState::Live;
  const bool isMissed = before == AlarmState::Live || now.isRunUnderWay;
  return isMissed && !now.isRollerAtRest ? AlarmState::Silent : before;
}

AlarmState NextState(const AlarmRecord& alarm, const AlarmState& before, const AlarmReadings& now) {
  const bool isDue = !alarm.onlyIfRunning || now.mayTurn;  // else it is off, and acts anew when it is due again
  AlarmState next{.channel = NextChannel(before.channel, now)};
  next.lacksValue = isDue && next.channel == AlarmState::Silent;
  if (now.value) {
    // What is too low may still rise, such as the oil pressure.
    const bool isLowDue = isDue && !(alarm.onlyIfRunning && now.isEngineStarting);
    next.warningOn =
        alarm.warningOn != 0 && (alarm.IsHighBand() ? isDue : isLowDue) && alarm.Warns(*now.value, before.warningOn);
    next.alarmOn = alarm.level != 0 && (alarm.isHigh ? isDue : isLowDue) && alarm.Alarms(*now.value);
  } else {
    // A value that is missing is not good again: in its run the throttle stays closed. The next vehicle may have none.
    const auto stays = [&](int action) { return now.isRunUnderWay || (isDue && !ClosesThrottle(action)); };
    next.warningOn = before.warningOn && stays(alarm.warningAction);
    next.alarmOn = before.alarmOn && stays(alarm.action);
  }
  return next;
}

}  // namespace app
