#include "virtualbench/bench/links.h"

#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <termios.h>
#include <unistd.h>

#include <QFile>
#include <QNetworkDatagram>
#include <QUdpSocket>
#include <future>

namespace virtualbench {

// TCP.

bool TcpLink::Plug() {
  if (server) return true;
  server = std::make_unique<QTcpServer>();
  QObject::connect(server.get(), &QTcpServer::newConnection, server.get(), [this] { Accept(); });
  if (!server->listen(QHostAddress::Any, port)) {
    server.reset();
    return false;
  }
  port = server->serverPort();
  return true;
}

void TcpLink::Accept() {
  while (QTcpSocket* next = server->nextPendingConnection()) {
    Break();
    socket = next;
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(next, &QTcpSocket::disconnected, next, [this, next] {
      if (socket == next) socket = nullptr;
      next->deleteLater();
    });
    QObject::connect(next, &QTcpSocket::readyRead, next, [this, next] { received(next->readAll()); });
    connected();
  }
}

void TcpLink::Write(const QByteArray& bytes) {
  if (!socket) return;
  // Writing to a PC that has hung up fails, and would throw its last commands away unread.
  pollfd peer = {int(socket->socketDescriptor()), POLLRDHUP, 0};
  if (poll(&peer, 1, 0) > 0) return;
  socket->write(bytes);
  socket->flush();
}

void TcpLink::Break() {
  if (socket) socket->disconnectFromHost();
}

void TcpLink::Unplug() {
  if (socket) socket->abort();
  socket = nullptr;
  server.reset();
}

// Serial.

bool SerialLink::Plug() {
  if (master >= 0) return true;
  master = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  if (master < 0) return false;
  if (grantpt(master) == 0 && unlockpt(master) == 0) device = QString::fromLocal8Bit(ptsname(master));
  // An end of our own keeps the line open while no PC is there.
  slave = device.isEmpty() ? -1 : open(qPrintable(device), O_RDWR | O_NOCTTY);
  if (slave < 0) {
    Unplug();
    return false;
  }
  termios settings;
  tcgetattr(slave, &settings);
  cfmakeraw(&settings);
  tcsetattr(slave, TCSANOW, &settings);
  if (!name.isEmpty()) {
    if (QFile::symLinkTarget(name).startsWith("/dev/pts/")) QFile::remove(name);
    if (!QFile::link(device, name)) {
      Unplug();
      return false;
    }
  }
  notifier = std::make_unique<QSocketNotifier>(master, QSocketNotifier::Read);
  QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(), [this] {
    char buffer[1024];
    const ssize_t size = read(master, buffer, sizeof buffer);
    if (size > 0) received(QByteArrayView(buffer, size));
  });
  return true;
}

void SerialLink::Write(const QByteArray& bytes) {
  // What nobody reads is lost, as on a wire.
  if (master >= 0 && write(master, bytes.data(), bytes.size()) < 0) return;
}

void SerialLink::Unplug() {
  notifier.reset();
  if (slave >= 0) close(slave);
  if (master >= 0) close(master);
  if (master >= 0 && !name.isEmpty() && QFile::symLinkTarget(name) == device) QFile::remove(name);
  master = slave = -1;
  device.clear();
}

// Discovery.

bool Discovery::Start() {
  std::promise<bool> ready;
  bound = [&ready](bool good) { ready.set_value(good); };
  start();
  return ready.get_future().get();
}

Discovery::~Discovery() {
  requestInterruption();
  wait();
}

void Discovery::run() {
  QUdpSocket socket;
  const bool good = socket.bind(QHostAddress::AnyIPv4, port, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint);
  bound(good);
  while (good && !isInterruptionRequested()) {
    if (!socket.waitForReadyRead(50)) continue;
    while (socket.hasPendingDatagrams()) {
      const QNetworkDatagram question = socket.receiveDatagram();
      if (question.data().startsWith("D4VQ")) socket.writeDatagram(question.makeReply("R4VQ"));
    }
  }
}

}  // namespace virtualbench
