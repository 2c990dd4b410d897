#include "devicelib/linkbox40/drivers/throttle_box.h"

#include "devicelib/linkbox40/codecs/bytes.h"
#include "devicelib/linkbox40/trace.h"

namespace devicelib {

int ThrottleBox::Open(int port, int) {
  constexpr uint16_t vendor = 0x06A3, product = 0x0C2D;
  Close();
  if (port == DEV_PORT_NONE) return 0;
  if (port != DEV_PORT_SIMULATOR) {
    device = platform::HidDevice::Open(vendor, product);
    if (!device) return 0;
  }
  for (auto& byte : lastReport) byte = 0;
  status = DEV_NO_DATA;
  reader = std::thread([this] {
    device ? ReadReports() : Simulate();
    // The engine sends these values as throttle and brake: no lever may stay where it was.
    ClearAll(values);
    status = DEV_CLOSED;
    qCDebug(trace, "Thread CLOSED");
  });
  return 1;
}

void ThrottleBox::Close() {
  if (!reader.joinable()) return;
  qCDebug(trace, "Thread Comanded to Close");
  device ? device->Cancel() : simulationEnd.release();
  reader.join();
  qCDebug(trace, "Wait Ended");
  device.reset();
  qCDebug(trace, "Close Handle");
}

float ThrottleBox::Value(int channel, int16_t* fresh) {
  if (fresh && Slot(channel)) *fresh = 1;
  return Driver::Value(channel, fresh);
}

int32_t ThrottleBox::Raw(int channel) const {
  const auto* byte = Entry(lastReport, channel);
  return byte && status != DEV_CLOSED ? byte->load() : 0;
}

void ThrottleBox::SetAttribute(int channel, int attribute, float value, void*) {
  if (!Entry(values, channel)) return;
  if (attribute == ATTR_SCALE) scales[channel] = value;
  if (attribute == ATTR_OFFSET) offsets[channel] = value;
  if (attribute == ATTR_STEP) steps[channel] = value;
}

void ThrottleBox::ReadReports() {
  constexpr int reportSize = 5;
  for (QByteArray report; !(report = device->Read()).isEmpty();) {
    if (report.size() == reportSize) Decode(report);
  }
}

void ThrottleBox::Simulate() {
  double phase = 0;
  do {
    QByteArray report;
    for (int i = 0; i < throttleBoxChannels; ++i) report += BytesOf({qRound(std::sin(i + phase) * 127 + 128)});
    Decode(report);
    phase += 0.01;
  } while (!simulationEnd.tryAcquire(1, 100));
}

void ThrottleBox::Decode(const QByteArray& report) {
  for (int i = 0; i < report.size(); ++i) lastReport[i] = ByteAt(report, i);
  for (int lever = BOX_LEVER1; lever <= BOX_LEVER3; ++lever) {
    float value = static_cast<float>(255 - ByteAt(report, lever)) * scales[lever] + offsets[lever];
    if (const float step = steps[lever]; step > 0) value = step * std::trunc(value / step);
    values[lever].Publish(value);
  }
  const auto setSwitch = [this](int channel, bool on) { values[channel].Copy(on ? scales[channel].load() : 0); };
  setSwitch(BOX_SWITCH1, report[3] & 0x40);
  setSwitch(BOX_SWITCH2, report[3] & 0x80);
  setSwitch(BOX_SWITCH3, report[4] & 0x01);
  values[BOX_KEYS].Copy(static_cast<float>(report[3] & 0x3F));
  status = DEV_DATA;
}

}  // namespace devicelib
