#pragma once

#include <QString>
#include <cstdint>
#include <vector>

namespace app {

// The engine speeds or throttle openings of a step test.
using StepList = std::vector<float>;

// Entries end at "|" or at the end of a line; blanks and "%" do not count, and what is no number is no entry.
StepList ReadStepList(const QString& text);
// As settings keep it: "2000|\n2500|\n", with the unit "%" "10%|\n20%|\n".
QString WriteStepList(const StepList& list, const QString& unit = {});
QString StepListLines(const StepList& list, const QString& unit = {});  // as a window shows it, one on each line

constexpr int smallestRpmStep = 50, largestRpmStep = 2000;
StepList GenerateStepList(int first, int last, int step);  // of engine speeds; the step is held within those two

// What the set-up window and the sequencer both edit: section "step_test", which the step test loads and saves.
struct StepTestValues {
  int16_t min_RPM = 2000, max_RPM = 6000, RPM_step = 500;  // of a list that is generated
  QString step_list_RPM, step_list_THR;                    // see WriteStepList
  float rec_time = 1;                                      // seconds, of a step
  float StepThrottle = 0;                                  // percent, chosen from step_list_THR; no setting
  int16_t StepThrottleIndex = 0;
};
extern StepTestValues StepTestSettings;

void SaveStepList(const StepList& speeds);  // step_list_RPM, at once

}  // namespace app
