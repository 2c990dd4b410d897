#include "engine/link/unit_transport.h"

#include <QFileInfo>
#include <QNetworkProxy>
#include <QSerialPort>
#include <QTcpSocket>
#include <QTimer>
#include <algorithm>

#include "engine/engine.h"
#include "engine/trace.h"
#include "platform/ports.h"
#include "platform/timer.h"
#include "platform/wait.h"

namespace engine {

namespace {

constexpr int16_t tcpPort = 0;
constexpr char stopCommand = 'S';
constexpr double deliveryTime = 1.2;  // later an order may surprise somebody
constexpr int redialTime = 500;       // ms
const QStringList adapterDescriptions{"MIRELCO USB", "FT232R USB UART", "USB Serial Converter"};

QString ReasonOf(const QString& device, const QSerialPort& port) {
  const QFileInfo file(device);
  if (!file.exists()) return "It is not connected.";
  if (!file.isReadable() || !file.isWritable()) return "This user has no right to use it.";
  return port.error() == QSerialPort::PermissionError ? "Another program uses it." : port.errorString();
}

}  // namespace

UnitTransport::UnitTransport(Engine& engine) : engine(engine) {}

UnitTransport::~UnitTransport() {
  PortClose();
}

int16_t UnitTransport::PortOpen(int16_t port) {
  PortClose();
  if (port == tcpPort) {
    Connect();
    connected = 1;
  } else {
    connected = OpenSerial(port);
  }
  return connected;
}

void UnitTransport::PortClose() {
  connected = 0;
  stopWaits = false;
  if (socket) {
    socket->flush();
    socket->disconnect();
    socket.reset();
  }
  if (serial) {
    if (serial->isOpen()) {
      serial->flush();
      platform::Pause(0.01);  // the last command still leaves the port's own buffer
    }
    serial->disconnect();
    serial.reset();
  }
}

void UnitTransport::Connect() {
  QString& host = engine.options.RemoteHost;
  if (host.isEmpty() || host == "0.0.0.0") host = "localhost";
  socket = std::make_unique<QTcpSocket>();
  socket->setProxy(QNetworkProxy::NoProxy);
  QObject::connect(socket.get(), &QTcpSocket::connected, socket.get(), [this] {
    connected = 1;
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    platform::BreakWhenUndelivered(socket->socketDescriptor(), deliveryTime);
    // A unit that goes on sending from an earlier session has to be stopped before it can be asked anything.
    if (std::exchange(stopWaits, false)) WriteSocket(&stopCommand, 1);
  });
  QObject::connect(socket.get(), &QTcpSocket::disconnected, socket.get(), [this] { connected = 0; });
  // Behind a pulled cable the unit still waits for us, maybe at full throttle. One that has hung up does not.
  QObject::connect(socket.get(), &QTcpSocket::stateChanged, socket.get(), [this](auto state) {
    if (state != QAbstractSocket::UnconnectedState || socket->error() == QAbstractSocket::RemoteHostClosedError) return;
    platform::Timer::singleShot(redialTime, socket.get(), [this] {
      stopWaits = true;
      Dial();
    });
  });
  Dial();
}

void UnitTransport::Dial() {
  socket->connectToHost(engine.options.RemoteHost, static_cast<uint16_t>(engine.options.TCPport));
}

bool UnitTransport::OpenSerial(int port) {
  isAdapter = port >= platform::firstAdapterPort;
  const QString device = platform::PortDevice(port, adapterDescriptions);
  auto opened = std::make_unique<QSerialPort>(device);
  opened->setBaudRate(QSerialPort::Baud115200);
  if (device.isEmpty() || !opened->open(QIODevice::ReadWrite)) {
    whyNotOpen = ReasonOf(device, *opened);
    qCDebug(trace) << device << opened->errorString();
    return false;
  }
  opened->clear();
  platform::PassOnAtOnce(opened->handle());
  // A device that was unplugged is closed, or it would report the error for ever.
  QObject::connect(opened.get(), &QSerialPort::errorOccurred, opened.get(), [port = opened.get()](auto error) {
    const bool isGone = error == QSerialPort::ResourceError || error == QSerialPort::ReadError;
    if (isGone) QTimer::singleShot(0, port, [port] { port->close(); });
  });
  serial = std::move(opened);
  return true;
}

int16_t UnitTransport::Write(const QByteArray& data, int16_t length) {
  if (!connected) return -1;
  const int count = std::min<int>(std::max<int>(length, 1), static_cast<int>(data.size()));
  return socket ? WriteSocket(data.constData(), count) : WriteSerial(data.constData(), count);
}

int16_t UnitTransport::WriteSocket(const char* bytes, int length) {
  if (socket->state() != QAbstractSocket::ConnectedState) {
    const bool connecting = socket->state() != QAbstractSocket::UnconnectedState;
    stopWaits = stopWaits || (connecting && length == 1 && *bytes == stopCommand);
    return connecting && length == 1 && *bytes == stopCommand ? 1 : -1;
  }
  const auto written = static_cast<int16_t>(socket->write(bytes, length));
  socket->flush();
  return written;
}

int16_t UnitTransport::WriteSerial(const char* bytes, int length) {
  const bool written = serial->isOpen() && serial->write(bytes, length) == length;
  if (written) serial->flush();
  if (isAdapter) return written || !serial->isOpen() ? 0 : 1;
  connected = written;
  return written;
}

bool UnitTransport::IsGone() const {
  return !connected || (serial && !serial->isOpen());
}

int UnitTransport::ReadByte() {
  if (!connected) return -1;
  // What came while the program was busy is fetched here: the event loop may not have run since.
  if (socket) {
    if (socket->bytesAvailable() == 0 && socket->state() == QAbstractSocket::ConnectedState)
      socket->waitForReadyRead(0);
  } else if (serial->isOpen() && serial->bytesAvailable() == 0) {
    serial->waitForReadyRead(0);
  }
  QIODevice& device = socket ? static_cast<QIODevice&>(*socket) : *serial;
  char byte;
  return device.isOpen() && device.getChar(&byte) ? static_cast<uint8_t>(byte) : -1;
}

QString UnitTransport::FtdiDevices() {
  QString list;
  for (const platform::UsbAdapter& adapter : platform::UsbAdapters()) {
    list += QString("%1:0x%2:%3|").arg(adapter.description).arg(adapter.location, 0, 16).arg(adapter.serialNumber);
  }
  return list;
}

}  // namespace engine
