#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <memory>

class QSerialPort;
class QTcpSocket;

namespace engine {

class Engine;

// Moves bytes between the engine and the unit, over TCP, a serial port or a USB serial adapter.
class UnitTransport {
 public:
  explicit UnitTransport(Engine& engine);
  ~UnitTransport();
  UnitTransport(const UnitTransport&) = delete;
  UnitTransport& operator=(const UnitTransport&) = delete;

  // Port 0 is TCP to RemoteHost and TCPport, others are those of platform/ports.h. 1 when it is open; a TCP link counts
  // as open before its connection stands.
  int16_t PortOpen(int16_t port);
  const QString& WhyNotOpen() const { return whyNotOpen; }  // the last port that did not open, in the operator's words
  void PortClose();

  // Writes at least one byte, at once. -1 when the link is closed; else TCP answers the bytes sent or -1, a serial port
  // 1 or 0, a USB adapter 0 for success.
  int16_t Write(const QByteArray& data, int16_t length);
  int ReadByte();  // -1 when nothing waits
  int16_t Connected() const { return connected; }
  bool IsGone() const;  // the device that was open, or its connection

  static QString FtdiDevices();  // description:location:serial number|

 private:
  void Connect();
  void Dial();
  bool OpenSerial(int port);
  int16_t WriteSocket(const char* bytes, int length);
  int16_t WriteSerial(const char* bytes, int length);

  Engine& engine;
  int16_t connected = 0;
  QString whyNotOpen;
  bool isAdapter = false;
  bool stopWaits = false;  // a stop command was given before the connection stood
  std::unique_ptr<QTcpSocket> socket;
  std::unique_ptr<QSerialPort> serial;
};

}  // namespace engine
