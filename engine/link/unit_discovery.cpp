#include "engine/link/unit_discovery.h"

#include <QNetworkInterface>
#include <QNetworkProxy>
#include <QThread>
#include <QUdpSocket>

#include "engine/engine.h"
#include "engine/link/unit_transport.h"
#include "shared/config_exchange.h"

using namespace shared;

namespace engine {

namespace {

constexpr uint16_t discoveryPort = 18180;
constexpr double answerTime = 0.5;
const QByteArray question("D4VQ\0\0\0\0", 8);

// The first address of an adapter, invalid when it has none.
QNetworkAddressEntry FirstAddress(const QNetworkInterface& adapter) {
  for (const QNetworkAddressEntry& entry : adapter.addressEntries()) {
    if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol) return entry;
  }
  return {};
}

}  // namespace

QString EnumIPs(int type) {
  if (type == IP_INF_FTDI) return UnitTransport::FtdiDevices();
  QString addresses;
  QStringList cards;
  for (const QNetworkInterface& adapter : QNetworkInterface::allInterfaces()) {
    if (adapter.flags() & QNetworkInterface::IsLoopBack) continue;
    const QNetworkAddressEntry entry = FirstAddress(adapter);
    if (!entry.ip().isNull()) {
      const quint32 ip = entry.ip().toIPv4Address(), mask = entry.netmask().toIPv4Address();
      addresses += QHostAddress(type == IP_INF_BROADCAST ? ip | ~mask : ip).toString() + '|';
    }
    QString card = adapter.hardwareAddress().replace(':', '-');
    if (card.isEmpty()) continue;
    if (type == IP_INF_MAC_DESC) card += " \"" + adapter.humanReadableName() + '"';
    cards += card;
  }
  return type == IP_INF_BROADCAST || type == IP_INF_IP_ACTUAL ? addresses : cards.join('|');
}

QString Broadcast(Engine& engine, const QString& address) {
  engine.transport->PortClose();
  QUdpSocket socket;
  socket.setProxy(QNetworkProxy::NoProxy);
  socket.bind(QHostAddress::AnyIPv4, 0);
  socket.writeDatagram(question, QHostAddress(address), discoveryPort);
  QThread::usleep(static_cast<unsigned long>(answerTime * 1e6));  // tests hold the clock, but not the network
  QHostAddress sender;
  char answer[50];
  const qint64 size = socket.readDatagram(answer, sizeof answer, &sender);
  const QByteArrayView start(answer, size >= 4 ? 4 : 0);
  return start == "R4VQ" || start == "QV4R" ? sender.toString() : QString();
}

}  // namespace engine
