/*
 * Reads and sends frames on a Linux CAN bus through a raw socket, and reads reports from a hidraw
 * device. Each Open returns an object that owns its handle and closes it, or null if nothing
 * suitable is found. CAN calls do not wait and note a vanished bus in lost, whereas a HID read
 * blocks until a report comes, the device fails or Cancel is called.
 */
#include "platform/buses.h"

#include <fcntl.h>
#include <linux/can.h>
#include <linux/hidraw.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QDir>
#include <QNetworkInterface>
#include <algorithm>
#include <cerrno>
#include <utility>

namespace platform {

// A handle set here is used by the next Open alone, which puts -1 back and leaves the closing to
// the new object.
static int canStandIn = -1, hidStandIn = -1;

void StandInForCan(int handle) {
  canStandIn = handle;
}

void StandInForHid(int handle) {
  hidStandIn = handle;
}

std::optional<CanFrame> CanFrame::Of(std::uint32_t id, const std::uint8_t* data, int length) {
  // Null data is accepted only with a length of 0. The id alone decides whether the frame is
  // extended.
  if (id > lastExtendedId || length < 0 || length > CAN_MAX_DLEN || (length > 0 && !data)) return std::nullopt;
  CanFrame frame{id, id > lastStandardId, length, {}};
  std::copy_n(data, length, frame.data.begin());
  return frame;
}

std::unique_ptr<CanSocket> CanSocket::Open() {
  if (canStandIn >= 0) return std::make_unique<CanSocket>(std::exchange(canStandIn, -1));
  for (const QNetworkInterface& bus : QNetworkInterface::allInterfaces()) {
    if (bus.type() != QNetworkInterface::CanBus || !bus.flags().testFlag(QNetworkInterface::IsUp)) continue;
    const int handle = ::socket(PF_CAN, SOCK_RAW | SOCK_CLOEXEC, CAN_RAW);
    if (handle < 0) return nullptr;
    // Owns the socket from here on, so a failed bind closes it before the next interface is tried.
    auto opened = std::make_unique<CanSocket>(handle);
    const int room = 1 << 20;  // a busy bus brings thousands of frames a second; the system grants what it allows
    setsockopt(handle, SOL_SOCKET, SO_RCVBUF, &room, sizeof room);
    sockaddr_can address{};
    address.can_family = AF_CAN;
    address.can_ifindex = bus.index();
    if (::bind(handle, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) return opened;
  }
  return nullptr;
}

CanSocket::~CanSocket() {
  ::close(handle);
}

bool CanSocket::Send(const CanFrame& frame) {
  can_frame packet{};
  packet.can_id = frame.extended ? frame.id | CAN_EFF_FLAG : frame.id;
  packet.len = static_cast<std::uint8_t>(frame.length);
  std::copy_n(frame.data.begin(), frame.length, packet.data);
  if (::send(handle, &packet, sizeof packet, MSG_DONTWAIT | MSG_NOSIGNAL) == sizeof packet) return true;
  // Only errors that mean the interface is gone count as a loss. A full send buffer just returns
  // false, and the caller may try again.
  if (errno == ENETDOWN || errno == ENODEV || errno == ENXIO || errno == EPIPE) lost = true;
  return false;
}

std::optional<CanFrame> CanSocket::Receive() {
  // Bounds the time one call can take on a bus full of frames that are passed over.
  constexpr int mostSkipped = 1000;
  for (int skipped = 0; skipped < mostSkipped; ++skipped) {
    can_frame packet{};
    // MSG_TRUNC returns the packet's real length even when it is larger than the buffer, so the
    // size check below can reject it.
    const ssize_t size = ::recv(handle, &packet, sizeof packet, MSG_DONTWAIT | MSG_TRUNC);
    if (size <= 0) {
      if (size == 0 || (errno != EAGAIN && errno != EINTR)) lost = true;
      break;
    }
    if (size != sizeof packet || packet.can_id & (CAN_ERR_FLAG | CAN_RTR_FLAG)) continue;
    if (packet.len == 0 || packet.len > CAN_MAX_DLEN) continue;
    CanFrame frame{packet.can_id & CAN_EFF_MASK, (packet.can_id & CAN_EFF_FLAG) != 0, packet.len, {}};
    std::copy_n(packet.data, packet.len, frame.data.begin());
    return frame;
  }
  return std::nullopt;
}

std::unique_ptr<HidDevice> HidDevice::Open(std::uint16_t vendor, std::uint16_t product) {
  if (hidStandIn >= 0) return std::make_unique<HidDevice>(std::exchange(hidStandIn, -1));
  for (const QString& name : QDir("/dev").entryList({"hidraw*"}, QDir::System)) {
    const int handle = ::open(qPrintable("/dev/" + name), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (handle < 0) continue;
    hidraw_devinfo info{};
    // The driver's structure holds signed 16-bit ids; without the casts one from 0x8000 upwards
    // would be negative and never match.
    if (ioctl(handle, HIDIOCGRAWINFO, &info) == 0 && static_cast<std::uint16_t>(info.vendor) == vendor &&
        static_cast<std::uint16_t>(info.product) == product) {
      return std::make_unique<HidDevice>(handle);
    }
    ::close(handle);
  }
  return nullptr;
}

HidDevice::HidDevice(int handle) : handle(handle), cancelled(eventfd(0, EFD_CLOEXEC)) {}

HidDevice::~HidDevice() {
  ::close(handle);
  ::close(cancelled);
}

QByteArray HidDevice::Read() {
  while (cancelled >= 0) {  // a read that nobody could cancel is never begun
    pollfd watched[] = {{handle, POLLIN, 0}, {cancelled, POLLIN, 0}};
    if (::poll(watched, 2, -1) < 0) {
      if (errno == EINTR) continue;
      break;
    }
    // Checked before the device, so cancelling wins over a waiting report. The event is never read
    // back, so every later Read also returns empty at once.
    if (watched[1].revents) break;
    char report[64];
    const ssize_t size = ::read(handle, report, sizeof report);
    if (size > 0) return QByteArray(report, size);
    // Poll may wake without a report, and then the wait goes on. If it also signalled an error or
    // hang-up, waiting again would spin.
    if (size == 0 || (errno != EAGAIN && errno != EINTR) || watched[0].revents != POLLIN) break;
  }
  return {};
}

void HidDevice::Cancel() {
  eventfd_write(cancelled, 1);
}

}  // namespace platform
