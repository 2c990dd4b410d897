#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <memory>

class QIODevice;

namespace engine {

class Engine;

// Moves bytes between the engine and the unit, over TCP, a serial port or a USB serial adapter.
class UnitTransport {
 public:
  explicit UnitTransport(Engine& engine);
  ~UnitTransport();

  int16_t PortOpen(int16_t port);
  void PortClose();
  int16_t Write(const QByteArray& data, int16_t length);  // flushed at once
  int ReadByte();                                        // -1 when nothing waits
  int16_t Connected() const { return connected; }
  QString FtdiDevices() const;  // "|"-separated

 private:
  Engine& engine;
  std::unique_ptr<QIODevice> device;
  int16_t connected = 0;
};

}  // namespace engine
