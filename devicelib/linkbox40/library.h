#pragma once

#include <QFile>

#include "devicelib/linkbox40/can/can_gateway.h"
#include "devicelib/linkbox40/drivers/fan_inverter.h"
#include "devicelib/linkbox40/drivers/gas_analyser.h"
#include "devicelib/linkbox40/drivers/infrared_sensors.h"
#include "devicelib/linkbox40/drivers/modbus.h"
#include "devicelib/linkbox40/drivers/motor_controller.h"
#include "devicelib/linkbox40/drivers/pid_unit.h"
#include "devicelib/linkbox40/drivers/power_supply.h"
#include "devicelib/linkbox40/drivers/throttle_box.h"
#include "devicelib/linkbox40/drivers/weather_stations.h"

namespace devicelib {

// The ECU channels, a line a second, for a spreadsheet with decimal commas.
class InterfaceLogFile {
 public:
  void Open(const QString& path);
  void WriteIfDue(EcuChannels& ecu);

 private:
  QFile file;
  std::optional<double> start;
  platform::Deadline next;
};

// All that the library holds.
struct Library {
  Driver& Device(int32_t type);
  void CloseAll();

  WeatherStations weather;
  InfraredSensors infrared;
  GasAnalyser gas;
  PowerSupply supply;
  Modbus modbus;
  CanGateway can;
  PidUnit pid;
  FanInverter inverter;
  MotorController motor;
  ThrottleBox box;
  Driver none;
  InterfaceLogFile log;
};

// Made at its first use, closed when the application or the process ends, and never destroyed: others hold its slots.
Library& TheLibrary();

}  // namespace devicelib
