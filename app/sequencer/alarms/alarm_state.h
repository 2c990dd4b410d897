#pragma once

#include "app/sequencer/alarms/alarm_record.h"

namespace app {

// What the bench tells one alarm.
struct AlarmReadings {
  std::optional<float> value = {};  // of its channel; nothing while that is silent
  bool isRollerAtRest = false;      // whose channel is silent as it should be
  bool mayTurn = true;              // the rollers do, or nobody knows
  bool isEngineStarting = false;    // on its own bench, where it has no oil pressure yet
  bool isRunUnderWay = false;
};

struct AlarmState {
  enum Channel { Unheard, Live, Silent } channel = Unheard;
  bool lacksValue = false;  // it should guard, and can not
  bool warningOn = false, alarmOn = false;

  bool HasValueAgain(const AlarmState& before) const { return channel == Live && before.channel == Silent; }
};

// What an alarm is now: all that decides it stands here.
AlarmState NextState(const AlarmRecord& alarm, const AlarmState& before, const AlarmReadings& now);

}  // namespace app
