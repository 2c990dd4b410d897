#pragma once

#include <QStringList>
#include <vector>

namespace platform {

// One number selects a link: 1 to 999 a serial port, 1002 the first USB adapter of a given description, from 4096 on
// the USB adapter at a place on the bus. A device keeps its number once it was seen.
// TORVANE_PORTS gives devices numbers of its own choice, USB adapters with a description if need be:
// "3=/dev/pts/4;4097=/dev/pts/5 FT232R USB UART;1002=/dev/ttyS0".
constexpr int firstAdapterPort = 1002;
constexpr int adapterPorts = 4096;

struct SerialPort {
  int number;
  QString name;    // of its device; that of a USB adapter starts with "VCP"
  QString device;  // what to open
};

struct UsbAdapter {
  int location;  // its port number is adapterPorts + location
  QString description, serialNumber, device;
};

// What is attached now, by number. A USB adapter is in both lists.
std::vector<SerialPort> SerialPorts();
std::vector<UsbAdapter> UsbAdapters();

// The device to open for a port number, empty when there is none. For firstAdapterPort the descriptions are tried in
// order.
QString PortDevice(int number, const QStringList& descriptions = {});

// Lets a USB adapter pass on at once what it has, where it would gather bytes for 16 ms. The handle is that of an open
// port; nothing happens on others.
void PassOnAtOnce(int handle);

// Breaks a TCP connection, closed or not, whose peer has taken nothing for so long. The system would go on for minutes,
// and deliver at last what nobody wants any more.
void BreakWhenUndelivered(qintptr socket, double seconds);

}  // namespace platform
