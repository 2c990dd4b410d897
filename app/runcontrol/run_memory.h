#pragma once

#include "platform/clock.h"

namespace app {

enum class FollowingTest { None, WithLeadIn, AtOnce };

// What the run control remembers beside RunState, which tells how far a run has come, IsRecording, and HoldState, which
// tells whom the brake still holds after it.
struct RunMemory {
  // The test after this one: StartTest allows one, EndTest decides. Until one that follows AtOnce the bench stays on.
  FollowingTest following = FollowingTest::None;
  bool isLeadingIn = false;  // a run has left the gauges, and records nothing yet
  bool isHalted = false;     // by HaltRuns, a lost link or the console's Esc: until Start the throttle stays closed
  bool hadGauges = false;    // the gauges stayed open when the recording began
  bool unconnectedStartAsked = false;
  platform::Deadline nextPress{0};  // until then a press of Start is still the last one
  platform::Deadline fanStop;       // the fan runs on until then, after a run
};
extern RunMemory Run;

}  // namespace app
