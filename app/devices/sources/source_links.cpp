#include "app/devices/sources/source_links.h"

#include "app/config/config.h"
#include "app/devices/sources/actuators.h"
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_settings.h"
#include "app/services/services.h"
#include "diaglib/diagport38/diagport38.h"
#include "diaglib/kln_dll/kln_dll.h"
#include "platform/clock.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace devicelib;

namespace {

constexpr double reopenSeconds = 3;

struct KeptLink {
  bool isStarted = false;
  SourceLink applied;  // what it was last opened with
  bool wasOpen = false;
  int tries = 0;
  platform::Deadline nextTry;
};
std::array<KeptLink, sourceCount> keptLinks;
std::vector<int> obdiiSlots;

bool IsTcpModule(int source) {
  return source >= DEV_MODBUS_TCP1 && source <= DEV_MODBUS_TCP4;
}

// Empty when the source shall be closed.
SourceLink WantedLink(int source) {
  SourceLink link = Sources.links.at(size_t(source));
  if (IsTcpModule(source)) {
    link.port = link.address.isEmpty() ? DEV_PORT_NONE : DEV_PORT_NETWORK;
    link.periodMs = Sources.links[DEV_MODBUS].periodMs;
    link.speed = Sources.links[DEV_MODBUS].speed;
  } else if (source == DEV_CAN && Sources.canSimulated) {
    link.port = DEV_PORT_SIMULATOR;
    link.option = CAN_CANVIA;
  } else if (source == DEV_CAN && link.option != CAN_SERIAL) {
    link.port = link.option != CAN_NO_ADAPTER;
  }
  const bool isDisabled =
      (source == DEV_FAN_INVERTER && !Config.enableVFD) || (source == DEV_MOTOR_CONTROLLER && !Config.enableVESC);
  return link.port > 0 && !isDisabled ? link : SourceLink{};
}

void CloseLink(int source) {
  KeptLink& kept = keptLinks.at(size_t(source));
  ActuatorCloses(source);
  if (source == obdiiSource) {
    OBDII_Close();
    if (kept.applied.port == diaglib::OBD_PORT_SIMULATOR) RecCtrl(shared::CTRL_StartELMserver, 0);
  } else if (source == klnSource) {
    KLN_Close();
  } else if (source == DEV_PID_UNIT) {
    COMM_Open_Connection(source, DEV_PORT_NONE, 0);  // it knows no other way to close
  } else {
    COMM_Close_Connection(source);
  }
  kept = {};
}

// A module on the network is open some time later.
void OpenLink(int source, const SourceLink& link) {
  const auto port = int16_t(link.port);
  const auto option = IsTcpModule(source) ? DEV_CONNECT_IN_BACKGROUND : int16_t(link.option);
  const QByteArray address = link.address.toLatin1();
  if (source == obdiiSource) {
    if (port == diaglib::OBD_PORT_SIMULATOR) RecCtrl(shared::CTRL_StartELMserver, 1);
    OBDII_Set_IP(address, uint16_t(link.tcpPort));
    OBDII_Open(port);
  } else if (source == klnSource) {
    KLN_Set_Make(option);
    KLN_Open(port);
  } else {
    COMM_Close_Connection(source);
    COMM_Set_IP(source, address, uint16_t(link.tcpPort));
    COMM_Set_Baud_n_Refresh(IsTcpModule(source) ? DEV_MODBUS : source, link.speed, int16_t(link.periodMs));
    COMM_Open_Connection(source, port, option);
  }
}

// A throttle or a brake must not come back in the middle of a run.
bool DrivesVehicle(int source) {
  return source == DEV_PID_UNIT || source == DEV_MOTOR_CONTROLLER || source == DEV_THROTTLE_BOX ||
         (source == DEV_CAN && Sources.ecu[ECU_SEND_THROTTLE] != 0);
}

// The status of a MODBUS TCP module tells only that it is connected.
bool DeliversAValue(int source) {
  return std::ranges::any_of(SourceChannels(), [source](const auto& entry) {
    return entry.second.source == source && entry.second.slot && entry.second.slot->Load() != 0;
  });
}

void SetAttribute(int device, int channel, int attribute, double value) {
  COMM_Set_CH_Attr(device, int16_t(channel), int16_t(attribute), float(value), nullptr);
}

}  // namespace

bool RunIsOn() {
  return RunState() >= shared::WM_RATIO;
}

void StartSource(int source) {
  CloseLink(source);
  keptLinks.at(size_t(source)).isStarted = true;
  TendSource(source);
}

void StopSource(int source) {
  CloseLink(source);
}

bool IsSourceStarted(int source) {
  return keptLinks.at(size_t(source)).isStarted;
}

bool TendSource(int source) {
  KeptLink& kept = keptLinks.at(size_t(source));
  if (!kept.isStarted) return false;
  const SourceLink wanted = WantedLink(source);
  const bool isChanged = wanted != kept.applied && !RunIsOn();
  if (isChanged) {
    CloseLink(source);
    kept.isStarted = true;
    kept.applied = wanted;
    kept.nextTry.Set(0);
  }
  // Its going is told before it is opened again: a device that fails to open reads -1.
  if (kept.wasOpen && !IsSourceOpen(source)) {
    kept.wasOpen = false;
    return true;
  }
  if (kept.applied.port == 0 || kept.wasOpen || (RunIsOn() && DrivesVehicle(source))) return isChanged;
  if (!IsSourceOpen(source) && kept.nextTry.Passed()) {
    OpenLink(source, kept.applied);
    kept.nextTry.Set(reopenSeconds);
    ++kept.tries;
  }
  if (!IsSourceOpen(source)) return isChanged;
  kept.wasOpen = true;
  if (source == DEV_CAN || source == DEV_MODBUS || IsTcpModule(source)) SendDefinitions();
  ActuatorOpened(source);
  return true;
}

int OpenedPort(int source) {
  return keptLinks.at(size_t(source)).applied.port;
}

bool IsSourceChosen(int source) {
  return OpenedPort(source) > 0;
}

bool IsSourceOpen(int source) {
  return (source == obdiiSource ? OBDII_Get_Status()
          : source == klnSource ? KLN_Get_Status()
                                : COMM_Get_Status(source)) > 0;
}

SourceStatus StatusOfSource(int source) {
  using enum SourceStatus::Level;
  const KeptLink& kept = keptLinks.at(size_t(source));
  if (kept.isStarted && WantedLink(source) != kept.applied && RunIsOn()) return {Waiting, "Changes after the run"};
  if (!IsSourceChosen(source)) return {Off, "Off"};

  char text[100] = "";
  if (source == obdiiSource || source == klnSource) {
    const bool isObdii = source == obdiiSource;
    (isObdii ? OBDII_Get_Status_txt : KLN_Get_Status_txt)(text, sizeof text);
    const bool hasData = !isObdii || OBDII_Get_Status() == diaglib::OBD_DATA;
    return {!IsSourceOpen(source) ? Failed : hasData ? Ready : Waiting, QString::fromLatin1(text)};
  }
  if (!IsSourceOpen(source)) {
    const bool isFirstTry = kept.tries <= (IsTcpModule(source) ? 1 : 0);
    return isFirstTry ? SourceStatus{Waiting, "Connecting..."} : SourceStatus{Failed, "Not connected"};
  }
  if (source == DEV_THROTTLE_BOX && !IsThrottleBoxInCharge()) return {Waiting, "Pull the levers back"};
  const bool hasData = IsTcpModule(source) ? DeliversAValue(source) : COMM_Get_Status(source) == DEV_DATA;
  const bool isOutdated = source == DEV_GAS_ANALYSER && !hasData;  // its text is the last thing that it said
  if (IsTcpModule(source) || isOutdated || COMM_Get_Status_txt(source, text) == 0) {
    return {hasData ? Ready : Waiting, hasData ? "Connected" : "No data"};
  }
  return {hasData ? Ready : Waiting, QString::fromLatin1(text).trimmed()};
}

QString SourceName(int source) {
  if (source <= DEV_INFRARED3) return QString("Infrared sensor %1").arg(source + 1);
  if (IsTcpModule(source)) return QString("MODBUS TCP %1").arg(source - DEV_MODBUS_TCP1 + 1);
  static const QHash<int, QString> names = {{DEV_GAS_ANALYSER, "Gas analyser"},
                                            {DEV_POWER_SUPPLY, "Power supply"},
                                            {DEV_MODBUS, "MODBUS RTU"},
                                            {DEV_CAN, "CAN"},
                                            {DEV_PID_UNIT, "PID unit"},
                                            {DEV_FAN_INVERTER, "Fan inverter"},
                                            {DEV_THROTTLE_BOX, "Throttle box"},
                                            {DEV_MOTOR_CONTROLLER, "Motor controller"},
                                            {obdiiSource, "OBDII"},
                                            {klnSource, "KLN"}};
  return names.value(source);
}

void SendObdiiQueries() {
  OBDII_Clear_Queries();
  obdiiSlots.clear();
  for (const auto& [pid, request] : Sources.queries)
    obdiiSlots.push_back(OBDII_Add_Query(int16_t(pid), request.toLatin1()));
}

int ObdiiSlot(size_t query) {
  return query < obdiiSlots.size() ? obdiiSlots[query] : -1;
}

void SendDefinitions() {
  for (int channel = 0; channel < ecuChannels; ++channel) {
    const SourceDefinition& rule = Sources.canRules[size_t(channel)];
    for (const DefinitionField& field : CanRuleFields()) {
      SetAttribute(DEV_CAN_ECU, channel, field.attribute, rule.of[field.attribute]);
    }
    const bool isHeard = Sources.EcuListenerState > 0 || channel == ECU_THROTTLE;
    const int id = isHeard ? int(rule.of[ATTR_ID]) : 0;
    SetAttribute(DEV_CAN_ECU, channel, ATTR_ID_HIGH, id >> 16);
    SetAttribute(DEV_CAN_ECU, channel, ATTR_ID_LOW, id & 0xFFFF);
  }
  // A float rounds 29 bits: the window is widened by as much, or it would lose the identifiers at its ends.
  constexpr int exactInFloat = 1 << 24, rounding = 32;
  SetAttribute(DEV_CAN_ECU, ECU_LOWEST_ID, ATTR_ID,
               Sources.lowestId - (Sources.lowestId > exactInFloat ? rounding : 0));
  SetAttribute(DEV_CAN_ECU, ECU_HIGHEST_ID, ATTR_ID,
               Sources.highestId + (Sources.highestId > exactInFloat ? rounding : 0));
  for (int setting = ECU_BYTE_ORDER; setting <= ECU_MULTIPLEXER_BYTE; ++setting) {
    COMM_Send_Command(DEV_CAN_ECU, int16_t(setting), int16_t(Sources.ecu[size_t(setting)]));
  }

  for (int channel = 0; channel < analogueKeys; ++channel) {
    for (const DefinitionField& field : ModbusFields()) {
      SetAttribute(DEV_MODBUS, channel, field.attribute, Sources.modbus[size_t(channel)].of[field.attribute]);
    }
  }
  COMM_Send_Command(DEV_MODBUS, MODBUS_POLL, 1);
}

}  // namespace app
