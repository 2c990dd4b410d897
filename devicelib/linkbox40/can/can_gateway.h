/*
 * Runs one CAN adapter, or a simulation, from a timer. Each tick ages the channels, then sends
 * what is due and decodes what has arrived.
 */
#pragma once

#include "devicelib/linkbox40/can/analog_channels.h"
#include "devicelib/linkbox40/can/can_adapters.h"
#include "devicelib/linkbox40/can/ecu_channels.h"

namespace devicelib {

// Polls one adapter and hands its frames to the two sets of channels.
class CanGateway : public Driver {
 public:
  int Open(int channel, int kind) override;
  void Close() override;
  int Status() const override { return status; }
  std::optional<QByteArray> StatusText() const override;

  bool Send(const CanFrame& frame) { return adapter && adapter->Send(frame); }
  std::optional<CanFrame> Receive() { return adapter ? adapter->Receive() : std::nullopt; }
  float CycleMs() const { return cycleMs; }

  int kbit = 250, periodMs = 20;  // for the next open
  AnalogChannels analog;
  EcuChannels ecu;

 private:
  void Tick();
  void Poll();
  void Drain();

  int kind = CAN_NO_ADAPTER;
  std::unique_ptr<CanAdapter> adapter;
  bool simulated = false;
  ExtStatus status = DEV_CLOSED;
  // Set to 10 by a frame with content and counted down by each poll; the poll that finds 0 sets
  // DEV_NO_DATA.
  int quietPollsLeft = 0;
  float cycleMs = 0;
  // Declared last, so it is destroyed before the members that Tick uses.
  platform::Timer timer{0, [this] { Tick(); }};
};

}  // namespace devicelib
