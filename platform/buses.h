#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>
#include <memory>
#include <optional>

namespace platform {

struct CanFrame {
  static constexpr std::uint32_t lastStandardId = 0x7FF, lastExtendedId = 0x1FFFFFFF;
  std::uint32_t id = 0;
  bool extended = false;
  int length = 0;
  std::array<std::uint8_t, 8> data{};

  // Extended when the identifier needs it; nothing for what no frame can carry.
  static std::optional<CanFrame> Of(std::uint32_t id, const std::uint8_t* data, int length);
};

// The first CAN interface of this computer that is up. Its bit rate is the system's matter. Nothing here waits.
class CanSocket {
 public:
  static std::unique_ptr<CanSocket> Open();  // null when there is none
  explicit CanSocket(int handle) : handle(handle) {}
  CanSocket(const CanSocket&) = delete;
  ~CanSocket();

  bool Send(const CanFrame& frame);
  std::optional<CanFrame> Receive();  // the next frame that carries data; never one of our own
  bool Lost() const { return lost; }  // the adapter was unplugged or switched off

 private:
  int handle;
  bool lost = false;
};

// A USB input device that is read report by report.
class HidDevice {
 public:
  static std::unique_ptr<HidDevice> Open(std::uint16_t vendor, std::uint16_t product);  // null when there is none
  explicit HidDevice(int handle);
  HidDevice(const HidDevice&) = delete;
  ~HidDevice();

  // Waits for the next report; one without a number comes without a leading 0. Empty: unplugged, or cancelled.
  QByteArray Read();
  void Cancel();  // from any thread, for good

 private:
  int handle, cancelled;
};

// For machines without these buses: the next Open takes this packet socket, and owns it, in place of a device.
void StandInForCan(int handle);
void StandInForHid(int handle);

}  // namespace platform
