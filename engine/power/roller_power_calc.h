#pragma once

#include <cstdint>

#include "engine/power/sample_filter.h"

namespace engine {

class ChannelSeries;
class DynoTest;
class Engine;

constexpr float radPerSecond = 0.1047197551f;  // per rpm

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
  float Pull(int32_t position) const;  // N·m, of the vehicle, as far as the cell is true
  bool HasTrueCell() const;            // one that tells whether the vehicle drives the roller
  bool Brakes(int32_t position) const;
  bool Reads(const ChannelSeries& channel) const;  // as the test is set
  float SpeedAt(int32_t position) const;           // in rpm, with slip; needs the speed channel

  // The channels it works on; null when the test lacks them.
  ChannelSeries *speedChannel = nullptr, *accelerationChannel = nullptr, *powerChannel = nullptr;
  ChannelSeries *torqueChannel = nullptr, *auxTorqueChannel = nullptr, *lossesChannel = nullptr;
  ChannelSeries *enginePowerChannel = nullptr, *loadChannel = nullptr, *brakeChannel = nullptr;

  int32_t outputPosition = 0;
  int32_t brakedSamples = 0;  // left, in which the load cell counts in an inertial test too
  float speed = 0;            // in rpm, with slip
  float speedAtMaximumPower = 0, speedAtMaximumTorque = 0;
  float power = 0, torque = 0, enginePowerSum = 0;
  bool addsStaticLosses = false;
  float shareOfEngine = 1;  // of its inertia: there is one engine, however many rollers it turns

 private:
  void SetUpFilters();
  void Publish() const;
  float MeasuredLoad(int32_t position) const;
  void FollowLoad(int32_t position);
  bool HasMeasuredAcceleration() const;
  float TorqueAtRoller(int32_t position);
  float LowPass(float newest);  // of the torque
  bool AddsLoad(int32_t position, bool coasting) const;
  bool OnlyLoadCellCounts(int32_t position) const;
  bool HasBraked() const;
  bool IsCellTrueWithoutBrake() const;

  DynoTest& test;
  int16_t roller;
  float load = 0, newestLoad = 0, previousOmega = 0, acceleration = 0;
  SampleFilter torqueFilter, torqueSecondFilter, torqueLowPass;
};

// A calculated value becomes the live value of its key, if the test is the one that the unit's frames go to.
void PublishValue(const DynoTest& test, int key, float value);

}  // namespace engine
