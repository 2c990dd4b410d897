// What stands at the other end of a device's cable in tests: bytes by hand (Send, Received) or by script (Answer).
#pragma once

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/can.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <QStringList>
#include <cstring>
#include <functional>
#include <utility>

#include "platform/buses.h"
#include "platform/timer.h"

namespace peers {

inline QByteArray Hex(const char* digits) {
  return QByteArray::fromHex(digits);
}

class Peer {
 public:
  using Script = std::function<QByteArray(const QByteArray& request)>;

  Peer() = default;
  Peer(const Peer&) = delete;
  virtual ~Peer() { Peer::Unplug(); }

  // False when nobody takes all of it.
  bool Send(const QByteArray& bytes) {
    const ssize_t sent = isatty(Handle()) ? ::write(Handle(), bytes.data(), bytes.size())
                                          : ::send(Handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    return sent == bytes.size();
  }

  // All that has come since the last call; waits that long, in real time, for the first of it.
  QByteArray Received(int milliseconds = 0) {
    QByteArray bytes;
    for (pollfd watched{Handle(), POLLIN, 0}; ::poll(&watched, 1, bytes.isEmpty() ? milliseconds : 0) > 0;) {
      char block[4096];
      const ssize_t size = ::read(watched.fd, block, sizeof block);
      if (size <= 0) break;
      bytes.append(block, size);
    }
    return bytes;
  }

  // From now on it answers by itself within 5 ms of the clock, held or not. Without a script it falls silent.
  void Answer(Script answer) {
    script = std::move(answer);
    script ? timer.start() : timer.stop();
  }
  void Answer(const QByteArray& request, const QByteArray& reply) {
    Answer([=](const QByteArray& received) { return received.endsWith(request) ? reply : QByteArray(); });
  }

  virtual void Unplug() {
    if (handle >= 0) ::close(std::exchange(handle, -1));
  }

  virtual int Handle() { return handle; }

 protected:
  int handle = -1;

 private:
  void Serve() {
    const QByteArray request = Received();
    if (const QByteArray reply = request.isEmpty() ? request : script(request); !reply.isEmpty()) Send(reply);
  }

  Script script;
  platform::Timer timer{5, [this] { Serve(); }};
};

// A pseudo-terminal that is the port of this number for as long as it lives; from 4097 on a USB adapter.
class SerialPeer : public Peer {
 public:
  explicit SerialPeer(int port, const QString& description = {}) {
    handle = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    grantpt(handle);
    unlockpt(handle);
    termios settings = Settings();
    cfmakeraw(&settings);
    tcsetattr(handle, TCSANOW, &settings);
    entry = QString("%1=%2 %3;").arg(port).arg(ptsname(handle), description).toUtf8();
    qputenv("TORVANE_PORTS", entry + qgetenv("TORVANE_PORTS"));
  }
  ~SerialPeer() override { Unplug(); }

  // The port goes too: its name may soon be that of another test's terminal.
  void Unplug() final {
    if (handle >= 0) qputenv("TORVANE_PORTS", qgetenv("TORVANE_PORTS").replace(entry, ""));
    Peer::Unplug();
  }

  speed_t Speed() const {  // as the other side has set it: B9600...
    const termios settings = Settings();
    return cfgetospeed(&settings);
  }

 private:
  termios Settings() const {
    termios settings{};
    tcgetattr(handle, &settings);
    return settings;
  }

  QByteArray entry;
};

// Listens on a free port of 127.0.0.1, and talks to whoever connected last.
class TcpPeer : public Peer {
 public:
  static constexpr char address[] = "127.0.0.1";

  TcpPeer() : listener(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof place;
    auto* any = reinterpret_cast<sockaddr*>(&place);
    if (::bind(listener, any, size) == 0 && ::listen(listener, 8) == 0 && getsockname(listener, any, &size) == 0) {
      port = ntohs(place.sin_port);
    }
  }
  ~TcpPeer() override { ::close(listener); }

  uint16_t Port() const { return port; }

  int Handle() override {
    for (int caller; (caller = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
      Unplug();
      handle = caller;
      const int on = 1;
      setsockopt(handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    }
    return handle;
  }

 private:
  int listener;
  uint16_t port = 0;
};

// A device that the next open finds; each Send is one packet.
class PacketPeer : public Peer {
 protected:
  explicit PacketPeer(void (*standIn)(int)) : standIn(standIn) {
    int pair[2] = {-1, -1};
    socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, pair);
    handle = pair[0];
    standIn(pair[1]);
  }
  ~PacketPeer() override { standIn(-1); }

 private:
  void (*standIn)(int);
};

struct HidPeer : PacketPeer {
  HidPeer() : PacketPeer(platform::StandInForHid) {}
};

// The rest of the bus behind the computer's CAN interface.
struct CanPeer : PacketPeer {
  CanPeer() : PacketPeer(platform::StandInForCan) {}

  bool SendFrame(uint32_t id, const QByteArray& data, uint32_t flags = 0) {
    can_frame frame{};
    frame.can_id = id | flags | (id > CAN_SFF_MASK ? CAN_EFF_FLAG : 0);
    frame.len = static_cast<uint8_t>(data.size());
    std::memcpy(frame.data, data.constData(), std::min(sizeof frame.data, static_cast<size_t>(data.size())));
    return Send(QByteArray(reinterpret_cast<const char*>(&frame), sizeof frame));
  }

  // As "601#4041600000000000"; the identifier of an extended frame has eight digits.
  QStringList Frames() {
    QStringList frames;
    const QByteArray bytes = Received();
    for (qsizetype at = 0; at < bytes.size(); at += sizeof(can_frame)) {
      can_frame frame;
      std::memcpy(&frame, bytes.constData() + at, sizeof frame);
      frames += QString("%1#%2")
                    .arg(frame.can_id & CAN_EFF_MASK, frame.can_id & CAN_EFF_FLAG ? 8 : 3, 16, QChar('0'))
                    .arg(QByteArrayView(frame.data, frame.len).toByteArray().toHex())
                    .toUpper();
    }
    return frames;
  }
};

}  // namespace peers
