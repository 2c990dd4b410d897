#pragma once

#include <QSemaphore>
#include <atomic>
#include <thread>

#include "devicelib/linkbox40/driver.h"
#include "platform/buses.h"

namespace devicelib {

// A USB box with three levers and some switches, read on a thread of its own.
class ThrottleBox : public Driver {
 public:
  ~ThrottleBox() override { Close(); }

  int Open(int port, int option) override;
  void Close() final;
  int Status() const override { return status; }
  FreshFlagFloat* Slot(int channel) override { return status != DEV_CLOSED ? Entry(values, channel) : nullptr; }
  float Value(int channel, int16_t* fresh) override;
  int32_t Raw(int channel) const override;
  void SetAttribute(int channel, int attribute, float value, void*) override;

 private:
  void ReadReports();
  void Simulate();
  void Decode(const QByteArray& report);

  using Settings = std::array<std::atomic<float>, throttleBoxChannels>;
  Settings scales{0.f, 1.f, 0.f, 90.f, 1.f, 1.f, 1.f}, offsets{}, steps{};
  std::array<FreshFlagFloat, throttleBoxChannels> values;
  std::array<std::atomic<uint8_t>, throttleBoxChannels> lastReport{};
  std::atomic<int> status = DEV_CLOSED;
  std::unique_ptr<platform::HidDevice> device;
  QSemaphore simulationEnd;
  std::thread reader;
};

}  // namespace devicelib
