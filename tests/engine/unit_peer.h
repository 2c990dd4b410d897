#pragma once

#include <QTcpServer>
#include <QTcpSocket>
#include <memory>

#include "engine/engine.h"
#include "engine/link/unit_transport.h"
#include "platform/wait.h"

// The other end of an engine's TCP link: takes bytes and sends what it is told to.
class UnitPeer {
 public:
  UnitPeer() { server.listen(QHostAddress::LocalHost); }

  void Point(engine::Engine& engine) {
    engine.options.RemoteHost = "127.0.0.1";
    engine.options.TCPport = static_cast<int16_t>(server.serverPort());
  }

  bool Connect(engine::Engine& engine) {
    Point(engine);
    return engine.transport->PortOpen(0) == 1 && Accept();
  }

  bool Accept() {
    platform::WaitUntil([&] { return server.hasPendingConnections(); }, 5);
    socket.reset(server.nextPendingConnection());
    platform::RunEvents();
    return socket != nullptr;
  }

  // The next bytes that have arrived, fewer when no more come.
  QByteArray Received(int count = 1) {
    platform::WaitUntil([&] { return (waiting += socket->readAll()).size() >= count; }, 0.5);
    const QByteArray bytes = waiting.left(count);
    waiting.remove(0, count);
    return bytes;
  }

  QTcpServer server;
  std::unique_ptr<QTcpSocket> socket;

 private:
  QByteArray waiting;
};
