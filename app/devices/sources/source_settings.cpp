/*
 * Moves the choices for the outside sources between the one `Sources` object and the stored
 * settings. An Exchange function names its keys, usual values and limits once and passes them to a
 * SourceStore, whose `writes` flag decides the direction, so loading and saving cannot drift
 * apart. ReadSourceSettings fills `Sources` and then raises a flag; until then the save functions
 * do nothing, so the bare initial values cannot replace what is stored. The field tables fix the
 * cell order of stored definitions and the limits by which loaded ones are accepted.
 */
#include "app/devices/sources/source_settings.h"

#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"
#include "diaglib/diagport38/diagport38.h"
#include "diaglib/kln_dll/kln_dll.h"

namespace app {

using namespace devicelib;

// Window controls hold references to members of this object, so it has to stay in place while they
// exist.
SourceSettings Sources;

static bool sourceSettingsRead = false;
// A highest port of 32767 still fits the signed 16-bit number in which a port is handed to the
// device library.
static constexpr int highestCanId = 0x1FFFFFFF, highestPortNumber = 32767;

// Both limits are included, and anything but a Real must be whole. For Size, 2.5 fails as a
// fraction and 3 fails because it is missing from `only`, though it lies between 0 and 4.
bool DefinitionField::Accepts(double value) const {
  return value >= least && value <= most && (kind == Real || value == std::floor(value)) &&
         (only.empty() || std::ranges::count(only, value) > 0);
}

// The row order is the cell order of a stored rule, after name and unit. Moving or inserting a row
// would make rules saved earlier load wrongly or be dropped. The identifier boxes take the first
// row as their limits, so the ID has to stay there.
std::span<const DefinitionField> CanRuleFields() {
  static const DefinitionField fields[] = {
      {"ID (hex)", ATTR_ID, 0, highestCanId, 0, DefinitionField::Hex},
      {"Byte", ATTR_START_BYTE, 0, 255, 0},
      {"Size", ATTR_SIZE, 0, 4, 2, DefinitionField::Whole, {0, 1, 2, 4}},
      {"Bit", ATTR_START_BIT, 0, 63, 0},
      {"Bits", ATTR_BIT_LENGTH, 0, 32, 0},
      {"Order", ATTR_BYTE_ORDER, 0, 2, 0},
      {"Signed", ATTR_SIGNED, 0, 1, 0},
      {"Mux", ATTR_MULTIPLEXER, 0, 255, 0},
      {"Scale", ATTR_SCALE, -1e9, 1e9, 1, DefinitionField::Real},
      {"Offset", ATTR_OFFSET, -1e9, 1e9, 0, DefinitionField::Real},
  };
  return fields;
}

// The row order is part of the stored format here too. Count goes up to 2 * 24 = 48, since a value
// of 4 bytes takes two registers of 16 bits.
std::span<const DefinitionField> ModbusFields() {
  static const DefinitionField fields[] = {
      {"Slave", ATTR_SLAVE, 0, 255, 0},
      {"Link", ATTR_LINK, 0, modbusLinks - 1, 0},
      {"Function", ATTR_FUNCTION, 3, 4, 3},  // others would write to the slave
      {"Register", ATTR_REGISTER, 0, 65535, 0},
      {"Count", ATTR_REGISTER_COUNT, 1, 2 * analogueKeys, 1},
      {"Bytes", ATTR_SIZE, 2, 4, 2, DefinitionField::Whole, {2, 4}},
      {"Scale", ATTR_SCALE, -1e9, 1e9, 1, DefinitionField::Real},
      {"Offset", ATTR_OFFSET, -1e9, 1e9, 0, DefinitionField::Real},
  };
  return fields;
}

namespace {

// One list of the settings serves both ways.
struct SourceStore {
  // True copies `Sources` to the settings, false copies the settings to `Sources`.
  bool writes;
  QString section = {};

  // Number, Port and Definitions all pass through here, so the direction and the fallback are
  // settled in one place.
  void Text(const QString& key, QString& text, const QString& usual) const {
    if (writes) {
      SaveSettingValue(settingsOwner, section, key, text);
    } else {
      text =
          GetSettingValue(settingsOwner, section, key, SettingsRedirected ? text : usual);  // what a file lacks stays
    }
  }

  // On loading, a value outside the limits becomes the usual one and not the nearest limit: a baud
  // rate of 200, below the least of 300, gives 9600. Saving does not check the limits.
  void Number(const QString& key, int& number, int usual, int least, int most) const {
    QString text = QString::number(number);
    Text(key, text, QString::number(usual));
    const double value = TextValue(text);
    if (!writes) number = value >= least && value <= most ? int(value) : usual;
  }

  // `none` is the usual value and the lowest one accepted: 0 for most sources, but -1 for KLN,
  // where 0 can then be stored as a value of its own. The link is returned so that a caller can go
  // on with its other members.
  SourceLink& Port(const QString& key, int source, int none = 0) const {
    SourceLink& link = Sources.links.at(size_t(source));
    Number(key, link.port, none, none, highestPortNumber);
    return link;
  }

  // "name|unit|field|field|...". One that is damaged is not in use.
  void Definitions(const char* key, std::span<SourceDefinition> all, std::span<const DefinitionField> fields) const {
    // The pattern of a free entry: no name, no unit, listed fields at their usual values and the
    // other attributes 0. A loaded entry also starts from zeros, so the two can be compared whole.
    SourceDefinition unused;
    for (const DefinitionField& field : fields) unused.of[field.attribute] = field.usual;
    for (size_t index = 0; index < all.size(); ++index) {
      SourceDefinition& definition = all[index];
      QStringList cells{definition.name, definition.unit};
      // Ten significant digits keep the highest identifier, 536870911, exact; the six that Qt uses
      // by default would round it.
      for (const DefinitionField& field : fields) cells += QString::number(definition.of[field.attribute], 'g', 10);
      // A free entry is written as an empty text, which also wipes a definition stored there
      // before.
      QString text = definition == unused ? QString("") : cells.join('|');
      Text(key + QString::number(index), text, {});
      if (writes) continue;

      cells = text.split('|');
      // Name and unit come before the fields, so a CAN rule has 12 cells and a MODBUS definition
      // 10. An empty text splits into a single cell, fails here and ends as unused.
      bool isWhole = cells.size() == std::ssize(fields) + 2;
      definition = {cells.value(0), cells.value(1)};
      for (size_t i = 0; isWhole && i < fields.size(); ++i) {
        const double value = definition.of[fields[i].attribute] = cells[qsizetype(i) + 2].toDouble(&isWhole);
        isWhole = isWhole && fields[i].Accepts(value);
      }
      if (!isWhole) definition = unused;
    }
  }
};

void ExchangeObdii(bool writes) {
  const SourceStore store{writes, "OBDII"};
  SourceLink& link = store.Port("COM", obdiiSource);
  store.Text("IP", link.address, "192.168.0.10");
  store.Number("TCP_port", link.tcpPort, diaglib::obdTcpPort, 1, 65535);

  // The queries share one text, with the PID in hexadecimal, a colon and the request. PID 12
  // without a request is saved as "c:", and a plain "c", as in the usual list, reads back the
  // same.
  QStringList entries;
  for (const auto& [pid, request] : Sources.queries) entries += QString::number(pid, 16) + ':' + request;
  QString list = entries.join('|');
  store.Text("queries", list, "c|5|11|b|f|42|d|4|e");
  if (writes) return;
  Sources.queries.clear();
  // Entries beyond the number of slots are dropped here.
  for (const QString& entry : list.split('|', Qt::SkipEmptyParts).mid(0, diaglib::obdSlots)) {
    Sources.queries.push_back({entry.section(':', 0, 0).toInt(nullptr, 16), entry.section(':', 1)});
  }
}

void ExchangeKln(bool writes) {
  const SourceStore store{writes, "KLN"};
  store.Number("make", store.Port("COM", klnSource, -1).option, 0, diaglib::KLN_SUZUKI, diaglib::KLN_BMW);
}

void ExchangeModbus(bool writes) {
  const SourceStore store{writes, "MODBUS"};
  SourceLink& bus = store.Port("COM", DEV_MODBUS);
  store.Number("baud", bus.speed, 9600, 300, 1000000);
  store.Number("period", bus.periodMs, 100, 20, 1000);
  // Module 1 is DEV_MODBUS_TCP1, and the others must follow it without a gap in the library's
  // numbering.
  for (int module = 1; module < modbusLinks; ++module) {
    SourceLink& link = Sources.links.at(size_t(DEV_MODBUS_TCP1 + module - 1));
    store.Text(QString("IP%1").arg(module), link.address, {});
    store.Number(QString("TCP_port%1").arg(module), link.tcpPort, 502, 1, 65535);
  }
  store.Definitions("channel", Sources.modbus, ModbusFields());
}

void ExchangeCan(bool writes) {
  const SourceStore store{writes, "CAN"};
  SourceLink& can = store.Port("COM", DEV_CAN);
  store.Number("adapter", can.option, CAN_NO_ADAPTER, CAN_NO_ADAPTER, CAN_CANVIA);
  store.Number("simulation", Sources.canSimulated, 0, 0, 1);
  store.Number("bit_rate", can.speed, 250, 10, 1000);
  store.Number("period", can.periodMs, 20, 20, 500);
  // The limit is the number of modules whose channels fit into the 24 analogue keys.
  store.Number("analog_modules", Sources.analogueModules, 0, 0, analogueKeys / channelsPerModule);
  store.Number("ECU_Listener", Sources.EcuListenerState, 0, 0, 32767);
  store.Number("rpm_rule", Sources.rpmRule, 1, 0, ECU_THROTTLE - 1);
  store.Number("lowest_id", Sources.lowestId, 0, 0, highestCanId);
  store.Number("highest_id", Sources.highestId, 0, 0, highestCanId);
  store.Number("byte_order", Sources.ecu[ECU_BYTE_ORDER], ECU_HIGH_FIRST, ECU_LOW_FIRST, ECU_HIGH_FIRST);
  store.Number("multiplexed", Sources.ecu[ECU_MULTIPLEXED], 0, 0, 1);
  store.Number("multiplexer_byte", Sources.ecu[ECU_MULTIPLEXER_BYTE], 1, 0, 7);
  store.Number("CANopen", Sources.ecu[ECU_CANOPEN], 0, 0, 1);
  store.Number("CANopen_node", Sources.ecu[ECU_CANOPEN_NODE], 1, 1, 255);
  store.Number("CANopen_asking", Sources.ecu[ECU_CANOPEN_ASKING], 1, 0, 1);
  store.Number("send_throttle", Sources.ecu[ECU_SEND_THROTTLE], 0, 0, 1);
  store.Definitions("rule", Sources.canRules, CanRuleFields());
}

void ExchangeExternalDevices(bool writes) {
  const auto in = [writes](const char* section) { return SourceStore{writes, section}; };
  // The device number is part of the stored key, so renumbering these devices would lose their
  // ports.
  for (const int sensor : {DEV_INFRARED1, DEV_INFRARED2, DEV_INFRARED3}) {
    in("IR").Port("COM" + QString::number(sensor), sensor);
  }
  // The inner call exchanges the port and returns the link whose option then takes the protocol.
  in("EGA").Number("protocol", in("EGA").Port("COM", DEV_GAS_ANALYSER).option, GAS_FRAMED, GAS_FRAMED, GAS_BYTE_SUM);
  in("VRX").Port("COM", DEV_POWER_SUPPLY);
  in("QVID").Port("COM", DEV_PID_UNIT);
  in("VESC").Port("COM", DEV_MOTOR_CONTROLLER);
  in("VFD").Port("COM", DEV_FAN_INVERTER);
  in("VFD").Number("full_hertz", Sources.fanFullHertz, 50, 1, 320);
  const SourceStore box = in("HID");
  // For the throttle box `port` is just a switch, 0 for off and 1 for on.
  box.Number("enabled", Sources.links[DEV_THROTTLE_BOX].port, 0, 0, 1);
  box.Number("throttle", Sources.boxThrottle, 100, 0, 100);
  box.Number("rpm", Sources.boxRpm, 0, 0, 20000);
  box.Number("air_speed", Sources.boxAir, 100, 0, 100);
  box.Number("brake", Sources.boxBrake, 90, 0, 100);
  ExchangeModbus(writes);
  ExchangeCan(writes);
}

}  // namespace

// May be called again, as after an import: the stored values then replace those in memory.
void ReadSourceSettings() {
  ExchangeObdii(false);
  ExchangeExternalDevices(false);
  ExchangeKln(false);
  sourceSettingsRead = true;
}

void SaveObdiiSettings() {
  if (sourceSettingsRead) ExchangeObdii(true);
}

// Covers MODBUS and CAN as well, since their exchange is part of that of the external devices.
void SaveExternalDeviceSettings() {
  if (sourceSettingsRead) ExchangeExternalDevices(true);
}

void SaveKlnSettings() {
  if (sourceSettingsRead) ExchangeKln(true);
}

}  // namespace app
