#include "devicelib/linkbox40/device_link.h"

#include <QNetworkProxy>
#include <algorithm>

#include "devicelib/linkbox40/trace.h"
#include "platform/ports.h"
#include "platform/wait.h"

namespace devicelib {

Q_LOGGING_CATEGORY(trace, "torvane.devices", QtWarningMsg)

static constexpr int receiveQueue = 50000, sendQueue = 4096, connectLimitMs = 3000;
static constexpr double deliverySeconds = 3;

bool DeviceLink::Open(int port, int baud, QSerialPort::Parity parity, Connecting connecting) {
  if (IsOpen() && !simulated) return false;
  Close();
  if (port == DEV_PORT_SIMULATOR) return simulated = true;
  if (port == DEV_PORT_NETWORK) return Connect(connecting);
  return port > 0 && OpenSerial(platform::PortDevice(port), baud, parity);
}

bool DeviceLink::OpenSerial(const QString& device, int baud, QSerialPort::Parity parity) {
  if (device.isEmpty() || baud <= 0) return false;
  auto port = std::make_unique<QSerialPort>(device);
  port->setBaudRate(baud);
  port->setParity(parity);
  port->setReadBufferSize(receiveQueue);
  if (!port->open(QIODevice::ReadWrite)) {
    qCDebug(trace) << device << port->errorString();
    return false;
  }
  port->clear();
  platform::PassOnAtOnce(port->handle());
  // An unplugged port keeps a core busy until it is closed.
  QObject::connect(port.get(), &QSerialPort::errorOccurred, port.get(), [port = port.get()](auto error) {
    const bool gone = error == QSerialPort::ResourceError || error == QSerialPort::ReadError ||
                      error == QSerialPort::WriteError || error == QSerialPort::PermissionError;
    if (gone && port->isOpen()) port->close();
  });
  serial = std::move(port);
  return true;
}

bool DeviceLink::Connect(Connecting connecting) {
  const QHostAddress host(address);
  if (host.isNull()) return false;
  socket = std::make_unique<QTcpSocket>();
  socket->setProxy(QNetworkProxy::NoProxy);
  socket->setReadBufferSize(receiveQueue);
  QObject::connect(socket.get(), &QTcpSocket::connected, socket.get(), [socket = socket.get()] {
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    // After a cable was out the system would try again ever more seldom.
    platform::BreakWhenUndelivered(socket->socketDescriptor(), deliverySeconds);
  });
  socket->connectToHost(host, tcpPort);
  if (connecting == Connecting::InBackground) return false;
  if (socket->waitForConnected(connectLimitMs)) return true;
  Close();
  return false;
}

void DeviceLink::Close() {
  // Closing gives the port its former speed at once, and the last frame may be the one that stops a motor.
  constexpr double longestDrain = 0.05;
  if (serial && serial->isOpen() && sent.Left() > 0) platform::Pause(std::min(sent.Left(), longestDrain));
  sent.Clear();
  serial.reset();
  socket.reset();
  simulated = false;
}

void DeviceLink::SetAddress(const QString& dotted, uint16_t port) {
  address = dotted;
  tcpPort = port;
}

bool DeviceLink::IsOpen() const {
  return simulated || (serial && serial->isOpen()) || (socket && socket->state() == QAbstractSocket::ConnectedState);
}

int DeviceLink::Write(QByteArrayView bytes) {
  if (!IsOpen() || bytes.isEmpty()) return 0;
  if (simulated) return static_cast<int>(bytes.size());
  QIODevice* device = serial ? static_cast<QIODevice*>(serial.get()) : socket.get();
  if (device->bytesToWrite() > sendQueue || device->write(bytes.data(), bytes.size()) != bytes.size()) return 0;
  if (serial) {
    constexpr double bitsPerByte = 11, adapterDelay = 0.002;
    sent.Set(std::max(sent.Left(), adapterDelay) + bytes.size() * bitsPerByte / serial->baudRate());
    serial->flush();
  } else {
    socket->flush();
  }
  return IsOpen() ? static_cast<int>(bytes.size()) : 0;
}

// Takes over what the system has received since events last ran. Null when there is nothing to read from.
QIODevice* DeviceLink::Fetch() {
  if (simulated) return nullptr;
  QIODevice* device = serial ? static_cast<QIODevice*>(serial.get()) : socket.get();
  for (qint64 before = -1; IsOpen() && device->bytesAvailable() > before;) {
    before = device->bytesAvailable();
    if (before >= receiveQueue || !device->waitForReadyRead(0)) break;
  }
  return IsOpen() ? device : nullptr;
}

QByteArray DeviceLink::Read() {
  QIODevice* device = Fetch();
  return device ? device->readAll() : QByteArray();
}

int DeviceLink::ReadByte() {
  QIODevice* device = Fetch();
  char byte;
  return device && device->getChar(&byte) ? static_cast<uint8_t>(byte) : -1;
}

bool FtdiLink::OpenDescribed(const QStringList& descriptions, int baud) {
  Close();
  qCDebug(trace, "Number of devices is %d", static_cast<int>(platform::UsbAdapters().size()));
  return OpenSerial(platform::PortDevice(DEV_PORT_USB, descriptions), baud, QSerialPort::NoParity);
}

}  // namespace devicelib
