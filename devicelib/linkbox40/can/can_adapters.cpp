/*
 * Moves CAN frames through the Canvia functions or, as SLCAN text, through a serial link. Both
 * adapters send at once and hand out one received frame per call, or nothing when none waits.
 */
#include "devicelib/linkbox40/can/can_adapters.h"

#include "platform/ports.h"

namespace devicelib {

bool CanviaAdapter::Open(int channel, int kbit) {
  // A rate that changes in the 16-bit cast is refused; otherwise 65786 would pass as 250.
  return opened = kbit == static_cast<int16_t>(kbit) &&
                  Canvia_Open(static_cast<int16_t>(channel), static_cast<int16_t>(kbit)) == 1;
}

bool CanviaAdapter::Send(const CanFrame& frame) {
  return opened && Canvia_Send(frame.id, frame.data.data(), 0, static_cast<int16_t>(frame.length));
}

std::optional<CanFrame> CanviaAdapter::Receive() {
  uint32_t id = 0;
  uint8_t data[8];
  const int length = opened ? Canvia_Receive(&id, data, nullptr) : 0;
  return length > 0 ? CanFrame::Of(id, data, length) : std::nullopt;
}

void CanviaAdapter::Close() {
  // The exchange lets an adapter close Canvia only if it opened it, and only once.
  if (std::exchange(opened, false)) Canvia_Close();
}

bool CanUsbAdapter::Open(int channel, int kbit) {
  constexpr int baud = 115200;
  const QStringList described = {"CANUSB"};
  Close();
  const QByteArray opening = SlcanCodec::Opening(kbit);
  if (opening.isEmpty()) return false;
  if (!(channel == 0 ? link.OpenDescribed(described, baud) : link.Open(channel, baud))) return false;
  // Channel 0 searches by description, so the port is looked up again the same way to match its
  // serial number.
  const QString device = platform::PortDevice(channel == 0 ? DEV_PORT_USB : channel, described);
  for (const platform::UsbAdapter& adapter : platform::UsbAdapters()) {
    if (adapter.device == device) serialNumber = adapter.serialNumber.toLatin1();
  }
  return link.Write(opening) > 0;
}

std::optional<CanFrame> CanUsbAdapter::Receive() {
  // One read may bring several frames. They queue here, and the link is read again when the queue
  // is empty.
  if (received.empty()) std::ranges::copy(codec.Feed(link.Read()), std::back_inserter(received));
  if (received.empty()) return std::nullopt;
  const CanFrame frame = received.front();
  received.pop_front();
  return frame;
}

void CanUsbAdapter::Close() {
  // The closing command needs the link still open, so it goes first.
  link.Write(SlcanCodec::closing);
  link.Close();
  codec = {};
  received.clear();
  serialNumber.clear();
}

}  // namespace devicelib
