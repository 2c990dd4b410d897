/*
 * Lists serial ports and USB adapters and finds the device behind a port number. AttachedPorts
 * merges the entries of TORVANE_PORTS with what the system reports, the former taking precedence,
 * and SerialPorts, UsbAdapters and PortDevice pick from its result. KeptNumber supplies the
 * numbers, so they hold while devices come and go. An adapter can answer to two numbers: its
 * serial port number, and adapterPorts plus its location. The last two functions set options on an
 * open port or socket, and do nothing outside Linux.
 */
#include "platform/ports.h"

#include <QDateTime>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSerialPortInfo>
#include <QSet>

#include "platform/port_numbers.h"

#ifdef Q_OS_LINUX
#include <linux/serial.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#endif

namespace platform {

namespace {

constexpr int lastSerialPort = 999;
constexpr int lastLocation = 32767 - adapterPorts;  // port numbers are 16-bit

struct Attached {
  int number = 0;
  int location = 0;  // 0 when it is no USB adapter
  QString name = {}, device = {}, description = {}, serialNumber = {};
};

// Where a serial device sits on the USB, such as "1-4.2"; empty for others.
QString UsbPlace(const QString& name) {
  // The folder wanted is the one right before the interface, whose name has a colon:
  // "/usb1/1-4/1-4.2/1-4.2:1.0/ttyUSB0" gives "1-4.2".
  static const QRegularExpression place(R"(/(\d+-[\d.]+)/[^/]*:[^/]*(/|$))");
  return place.match(QFileInfo("/sys/class/tty/" + name + "/device").canonicalFilePath()).captured(1);
}

std::vector<Attached> GivenPorts() {
  std::vector<Attached> ports;
  // "3=/dev/ttyUSB0 Bench cable" gives number 3, name "VCP ttyUSB0" and description "Bench cable".
  // Entries without a positive number or a device are dropped.
  for (const QString& entry : qEnvironmentVariable("TORVANE_PORTS").split(';', Qt::SkipEmptyParts)) {
    const QString target = entry.section('=', 1).trimmed();
    Attached port{.number = entry.section('=', 0, 0).trimmed().toInt()};
    port.device = target.section(' ', 0, 0);
    port.name = "VCP " + QString(port.device).remove("/dev/");
    port.description = target.section(' ', 1);
    if (port.number > adapterPorts) port.location = port.number - adapterPorts;
    if (port.number > 0 && !port.device.isEmpty()) ports.push_back(port);
  }
  return ports;
}

// By name. Asking the system takes tens of milliseconds, and ticks look for a missing device every second: so it is
// asked only after a device has come or gone, until that device has had time to be described.
const QList<QSerialPortInfo>& SystemPorts() {
  constexpr int settlingSeconds = 2;
  // Never deleted, so the reference stays good until the program ends; a later call may replace
  // the contents, though.
  static auto& found = *new QList<QSerialPortInfo>;
  static qint64 knownSince = -1;
  const QDateTime changed = QFileInfo("/dev").lastModified();
  if (changed.toMSecsSinceEpoch() == knownSince) return found;
  // Half a second after a change the list is read but not taken as known, so the next call reads
  // it again. The absolute value lets a time that lies ahead of the clock settle too.
  const bool settled = changed.isValid() && qAbs(changed.secsTo(QDateTime::currentDateTimeUtc())) >= settlingSeconds;
  knownSince = settled ? changed.toMSecsSinceEpoch() : -1;
  found = QSerialPortInfo::availablePorts();
  // The order matters to AttachedPorts, which numbers devices of equal identity in turn.
  std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.portName() < b.portName(); });
  return found;
}

std::vector<Attached> AttachedPorts() {
  std::vector<Attached> ports = GivenPorts();
  QSet<QString> given;
  QSet<int> givenNumbers;
  for (const Attached& port : ports) {
    given += port.device;
    givenNumbers += port.number;
  }

  QSet<QString> seen;
  for (const QSerialPortInfo& info : SystemPorts()) {
    if (given.contains(info.systemLocation())) continue;
    const QString place = UsbPlace(info.portName());
    Attached port{.name = info.portName(),
                  .device = info.systemLocation(),
                  .description = info.description(),
                  .serialNumber = info.serialNumber()};
    // The key under which the number is kept. A USB device with a serial number keeps its number
    // in any socket; without one, its place stands in, so the number belongs to the socket. Other
    // ports go by name.
    QString identity = info.portName();
    if (!place.isEmpty()) {
      port.name.prepend("VCP ");
      port.location = KeptNumber("usb", place, BusLocation(place), lastLocation);
      identity = QString("%1:%2:%3")
                     .arg(info.vendorIdentifier(), 4, 16, QChar('0'))
                     .arg(info.productIdentifier(), 4, 16, QChar('0'))
                     .arg(port.serialNumber.isEmpty() ? place : port.serialNumber);
    }
    // Adapters with several ports, and cheap ones that all bear the same serial number.
    const QString base = identity;
    // The second device with the same identity gets "#2", the third "#3".
    for (int i = 2; seen.contains(identity); ++i) identity = base + '#' + QString::number(i);
    seen += identity;
    // ttyS0 asks for 1 and ttyS4 for 5; other ports take the first free number.
    const int wanted = info.portName().startsWith("ttyS") ? info.portName().mid(4).toInt() + 1 : 1;
    port.number = KeptNumber("serial", identity, wanted, lastSerialPort);
    // A number from TORVANE_PORTS wins. The port stays in the list, but with 0 here SerialPorts
    // leaves it out, and with location 0 UsbAdapters does.
    if (givenNumbers.contains(port.number)) port.number = 0;
    if (givenNumbers.contains(adapterPorts + port.location)) port.location = 0;
    ports.push_back(port);
  }
  std::sort(ports.begin(), ports.end(), [](const auto& a, const auto& b) { return a.number < b.number; });
  return ports;
}

}  // namespace

std::vector<SerialPort> SerialPorts() {
  std::vector<SerialPort> ports;
  for (const Attached& port : AttachedPorts()) {
    // A given port may have a number above this limit, meant for an adapter; it is not listed as a
    // serial port.
    if (port.number > 0 && port.number <= lastSerialPort) ports.push_back({port.number, port.name, port.device});
  }
  return ports;
}

std::vector<UsbAdapter> UsbAdapters() {
  std::vector<UsbAdapter> adapters;
  for (const Attached& port : AttachedPorts()) {
    if (port.location > 0) adapters.push_back({port.location, port.description, port.serialNumber, port.device});
  }
  std::sort(adapters.begin(), adapters.end(), [](const auto& a, const auto& b) { return a.location < b.location; });
  return adapters;
}

QString PortDevice(int number, const QStringList& descriptions) {
  const std::vector<Attached> ports = AttachedPorts();
  for (const Attached& port : ports) {
    if (port.number == number || (port.location > 0 && adapterPorts + port.location == number)) return port.device;
  }
  // Only the first adapter port has a substitute when nothing bears its number: an adapter with
  // one of the descriptions. Their order decides, before that of the ports.
  if (number != firstAdapterPort) return {};
  for (const QString& description : descriptions) {
    for (const Attached& port : ports) {
      if (port.location > 0 && port.description == description) return port.device;
    }
  }
  return {};
}

void PassOnAtOnce([[maybe_unused]] int handle) {
#ifdef Q_OS_LINUX
  // The settings are read first so that only this one flag changes. A device that does not know
  // the request is left as it is.
  serial_struct settings{};
  if (ioctl(handle, TIOCGSERIAL, &settings) != 0) return;
  settings.flags |= ASYNC_LOW_LATENCY;
  ioctl(handle, TIOCSSERIAL, &settings);
#endif
}

void BreakWhenUndelivered([[maybe_unused]] qintptr socket, [[maybe_unused]] double seconds) {
#ifdef Q_OS_LINUX
  // The limit on how long sent data may stay unacknowledged before the connection is dropped: 2.5
  // seconds become 2500. Less than a millisecond becomes 0, which leaves the system's own limit in
  // force.
  const auto milliseconds = static_cast<unsigned>(seconds * 1000);
  setsockopt(static_cast<int>(socket), IPPROTO_TCP, TCP_USER_TIMEOUT, &milliseconds, sizeof milliseconds);
#endif
}

}  // namespace platform
