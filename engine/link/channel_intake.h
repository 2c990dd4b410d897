#pragma once

#include <array>
#include <cstdint>

#include "engine/link/roller_speeds.h"

namespace engine {

class ChannelSeries;
class DaqLink;
class Engine;

// Turns the raw values of a frame into the live values of their channels.
class ChannelIntake {
 public:
  ChannelIntake(Engine& engine, DaqLink& link) : engine(engine), link(link), rollers(engine, link) {}

  // Fine: thermocouples and analogue inputs come in smaller steps than their channels are set to. False when the live
  // test has no such channel.
  bool Process(int key, uint16_t raw, bool fine);
  void ForgetPeriods() { rollers.ForgetPeriods(); }  // after a lost frame
  void CountDistance(float seconds);

  float RollerSpeed() const { return rollerSpeed; }
  float FilteredSpeed() const { return filteredSpeed; }

 private:
  void TakeRollers();
  float Scaled(ChannelSeries& channel, uint16_t raw, bool fine) const;
  void TakeMainRoller(float value);
  float EngineSpeed(float value);

  Engine& engine;
  DaqLink& link;
  RollerSpeeds rollers;
  bool turning = false;
  float sinceTooth = 0;  // seconds
  float rollerSpeed = 0, filteredSpeed = 0;
  float calculatedRpm = 0;  // engine speed by roller and ratio
  float coldJunction = 0;   // of the oldest unit's thermocouples
  std::array<float, 4> recentSpeeds{};
  unsigned nextRecent = 0;
};

}  // namespace engine
