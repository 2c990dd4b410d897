#pragma once

#include <QString>
#include <array>
#include <span>
#include <vector>

#include "devicelib/linkbox40/linkbox40.h"

// What the operator has chosen for the outside sources. Every change is stored at once.
namespace app {

// A decoding rule of the CAN bus or a definition of MODBUS.
struct SourceDefinition {
  QString name, unit;
  std::array<double, devicelib::ATTR_LINK + 1> of{};  // by attribute of the device library
  bool IsUsed() const { return of[devicelib::ATTR_ID] != 0; }
  bool operator==(const SourceDefinition&) const = default;
};

struct DefinitionField {
  const char* heading;
  devicelib::ExtAttribute attribute;
  double least, most, usual;
  enum { Whole, Hex, Real } kind = Whole;
  std::vector<double> only = {};  // when not all between the limits will do

  bool Accepts(double value) const;
};
std::span<const DefinitionField> CanRuleFields();
std::span<const DefinitionField> ModbusFields();

struct ObdiiQuery {
  int pid = 0;
  QString request;  // empty for the PID itself
  bool operator==(const ObdiiQuery&) const = default;
};

struct SourceLink {
  int port = 0;    // 0 none
  int option = 0;  // protocol of the gas analyser, kind of CAN adapter, make of the motorcycle
  QString address;
  int tcpPort = 0, speed = 0, periodMs = 0;
  bool operator==(const SourceLink&) const = default;
};

// Sources are the devices of the device library, and these.
constexpr int obdiiSource = 20, klnSource = 21, sourceCount = 22;
constexpr int analogueKeys = 24;

struct SourceSettings {
  std::array<SourceLink, sourceCount> links;
  std::vector<ObdiiQuery> queries;
  std::array<SourceDefinition, devicelib::ecuChannels> canRules;
  std::array<SourceDefinition, analogueKeys> modbus;
  std::array<int, devicelib::ECU_MULTIPLEXER_BYTE + 1> ecu{};  // by EcuSetting
  int EcuListenerState = 0, rpmRule = 1, lowestId = 0, highestId = 0, analogueModules = 0, canSimulated = 0;
  int fanFullHertz = 0;
  int boxThrottle = 0, boxRpm = 0, boxAir = 0, boxBrake = 0;  // at the end of each lever; of the brake switch
};
extern SourceSettings Sources;

void ReadSourceSettings();

// They write nothing before the first read.
void SaveObdiiSettings();
void SaveExternalDeviceSettings();
void SaveKlnSettings();

}  // namespace app
