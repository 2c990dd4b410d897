#include "devicelib/linkbox40/library.h"

#include <QCoreApplication>
#include <cstdlib>

namespace devicelib {

void InterfaceLogFile::Open(const QString& path) {
  file.close();
  file.setFileName(path);
  if (!path.isEmpty()) file.open(QIODevice::WriteOnly);
  start.reset();
}

void InterfaceLogFile::WriteIfDue(EcuChannels& ecu) {
  if (!file.isOpen() || (start && !next.Passed())) return;
  const double now = platform::Now();
  if (!start) start = now;
  next.Set(1);
  QByteArray line = QByteArray::number(now - *start, 'f', 3) + " ;";
  for (int channel = 0; channel < ecuChannels; ++channel) {
    line += QByteArray::number(ecu.Value(channel, nullptr), 'f', 6) + " ; ";
  }
  file.write(line.replace('.', ',') + '\r');
  file.flush();
}

Driver& Library::Device(int32_t type) {
  if (type >= DEV_INFRARED1 && type <= DEV_INFRARED3) return infrared.sensors[type - DEV_INFRARED1];
  if (type >= DEV_MODBUS_TCP1 && type <= DEV_MODBUS_TCP4) return modbus.links[1 + type - DEV_MODBUS_TCP1];
  switch (type) {
    case DEV_GAS_ANALYSER:
      return gas;
    case DEV_POWER_SUPPLY:
      return supply;
    case DEV_WEATHER1:
      return weather.stations[0];
    case DEV_WEATHER2:
      return weather.stations[1];
    case DEV_MODBUS:
      return modbus;
    case DEV_CAN:
      return can;
    case DEV_CAN_ANALOG:
      return can.analog;
    case DEV_CAN_ECU:
      return can.ecu;
    case DEV_PID_UNIT:
      return pid;
    case DEV_FAN_INVERTER:
      return inverter;
    case DEV_MOTOR_CONTROLLER:
      return motor;
    case DEV_THROTTLE_BOX:
      return box;
    default:
      return none;
  }
}

void Library::CloseAll() {
  for (int32_t type = DEV_INFRARED1; type <= DEV_MODBUS_TCP4; ++type) Device(type).Close();
  weather.timer.stop();
  infrared.timer.stop();
  modbus.timer.stop();
}

static void CloseLibrary() {
  TheLibrary().CloseAll();
}

Library& TheLibrary() {
  static Library* const library = [] {
    auto* made = new Library;
    // Ports and timers must go while the application still stands; a host may also exit without ending it.
    qAddPostRoutine(CloseLibrary);
    std::atexit([] {
      qRemovePostRoutine(CloseLibrary);
      if (QCoreApplication::instance()) CloseLibrary();
    });
    return made;
  }();
  return *library;
}

}  // namespace devicelib
