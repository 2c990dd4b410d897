#pragma once

#include <cstdint>

#include "engine/sample_filter.h"

namespace engine {

class ChannelSeries;
class DynoTest;

// Power and torque of one roller, sample by sample: acceleration times inertia, plus what load cell, engine and losses
// add. The results lag behind the speed by the delay of the filters and are written back to where they belong.
class RollerPowerCalc {
 public:
  RollerPowerCalc(DynoTest& test, int16_t roller);

  void BindChannels();  // after every change of the test's channel list
  void Initialise();
  void Step(int32_t position);
  void WriteOutputs();  // at the output position
  void TrackMaxima();
  void SmoothTail(int32_t first, int32_t last);    // where the filters run out of samples
  void ContinueFrom(const RollerPowerCalc& live);  // a recording goes on where the live test is
  float PowerFactor(float power);
  float StaticLoss(float speed) const;

  // The channels it works on; null when the test lacks them.
  ChannelSeries *speedChannel = nullptr, *accelerationChannel = nullptr, *powerChannel = nullptr;
  ChannelSeries *torqueChannel = nullptr, *auxTorqueChannel = nullptr, *lossesChannel = nullptr;
  ChannelSeries *enginePowerChannel = nullptr, *loadChannel = nullptr, *brakeChannel = nullptr;

  int32_t outputPosition = 0;
  float speed = 0;  // in rpm, with slip
  float speedAtMaximumPower = 0, speedAtMaximumTorque = 0;
  float power = 0, torque = 0, enginePowerSum = 0;
  bool addsStaticLosses = false;

 private:
  void SetUpFilters();

  DynoTest& test;
  int16_t roller;
  float engineInertiaPower = 0, load = 0, omega = 0, previousOmega = 0, acceleration = 0, timeStep = 0;
  SampleFilter speedFilter, torqueFilter, torqueLowPass, engineTorqueFilter, engineTorqueLowPass, torqueSecondStage;
};

}  // namespace engine
