#include "engine/link/elm_server.h"

#include <QTcpSocket>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/trace.h"
#include "shared/channel_keys.h"

namespace engine {

constexpr qint64 mostUnread = 64 * 1024;  // bytes

ElmServer::ElmServer(Engine& engine)
    : dialogue([&engine](int key) {
        // Power and torque go out in the unit in which they are shown.
        const bool hasUnit = key == shared::CH_POWER || key == shared::CH_TORQUE;
        const ChannelSeries* channel = hasUnit ? engine.Live().ChannelOf(key) : nullptr;
        return engine.link->LiveValue(key) * (channel ? channel->graphScale : 1);
      }) {
  QObject::connect(&server, &QTcpServer::newConnection, &server, [this] { Accept(); });
}

void ElmServer::Start(int port) {
  if (!server.isListening() && !server.listen(QHostAddress::Any, static_cast<quint16>(port))) {
    qCDebug(trace, "Server: %s", qPrintable(server.errorString()));
  }
}

void ElmServer::Stop() {
  server.close();
  for (QTcpSocket* client : server.findChildren<QTcpSocket*>()) {
    client->disconnect();
    delete client;
  }
  clients = 0;
}

void ElmServer::Accept() {
  while (clients < maximumClients && server.hasPendingConnections()) {
    QTcpSocket* const client = server.nextPendingConnection();
    ++clients;
    qCDebug(trace, "Server Connection Accepted");
    const auto answer = [this, client] {
      // What came at once is one request. Who asks and does not read is dropped, or his answers would pile up.
      while (client->bytesAvailable() > 0 && client->bytesToWrite() <= mostUnread) {
        client->write(dialogue.Reply(client->read(150)));
      }
      if (client->bytesToWrite() > mostUnread) client->abort();
    };
    QObject::connect(client, &QTcpSocket::readyRead, client, answer);
    QObject::connect(client, &QTcpSocket::disconnected, &server, [this, client] {
      qCDebug(trace, "Server Connection Closed");
      client->deleteLater();
      --clients;
      Accept();  // the next one who waits
    });
    answer();  // who waited may have asked already
  }
}

}  // namespace engine
