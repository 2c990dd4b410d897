#include "devicelib/linkbox40/can/can_gateway.h"

namespace devicelib {

int CanGateway::Open(int channel, int newKind) {
  Close();
  if (newKind != kind) {
    kind = newKind;
    analog.RestoreDefaults();
    ecu.ClearLaterRules();
    adapter.reset();
    if (kind == CAN_SERIAL) adapter = std::make_unique<CanUsbAdapter>();
    if (kind == CAN_QM_USB || kind == CAN_PCAN || kind == CAN_CANVIA) adapter = std::make_unique<CanviaAdapter>();
  }
  if (kind == CAN_NO_ADAPTER) return 1;
  simulated = channel >= canSimulatorChannel;
  if (!adapter || (!simulated && !adapter->Open(channel, kbit))) {
    status = adapter ? DEV_OPEN_FAILED : DEV_UNKNOWN_ADAPTER;
    return 0;
  }
  analog.Forget();
  ecu.Forget();
  quietPollsLeft = 0;
  timer.start(periodMs);
  return status = DEV_NO_DATA;
}

void CanGateway::Close() {
  timer.stop();
  if (status > DEV_CLOSED) {
    analog.Forget();
    ecu.Forget();
    // The last that the vehicle hears is a closed throttle.
    if (const auto closed = ecu.ThrottleFrame()) Send(*closed);
    adapter->Close();
  }
  status = DEV_CLOSED;
}

std::optional<QByteArray> CanGateway::StatusText() const {
  const bool numbered = adapter && !adapter->serialNumber.isEmpty();
  return numbered ? StatusWords(status) + ". S/N: " + adapter->serialNumber : StatusWords(status);
}

void CanGateway::Tick() {
  analog.Age();
  ecu.Age(timer.interval());
  if (simulated) {
    status = DEV_DATA;
    analog.Simulate(timer.interval());
    ecu.Simulate();
  } else if (adapter->IsOpen()) {
    Poll();
  } else {
    Close();  // unplugged
  }
}

void CanGateway::Poll() {
  const double start = platform::Now();
  if (quietPollsLeft > 0) {
    --quietPollsLeft;
  } else {
    status = DEV_NO_DATA;
  }
  // The throttle goes first, since requests may fill the adapter's queue; the next poll goes on where that happened.
  if (const auto throttle = ecu.ThrottleFrame()) Send(*throttle);
  for (std::optional<CanFrame> request; (request = ecu.DueRequest()) && Send(*request);) ecu.RequestSent();
  if (ecu.Receiving()) Drain();
  cycleMs = static_cast<float>((platform::Now() - start) * 1000);
}

void CanGateway::Drain() {
  constexpr int mostFrames = 10000;  // more than a second of a full bus: a flood cannot hold the host
  for (int count = 0; count < mostFrames; ++count) {
    const auto frame = Receive();
    if (!frame) return;
    if (frame->length > 1 || frame->data[0] != 0) {
      quietPollsLeft = 10;
      status = DEV_DATA;
    }
    ecu.Decode(*frame);
    analog.Decode(*frame, timer.interval());
  }
}

}  // namespace devicelib
