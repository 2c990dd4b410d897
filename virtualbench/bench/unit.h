#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <random>
#include <vector>

#include "virtualbench/bench/brake_controller.h"
#include "virtualbench/bench/frames.h"
#include "virtualbench/bench/pulse_counter.h"
#include "virtualbench/bench/relay_board.h"
#include "virtualbench/bench/virtual_bench.h"

namespace virtualbench {

// The acquisition unit: takes commands, keeps parameters, measures the bench and drives its brakes.
class Unit {
 public:
  Unit(const Options& options, DynoModel& model);

  std::function<void(const QByteArray&)> answer;
  std::function<void()> sendFrame;            // one that was asked for
  std::function<bool(const Command&)> heard;  // false: it was none, the line has lost it

  void StartUp();  // as a new unit, but for its network settings
  void Receive(uint8_t byte, double time);
  void Step(double time, double seconds);  // controller and counters

  QByteArray Identity() const;
  QByteArray ChannelList() const;
  QByteArray DataFrame();
  QByteArray Echo(int key, uint16_t raw) const;

  double Value(int key) const;

  RelayBoard relays;
  bool streams = false;
  int stubbornKey = 0;
  bool mute = false;
  double missedSparks = 0, clampScatter = 0, falseReadings = 0;

 private:
  size_t CommandLength() const;
  void Execute(double time);
  void ExecuteLetter(char letter);
  void SetParameter(int key, uint16_t raw);
  void OrderBrake(int key, uint16_t raw);
  void SendItem(int item) const;
  QByteArray Configuration() const;

  std::vector<int> Channels() const;
  std::vector<int> FrameKeys() const;
  void Measure();
  void Control(double seconds);
  void PlaceVehicle();  // on the rollers that it drives
  std::array<bool, 4> SetsInUse() const;
  double ToldTeeth(int set) const;
  double Teeth(int set) const;  // that its rollers have
  double MeasuredRpm() const;   // of the rollers, by the teeth that the unit knows
  double Speed() const;         // that the controller regulates, rpm

  bool PlainFrames() const { return options.model <= shared::DEVICE_QV3 && firmware < 5; }
  bool BlockFrames() const;
  bool HighResolution() const;
  int Brakes() const;
  int Sets() const;  // roller sets with counters of their own

  const Options& options;
  DynoModel& model;
  const int firmware;
  QByteArray command;  // as far as it has arrived
  double commandTime = 0;

  std::array<uint16_t, 256> parameters{};
  std::map<int, QByteArray> items;  // network settings, brake table, CAN definitions
  std::array<bool, 128> switchedOff{};

  std::array<PulseCounter, 4> counters;
  std::array<double, 4> turns{};
  RawChannels raw{};

  BrakeController controller;
  std::array<uint16_t, 4> brakeOrders{};  // of the fixed brake mode
  StepperValve valve;
  std::array<double, 4> temperature{25, 20, 20, 22};  // exhaust, water, oil, air: °C
  double oilPressure = 0;                             // bar, of an engine with a starter; 1 V each
  mutable std::mt19937 random{3};
};

}  // namespace virtualbench
