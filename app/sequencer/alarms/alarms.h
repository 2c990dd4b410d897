#pragma once

#include <array>

#include "app/config/config.h"
#include "app/sequencer/alarms/alarm_state.h"

// Up to twenty alarms watch live channels, each with a warning band and an alarm level.
namespace app {

struct AlarmSlot {
  QString text;        // as it is stored; it holds from the next LoadAlarms on
  bool isFree = true;  // the first free slot ends the list
  AlarmRecord record;  // watches nothing when the text is damaged
  AlarmState state{};
  QString deed{};  // how it has closed the throttle
};

struct AlarmTable {
  static constexpr int size = 20;
  std::array<AlarmSlot, size> slot;
  int relays = 0;  // a mask of those that alarms have switched on
  int16_t alarm_enabled = 0;
  int16_t display_warning = 0;     // warning bands open the window too
  int16_t em_stop_relays_off = 0;  // the emergency stop switches all relays off
};
extern AlarmTable Alarms;

QString AlarmSettingKey(int slot);  // in section "alarms"; slots count from 0
void LoadAlarms();                  // tells the operator of those that are damaged
void SaveAlarms();
void ConvertAlarms(const UnitChange& units);  // into other units; alarms that are on stay on

void CheckAlarms();                          // one pass: acts on every change, and shows what is on
void BeginAlarmsAnew();                      // the next pass lets go of what is not due, and acts on what still stands
void ExecuteAlarmAction(int code, bool on);  // AlarmAction
void LookAgainAfterLoss(WayOut way);         // checks the emergency brake once the link is back
bool AlarmClosesThrottle();                  // an alarm that has closed the throttle still stands

void WarnOfIdleAlarms();  // when the list holds some, and "Enable Alarms" is not ticked
void ShowAlarmEditor();   // frmAlarms
void ShowAlarmWarning();  // frmAlarmWarning
void HideAlarmWarning();  // and its panel in the main window

}  // namespace app
