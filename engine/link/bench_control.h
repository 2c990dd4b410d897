#pragma once

#include <cstdint>

#include "engine/link/controller_maps.h"

namespace engine {

class DaqLink;
class Engine;

// What the PC tells the unit's controllers at every sample: the road's load, gains by speed and load, brake by map.
class BenchControl {
 public:
  BenchControl(Engine& engine, DaqLink& link) : engine(engine), link(link) {}

  void Step(int testMode, float rollerSpeed, float torque, int32_t position, bool brakedCoasting);
  void HearBrakeOrder();  // somebody has ordered the brake: its map pauses until the next run begins
  void HomingStep();      // watches the stepper motor find its end, on every frame
  float Load() const;

  ControllerMaps maps;

 private:
  void RoadLoad(float rpm, float torque);
  void Gains(int testMode, float rpm);
  void GainByLoad();
  void DerivativeTime();
  void SendGain(float gain);
  void BrakeByMap(float rollerSpeed, int32_t position);
  void Brake(float value, bool sends);

  Engine& engine;
  DaqLink& link;
  float roadTarget = 0;  // roller speed that a vehicle on the road would have reached
  float stepperFeedback = 0;
  enum { Nobody, Map, SomebodyElse } brakeIsOf = Nobody;
  bool wasRun = false;
};

}  // namespace engine
