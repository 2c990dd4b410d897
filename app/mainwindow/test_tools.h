#pragma once

// Tools that rework channels of one test. One that lacks what it needs says so and changes nothing.
namespace app {

class frmMain;

void FilterAnalogChannel(frmMain& window, int test);  // the one that is selected on the chart

// For the selected test.
void RecalculateRpm(frmMain& window);  // from roller speed and ratio
void CalculateSlip(frmMain& window);
void CalculateLambdaCorrection(frmMain& window);

}  // namespace app
