#pragma once

#include <QString>
#include <cstdint>

#include "platform/clock.h"

namespace engine {

class DaqLink;
class DynoTest;
class Engine;
class RampControl;

// The engine's own part of a run: from the start lights to the end of the recording, by roller speed.
class RecordingControl {
 public:
  RecordingControl(Engine& engine, DaqLink& link, RampControl& ramp) : engine(engine), link(link), ramp(ramp) {}

  void StartStep(float speed, float filteredSpeed);  // both on every frame, in this order
  void StopStep(float speed);
  bool PauseStep();    // true while the program prepares the test and the unit's bytes have to wait
  void TellProgram();  // the state changed
  void BeginPostCount();
  void CancelPostCount() { postFrames = 0; }

  bool IsBrakedCoasting() const;
  DynoTest& ReceivingTest() const;  // what the next frame goes into

 private:
  bool IsEngineSlow(int limit) const;
  bool IsStopReady(bool condition);
  void StopBelow(float speed, bool isAbove);
  void BrakeWhileCoasting(float speed);
  void End(const QString& reason);

  Engine& engine;
  DaqLink& link;
  RampControl& ramp;
  platform::Deadline pauseEnd;
  int handlers = 0;        // the program's handlers of a change of state that have not returned yet
  bool wasBelow = false;   // clearly below the start speed since the light is green
  int stopFrames = 3;      // frames that still have to meet the condition
  float fastest = 0;       // roller speed of this run
  int framesAtEnd = 0;     // in a row in which the engine was not below its end speed; framesToStop once it was there
  int belowStart = 0;      // frames in a row below the start speed, after the run was half way to the end speed
  int postFrames = 0;      // frames that are still to be recorded
  bool brakeSent = false;  // the brake was ordered in this coast-down
};

}  // namespace engine
