#pragma once

#include <cstdint>

namespace engine {

class DaqLink;

// How fast the unit lets the engine speed rise while it brakes: changes of that rate that the PC makes by itself.
class RampControl {
 public:
  explicit RampControl(DaqLink& link) : link(link) {}

  // A mode or ramp rate that the program sends; answers what goes out now.
  float TakeCommand(int key, float value);
  void TickStep();   // moves the rate to its target
  void FrameStep();  // another target at a given engine speed, by map or by boost pressure
  void Rearm();      // a new run begins

 private:
  bool IsGradual() const;
  void FollowBrake();
  void Transition();
  void Send(float rate);
  void ChangeOnce();
  void FollowMap();
  void FollowPressure();

  DaqLink& link;
  double start = -1;  // of the transition, in seconds; negative: none
  float from = 0, target = 0;
  float brake = 0;  // output when the rate was set, then its slow average
  bool changed = true;
  int mapPoint = 0;
  float lastPressure = 0, lastPressureRate = 0;
};

}  // namespace engine
