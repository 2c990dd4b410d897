#include "app/sequencer/steps/step_settings.h"

#include "app/config/config.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "platform/timer.h"
#include "shared/rec_ctrl.h"

namespace app {

constexpr int lastMapIndex = 100;
static float StepRecTimeMap[lastMapIndex + 1][lastMapIndex + 1];  // by step and throttle, both from 1

float StepRecTime(int step, int throttleIndex) {
  const StepTestValues& steps = StepTestSettings;
  if (!steps.enable_rec_time_map) return std::max(steps.rec_time, 1.F);
  return std::max(StepRecTimeMap[std::clamp(step, 1, lastMapIndex)][std::clamp(throttleIndex + 1, 1, lastMapIndex)],
                  1.F);
}

// The first line has the throttles; each other one a speed, and its time at each of them.
void LoadStepTimerMap() {
  StepTestValues& steps = StepTestSettings;
  RecCtrl(shared::CTRL_rec_pause, 0);
  QString error;
  const QByteArray file = platform::ReadFile(platform::FindPath(steps.timer_map_filename), &error);
  if (!error.isEmpty()) {
    const QString text = steps.timer_map_filename.isEmpty()
                             ? "The recording times of step tests shall come from a file, but none is named."
                             : error + '\n' + steps.timer_map_filename;
    // The message comes later: while a settings file is imported, whatever runs beside a message would read that file.
    return platform::Timer::singleShot(0, EngineControl,
                                       [text] { ShowMessage(text, MessageIcon::Warning, "Step Timer Map"); });
  }

  steps.step_list_RPM.clear();
  steps.step_list_THR.clear();
  QStringList lines = platform::FromBytes(file).remove('\r').remove('%').replace('\t', '|').split('\n');
  for (int line = 0; line < lines.size(); ++line) {
    for (int field = 0; !lines[line].isEmpty(); ++field) {
      const float value = float(ParseDecimal(PopToken(lines[line], '|')));
      if (line <= lastMapIndex && field <= lastMapIndex) StepRecTimeMap[line][field] = value;
      if (line == 0) steps.step_list_THR += FormatDecimals(value, 1) + "%|";
      if (line > 0 && field == 0) steps.step_list_RPM += PlainNumber(value) + '|';
    }
  }
  LoadStepTestData();
}

static std::vector<std::pair<const char*, NumberBinding>> StepNumbers(StepTestValues& steps) {
  return {{"min_RPM", BoundTo(steps.min_RPM)},
          {"max_RPM", BoundTo(steps.max_RPM)},
          {"RPM_step", BoundTo(steps.RPM_step)},
          {"autopause", BoundTo(steps.autopause)},
          {"ramp", BoundTo(steps.ramp)},
          {"min_THR", BoundTo(steps.min_THR)},
          {"max_THR", BoundTo(steps.max_THR)},
          {"THR_step", BoundTo(steps.THR_step)},
          {"rec_time", BoundTo(steps.rec_time)},
          {"enable_rec_time_map", BoundTo(steps.enable_rec_time_map)},
          {"cell_threshold", BoundTo(steps.cell_threshold)},
          {"rpm_threshold", BoundTo(steps.rpm_threshold)},
          {"filter", BoundTo(steps.filter)},
          {"interpolate_steptest", BoundTo(steps.interpolate_steptest)},
          {"ratio_update", BoundTo(steps.ratio_update)},
          {"step_store_results_comments", BoundTo(steps.step_store_results_comments)}};
}

void LoadStepTestSettings() {
  const auto stored = [](const char* key, const QString& fallback = {}) {
    return GetSettingValue(settingsOwner, "step_test", key, fallback);
  };
  StepTestValues steps{.StepThrottle = StepTestSettings.StepThrottle,
                       .StepThrottleIndex = StepTestSettings.StepThrottleIndex};
  for (const auto& [key, number] : StepNumbers(steps))
    number.set(TextValue(stored(key, PlainNumber(float(number.get())))));
  steps.step_list_RPM = stored("step_list_RPM");
  steps.step_list_THR = stored("step_list_THR");
  steps.timer_map_filename = stored("timer_map_filename");
  StepTestSettings = steps;
  if (steps.enable_rec_time_map) LoadStepTimerMap();
}

void SaveStepTestSettings() {
  for (const auto& [key, number] : StepNumbers(StepTestSettings)) {
    SaveSettingValue(settingsOwner, "step_test", key, (number.get() < 0 ? "" : " ") + PlainNumber(float(number.get())));
  }
  SaveSettingValue(settingsOwner, "step_test", "timer_map_filename", StepTestSettings.timer_map_filename);
}

StepList GenerateThrottleList(double first, double last, double step) {
  StepList list;
  for (int value = ToLong(first); value <= last; value = ToLong(value + step)) {
    if (ToLong(value + step) <= value) return {};
    list.push_back(float(value));
  }
  if (list.empty() || list.back() != last) list.push_back(float(last));
  return list;
}

}  // namespace app
