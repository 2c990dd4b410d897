#pragma once

#include <vector>

#include "app/testfiles/testfiles.h"

namespace app {

struct AverageRequest {
  std::vector<TestId> tests;
  std::vector<int> channelKeys;  // the first one decides which points there are
  bool overTime = false;         // else over engine speed
  bool addLosses = false;
};

// A new test 0, "Average": at each point the mean of the tests that reach it, corrected for their weather. False, and
// nothing has changed, when no test is left, none has a sample to give, or a run is being recorded.
bool BuildAveragedTest(const AverageRequest& request);

}  // namespace app
