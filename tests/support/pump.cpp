#include "tests/support/pump.h"

#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QScopedValueRollback>
#include <QThread>
#include <cerrno>
#include <cmath>

#include "platform/clock.h"

namespace {

struct SocketEnd {
  int port, peerPort;
  uint64_t written, received;
};

// The connected TCP sockets of this process.
std::vector<SocketEnd> SocketEnds() {
  std::vector<SocketEnd> ends;
  for (int file = 3, unused = 0; unused < 8; ++file) {
    sockaddr_in6 own{}, peer{};  // the port lies at the same place in both kinds of address
    tcp_info info{};
    socklen_t ownSize = sizeof own, peerSize = sizeof peer, infoSize = sizeof info;
    const bool isTcp = getsockopt(file, IPPROTO_TCP, TCP_INFO, &info, &infoSize) == 0;
    unused = !isTcp && errno == EBADF ? unused + 1 : 0;
    if (!isTcp || getpeername(file, reinterpret_cast<sockaddr*>(&peer), &peerSize) != 0) continue;
    getsockname(file, reinterpret_cast<sockaddr*>(&own), &ownSize);
    ends.push_back({own.sin6_port, peer.sin6_port,
                    info.tcpi_bytes_sent - info.tcpi_bytes_retrans + info.tcpi_notsent_bytes,
                    info.tcpi_bytes_received});
  }
  return ends;
}

bool BytesAreUnderWay() {
  const std::vector<SocketEnd> ends = SocketEnds();
  for (const SocketEnd& from : ends) {
    for (const SocketEnd& to : ends) {
      if (from.port == to.peerPort && from.peerPort == to.port && to.received < from.written) return true;
    }
  }
  return false;
}

// A busy system may hand them over late. One that takes longer than this waits for the receiver to read.
void AwaitBytes() {
  for (const QDeadlineTimer limit(2000); BytesAreUnderWay() && !limit.hasExpired();) QThread::usleep(100);
}

}  // namespace

Pump::Pump(std::function<void(double)> advance) : advance(std::move(advance)), advancedTo(platform::Now()) {
  turn.callOnTimeout([this] { Step(); });
  turn.start(0);
  painter.start();
  qApp->installEventFilter(this);
}

Pump::~Pump() {
  Paint();
}

void Pump::Step() {
  turn.start(0);  // so that it goes on inside handlers that wait
  // More than a step after a pause of the program, or a test's SkipAhead.
  const double seconds = std::round((platform::Now() + step - advancedTo) * 1000) / 1000;
  advancedTo += seconds;
  advance(seconds);
  AwaitBytes();
  platform::HeldClock::Run(step);
  AwaitBytes();
}

bool Pump::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::UpdateRequest || isPainting || !object->isWidgetType()) return false;
  if (!unpainted.contains(object)) unpainted += object;
  return true;
}

void Pump::Paint() {
  const QScopedValueRollback painting(isPainting, true);
  for (const QPointer<QObject>& window : std::exchange(unpainted, {})) {
    QEvent request(QEvent::UpdateRequest);
    if (window) QCoreApplication::sendEvent(window, &request);
  }
}
