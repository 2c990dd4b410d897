#pragma once

#include "platform/clock.h"

namespace app {

enum class FollowingTest { None, WithLeadIn, AtOnce };

// What the run control remembers beside RunState, which tells how far a run has come, IsRecording, and HoldState, which
// tells whom the brake still holds after it.
struct RunMemory {
  // The test after this one: StartTest allows one, EndTest decides. Throttle and brake stay on until one that follows
  // AtOnce.
  FollowingTest following = FollowingTest::None;
  bool isLeadingIn = false;  // from Start to the recording: gear ratio, steady phase or start lights
  bool isHalted = false;     // by HaltRuns, a lost link or the console's Esc: until Start the throttle stays closed
  bool hadGauges = false;    // the gauges stayed open when the recording began
  bool unconnectedStartAsked = false;
  platform::Deadline nextPress{0};  // until then another press of Start belongs to the last one, and does nothing
  platform::Deadline fanStop;       // the fan runs on until then, after a run
};
extern RunMemory Run;

}  // namespace app
