#pragma once

#include <QSerialPort>
#include <QTcpSocket>
#include <memory>

#include "devicelib/linkbox40/linkbox40.h"
#include "platform/clock.h"

namespace devicelib {

// The bytes to and from one device: a serial port, a TCP connection, or nothing at all for a simulator. Reads and
// writes never wait. A link whose device goes away closes itself.
class DeviceLink {
 public:
  enum class Connecting { Wait, InBackground };

  ~DeviceLink() { Close(); }

  // Refused while it holds a device, which it keeps.
  bool Open(int port, int baud, QSerialPort::Parity parity = QSerialPort::NoParity,
            Connecting connecting = Connecting::Wait);
  void Close();
  void SetAddress(const QString& dotted, uint16_t port);

  bool IsOpen() const;
  bool Simulated() const { return simulated; }
  bool OnNetwork() const { return socket != nullptr; }
  bool Lost() const { return (serial || socket) && !IsOpen(); }  // closed, but not by us
  ExtStatus Status(bool silent = false) const { return !IsOpen() ? DEV_CLOSED : silent ? DEV_NO_DATA : DEV_DATA; }

  int Write(QByteArrayView bytes);  // how many were handed over
  QByteArray Read();                // all that has arrived
  int ReadByte();                   // -1 when there is none
  void Discard() { Read(); }

 protected:
  bool OpenSerial(const QString& device, int baud, QSerialPort::Parity parity);

 private:
  bool Connect(Connecting connecting);
  QIODevice* Fetch();

  std::unique_ptr<QSerialPort> serial;
  std::unique_ptr<QTcpSocket> socket;
  bool simulated = false;
  QString address = "192.168.1.200";
  uint16_t tcpPort = 502;
  platform::Deadline sent;  // until then the last bytes are still on the wire
};

// A link that also finds a USB cable by the description that it bears.
class FtdiLink : public DeviceLink {
 public:
  // An open link is closed first; the descriptions are tried in order.
  bool OpenDescribed(const QStringList& descriptions, int baud);
};

}  // namespace devicelib
