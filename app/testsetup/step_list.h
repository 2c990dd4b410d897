#pragma once

#include <QString>
#include <cstdint>
#include <vector>

#include "app/services/services.h"

namespace app {

// The engine speeds or throttle openings of a step test.
using StepList = std::vector<float>;

// Entries end at "|" or at the end of a line; blanks and "%" do not count, and what can not be is no entry.
StepList ReadStepList(const QString& text, const Plausible& range = {0, highestRpm});
// As settings keep it: "2000|\n2500|\n", with the unit "%" "10%|\n20%|\n".
QString WriteStepList(const StepList& list, const QString& unit = {});
QString StepListLines(const StepList& list, const QString& unit = {});  // as a window shows it, one on each line

constexpr int smallestRpmStep = 50, largestRpmStep = 2000;
StepList GenerateStepList(int first, int last, int step);  // of engine speeds; the step is held within those two

// What the set-up window and the sequencer both edit: section "step_test", which the step test loads and saves.
struct StepTestValues {
  int16_t min_RPM = 2000, max_RPM = 6000, RPM_step = 500;  // of a list that is generated
  int16_t min_THR = 5, max_THR = 100, THR_step = 15;
  QString step_list_RPM = {}, step_list_THR = {};  // see WriteStepList
  float rec_time = 1;                              // seconds, of a step
  int16_t enable_rec_time_map = 0;                 // the times come from a file instead
  QString timer_map_filename = {};
  int16_t ramp = 0;                                // rpm/s from step to step; 0 jumps
  float cell_threshold = 20, rpm_threshold = 200;  // a step is stable within a tenth of these
  int16_t filter = 20;                             // weight of the running averages that are held against them
  int16_t autopause = 1, interpolate_steptest = 1, ratio_update = 0, step_store_results_comments = 1;
  float StepThrottle = 0;  // percent, chosen from step_list_THR; no setting
  int16_t StepThrottleIndex = 0;
};
extern StepTestValues StepTestSettings;
bool StepsHaveThrottle();  // a step test is chosen, and it has a list of throttles
float ThrottleOfSteps();   // in percent, of a steady test too
StepList SpeedsOfSteps();  // step_list_RPM

void SaveStepList(const StepList& speeds);  // step_list_RPM, at once

}  // namespace app
