#pragma once

#include "app/testsetup/testsetup.h"

// StepTestSettings, and the recording time of each step at each throttle.
namespace app {

void LoadStepTestSettings();  // with the timer map, whose file replaces both lists
void LoadStepTimerMap();
void SaveStepTestSettings();  // all but the lists, which are saved when they change

float StepRecTime(int step, int throttleIndex);  // seconds; the first step is 1, the first throttle 0

// From first to last in equal steps; last always ends the list. Empty when the step would never get there.
StepList GenerateThrottleList(double first, double last, double step);

}  // namespace app
