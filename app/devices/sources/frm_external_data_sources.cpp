// The instruments around the bench, MODBUS and the CAN bus.
#include <QRegularExpression>

#include "app/config/config.h"
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_links.h"
#include "app/devices/sources/source_window.h"
#include "app/devices/sources/sources.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace devicelib;
using namespace platform;

// Builds one window with five tabs in which the instruments, MODBUS, the CAN bus and the actuators
// are chosen, set up and watched. The boxes are tied directly to fields of Sources, so the window
// keeps no copy of the settings. The constructor has each tab's method return its layout; on the
// way these put functions into `live`, which refill tables from SourceChannels() and the
// definitions. What is typed into a definition table passes EnterCell, then ValidateCell and
// TakeCell, and only an accepted value reaches the definition and SourceSettingsChanged().
class frmExternalDataSources : public SourceWindow {
 public:
  frmExternalDataSources() : SourceWindow("frmExternalDataSources", "External Data Sources", 568) {
    Content(Column{
        Tabs("stab", {{"&Instruments", {}, Instruments()},
                      {"&MODBUS", {}, Modbus()},
                      {"&CAN Bus", {}, CanBus()},
                      {"CAN &ECU", {}, CanEcu()},
                      {"&Actuators", {}, Actuators()}}),
        ButtonRow{CloseButton()},
    });
  }

 private:
  // Field n of a definition stands in column FirstFieldColumn + n, so the first one is in column
  // 3. The value column has no constant, as it follows the last field and the two tables differ in
  // their fields.
  enum DefinitionColumn { NumberColumn, NameColumn, UnitColumn, FirstFieldColumn };
  using Definitions = std::span<SourceDefinition>;
  using DefinitionFields = std::span<const DefinitionField>;

  // `choices` is a set of flags for what the port box offers besides plain ports, and `more` fills
  // the end of the line. The source goes into the widget names, which keeps them apart although
  // many lines come from here.
  std::vector<Item> DeviceLine(int source, int choices, const Item& more = {}) {
    return {Caption(SourceName(source), {}), PortBox(At("cmbPort", source), source, choices),
            StatusLabel(At("lblStatus", source), source), more};
  }

  Layout Instruments() {
    constexpr int sensor = Simulation | UsbCable;
    QComboBox* protocol = ChoiceBox("cmbGasProtocol", Sources.links[DEV_GAS_ANALYSER].option,
                                    {"Protocol 0 (framed)", "Protocol 1 (word sum)", "Protocol 2 (byte sum)"});
    return Column{
        Fields{DeviceLine(DEV_GAS_ANALYSER, Simulation, protocol), DeviceLine(DEV_INFRARED1, sensor),
               DeviceLine(DEV_INFRARED2, sensor), DeviceLine(DEV_INFRARED3, sensor),
               DeviceLine(DEV_POWER_SUPPLY, Simulation)},
        ValueGrid("grdInstruments", "Choose a port above", [](int source) { return source <= DEV_POWER_SUPPLY; })};
  }

  // Link 1 is DEV_MODBUS_TCP1 and link 4 is DEV_MODBUS_TCP1 + 3, so the four TCP sources must
  // follow one another without a gap. Link 0 is the serial one and has its own line in Modbus().
  std::vector<Item> ModuleLine(int link) {
    const int source = DEV_MODBUS_TCP1 + link - 1;
    return {Caption(QString("Link %1: TCP").arg(link), {}), AddressBox(At("txtAddress", source), source), "Port",
            WholeBox(At("txtTcpPort", source), Sources.links[size_t(source)].tcpPort, 1, 65535),
            StatusLabel(At("lblStatus", source), source)};
  }

  Layout Modbus() {
    // Must be a reference: the boxes go on editing this link after the method has returned, when a
    // copy would be gone.
    SourceLink& bus = Sources.links[DEV_MODBUS];
    return Column{
        Fields{{"Link 0: RTU", PortBox(At("cmbPort", DEV_MODBUS), DEV_MODBUS, Simulation), "Baud",
                WholeBox("txtBaud", bus.speed, 300, 1000000), StatusLabel(At("lblStatus", DEV_MODBUS), DEV_MODBUS),
                "Ask every", WholeBox("txtModbusPeriod", bus.periodMs, 20, 1000), "ms"},
               ModuleLine(1),
               ModuleLine(2),
               ModuleLine(3),
               ModuleLine(4)},
        DefinitionGrid(modbusEditor, "grdModbus", Sources.modbus, ModbusFields(), shared::CH_EXT_ANA_BASE, 1),
        Caption("Slave 0: not in use. A reply of several values also fills the rows after its own.", {})};
  }

  Layout CanBus() {
    SourceLink& can = Sources.links[DEV_CAN];
    // Reads the option from Sources at each call, so that another choice of adapter takes effect
    // on the port box while the window is open.
    const auto isSerial = [] { return Sources.links[DEV_CAN].option == CAN_SERIAL; };
    // Unlike the bit rates below, these texts come without a list of values. Their order ties them
    // to the adapter constants such as CAN_SERIAL, so a new kind belongs where its constant says.
    const QStringList kinds{"(OFF)", "CAN interface (QM USB)", "Serial adapter (slcan)", "CAN interface (PCAN)",
                            "CAN interface (Canvia)"};
    return Column{
        Row{Fields{{"Adapter", ChoiceBox("cmbCanAdapter", can.option, kinds),
                    FlagBox("chkCanSimulation", "Simulation", Sources.canSimulated)},
                   {"Port", Locked(PortBox(At("cmbPort", DEV_CAN), DEV_CAN, SerialOnly), isSerial)},
                   {"Bit rate",
                    ChoiceBox("cmbBitRate", can.speed, {"100", "125", "250", "500", "800", "1000"},
                              {100, 125, 250, 500, 800, 1000}),
                    "kbit/s"},
                   {"Read every", Row{WholeBox("txtCanPeriod", can.periodMs, 20, 500), "ms", Spring}},
                   {"Analogue modules", ChoiceBox("cmbAnalogueModules", Sources.analogueModules,
                                                  {"None", "1 (8 inputs)", "2 (16 inputs)", "3 (24 inputs)"})},
                   {"Status", StatusLabel(At("lblStatus", DEV_CAN), DEV_CAN)}},
            Spring},
        ValueGrid("grdCan", "Choose an adapter, then modules or ECU rules",
                  [](int source) { return source == DEV_CAN; })};
  }

  // Rules count from 0 here, while the MODBUS rows count from 1: rule 1 is the second row and has
  // the key CH_OBD_BASE + 1. The RPM rule ends at ECU_THROTTLE - 1, which keeps it off the rule of
  // the throttle.
  Layout CanEcu() {
    auto& ecu = Sources.ecu;
    return Column{
        Row{FlagBox("chkEcuListener", "Enable ECU Listener", Sources.EcuListenerState),
            FlagBox("chkCanThrottle", "Send the throttle by rule 47", ecu[ECU_SEND_THROTTLE]), EcuNotice(DEV_CAN)},
        Fields{
            {"Byte order",
             ChoiceBox("cmbByteOrder", ecu[ECU_BYTE_ORDER], {"Low byte first", "High byte first"},
                       {ECU_LOW_FIRST, ECU_HIGH_FIRST}),
             "Lowest ID", IdentifierBox("txtLowestId", Sources.lowestId),
             FlagBox("chkMultiplexed", "Multiplexed, by byte", ecu[ECU_MULTIPLEXED]),
             WholeBox("txtMultiplexerByte", ecu[ECU_MULTIPLEXER_BYTE], 0, 7)},
            {"Engine RPM is rule", WholeBox("txtRpmRule", Sources.rpmRule, 0, ECU_THROTTLE - 1), "Highest ID",
             IdentifierBox("txtHighestId", Sources.highestId), FlagBox("chkCanOpen", "CANopen, node", ecu[ECU_CANOPEN]),
             WholeBox("txtNode", ecu[ECU_CANOPEN_NODE], 1, 255),
             FlagBox("chkCanOpenAsking", "Send requests", ecu[ECU_CANOPEN_ASKING])}},
        DefinitionGrid(canEditor, "grdRules", Sources.canRules, CanRuleFields(), shared::CH_OBD_BASE, 0),
        Caption("ID 0: not in use. Size in bytes, 0 for Bit and Bits. Order: 0 as above, 1 low byte first, 2 high byte "
                "first.\n"
                "CANopen: ID is the index, Byte the sub-index. The automatic gear ratio reads rule 1.",
                {})};
  }

  Layout Actuators() {
    // The flag is held by reference, so the label follows a later change of the configuration. It
    // has to be an int16_t that outlives the window; one of another type would be converted to a
    // temporary, and the reference would dangle.
    const auto unless = [this](int source, const int16_t& enabled) {
      return LiveLabel(At("lblDisabled", source), 0,
                       [&enabled] { return enabled ? "" : "Not enabled in the configuration"; });
    };
    // SendThrottleBoxScales() turns the lever limits below into units per lever step: a speed
    // limit of 5100 RPM gives 5100 / 255 = 20 RPM a step. The brake of the switch is used
    // undivided.
    return Column{
        Row{Fields{
                DeviceLine(DEV_FAN_INVERTER, Simulation, unless(DEV_FAN_INVERTER, Config.enableVFD)),
                {"Fan at 100 %", Row{WholeBox("txtFanHertz", Sources.fanFullHertz, 1, 320), "Hz", Spring}},
                DeviceLine(DEV_MOTOR_CONTROLLER, Simulation, unless(DEV_MOTOR_CONTROLLER, Config.enableVESC)),
                DeviceLine(DEV_PID_UNIT, Simulation),
                {"Throttle box", ChoiceBox("cmbThrottleBox", Sources.links[DEV_THROTTLE_BOX].port, {"(OFF)", "USB"}),
                 StatusLabel(At("lblStatus", DEV_THROTTLE_BOX), DEV_THROTTLE_BOX)},
                {"Lever 1: throttle up to", Row{WholeBox("txtBoxThrottle", Sources.boxThrottle, 0, 100), "%", Spring}},
                {"Lever 2: speed up to", Row{WholeBox("txtBoxRpm", Sources.boxRpm, 0, 20000), "RPM", Spring}},
                {"Lever 3: air speed up to", Row{WholeBox("txtBoxAir", Sources.boxAir, 0, 100), "%", Spring}},
                {"Switch 1: brake", Row{WholeBox("txtBoxBrake", Sources.boxBrake, 0, 100), "%", Spring}}},
            Spring},
        EcuNotice(DEV_MOTOR_CONTROLLER),
        ValueGrid("grdMotor", "No motor channels", [](int source) { return source == DEV_MOTOR_CONTROLLER; })};
  }

  // `shows` picks the sources whose channels are listed. It is a plain function pointer, so a
  // lambda given for it can not capture anything.
  FlexGrid* ValueGrid(const QString& name, const QString& whenEmpty, bool (*shows)(int source)) {
    FlexGrid* table = Grid(
        name, Growing, GridColumns{{{"Channel", 4400, Qt::AlignLeft}, {"Value", 1400}, {"Unit", 1000, Qt::AlignLeft}}});
    // Captures by value, because it runs long after the arguments of this call are gone.
    live.push_back([table, whenEmpty, shows] {
      QList<QStringList> rows;
      for (const auto& [key, channel] : SourceChannels()) {
        if (!shows(channel.source)) continue;
        rows += QStringList{EngineControl->GchKey(key, shared::ch_name).toString(), ChannelText(key),
                            EngineControl->GchKey(key, shared::ch_unit).toString()};
      }
      // Without a channel the table still gets one row, which tells the user what to choose.
      if (rows.isEmpty()) rows += QStringList{whenEmpty, {}, {}};
      // Row 0 is the heading, so three channels need four rows. The count is set only when it
      // differs, as this runs again and again.
      if (table->Rows() != rows.size() + 1) table->Rows(int(rows.size()) + 1);
      for (int row = 0; row < rows.size(); ++row) table->RowTexts(row + 1, rows[row]);
    });
    return table;
  }

  // Ten significant digits, since the usual six would show 1000000 as 1e+06.
  static QString FieldText(const DefinitionField& field, const SourceDefinition& definition) {
    const double value = definition.of[field.attribute];
    return field.kind == DefinitionField::Hex ? HexText(int(value)) : QString::number(value, 'g', 10);
  }

  // False when the text is refused.
  static bool TakeCell(SourceDefinition& definition, DefinitionFields fields, int col, QString& text) {
    // Number and value columns must not get here: the first would be taken for the unit, the last
    // would index past the fields. ValidateCell keeps both out.
    if (col < FirstFieldColumn) {
      static const QRegularExpression separators("[|;]");
      constexpr int longestName = 24, longestUnit = 8;
      // Separators go first, then outer blanks, then what is too long, so that neither uses up the
      // length: " kg|/h " becomes "kg/h". Nothing is refused here, and an empty name is accepted.
      text = text.remove(separators).trimmed().left(col == NameColumn ? longestName : longestUnit);
      (col == NameColumn ? definition.name : definition.unit) = text;
      return true;
    }
    const DefinitionField& field = fields[size_t(col - FirstFieldColumn)];
    bool isNumber = false;
    // Hexadecimal is read with or without 0x: 1A0 is 416. Elsewhere a decimal comma counts as a
    // point, so "1,5" is 1.5, but "1.234,5" has two points then and is refused.
    const double value =
        field.kind == DefinitionField::Hex ? text.toInt(&isNumber, 16) : text.replace(',', '.').toDouble(&isNumber);
    // Both tests come before the assignment, so a refused text leaves the definition as it was.
    if (!isNumber || !field.Accepts(value)) return false;
    definition.of[field.attribute] = value;
    // The cell gets back what was stored, not what was typed: "1,50" turns into "1.5".
    text = FieldText(field, definition);
    return true;
  }

  // Row n, counted from 0 below the heading, shows definition n, the number firstNumber + n and
  // the channel firstKey + n. Both spans only view their arrays, and the functions set here keep
  // them, so the arrays must outlive the window.
  FlexGrid* DefinitionGrid(grid& editor, const QString& name, Definitions all, DefinitionFields fields, int firstKey,
                           int firstNumber) {
    GridColumns columns{{{"No.", 550}, {"Name", 1900, Qt::AlignLeft}, {"Unit", 700, Qt::AlignLeft}}};
    for (const DefinitionField& field : fields) {
      const bool isWide = field.kind != DefinitionField::Whole || qstrlen(field.heading) > 6;
      columns.columns.push_back({field.heading, isWide ? 1150. : 800.});
    }
    // Taken before the column is added, so it is that column's index: with five fields 3 + 5 = 8.
    const int valueColumn = int(columns.columns.size());
    columns.columns.push_back({"Value", 1150});
    FlexGrid* table = editor.Table(this, name, name + "Text", Growing, columns);
    table->Rows(int(all.size()) + 1);
    table->FixedCols(1);
    table->setMinimumSize(940, 200);

    editor.EnterCell = [valueColumn](int, int col, const QString&, bool& Cancel) {
      Cancel = col == valueColumn || RunIsOn();
    };
    // Asks RunIsOn() again, as that may have changed since the cell was entered. The order
    // matters: the row is tested before all[row - 1] is formed, and TakeCell comes last because it
    // already writes the definition.
    editor.ValidateCell = [table, all, fields, valueColumn](int col, QString& text, bool& Cancel) {
      Cancel = RunIsOn() || table->Row() < 1 || col == NumberColumn || col == valueColumn ||
               !TakeCell(all[size_t(table->Row() - 1)], fields, col, text);
      if (!Cancel) SourceSettingsChanged();
    };
    live.push_back([=] {
      for (int index = 0; index < std::ssize(all); ++index) {
        const SourceDefinition& definition = all[size_t(index)];
        const auto bound = SourceChannels().find(firstKey + index);
        // The key may be missing, or bound to a channel that comes from no definition. The value
        // then stays blank, so the row does not show a reading that is not its own.
        const bool isOurs = bound != SourceChannels().end() && bound->second.definition;
        // The texts must keep the order of the columns: number, name, unit, the fields, the value.
        QStringList texts{QString::number(firstNumber + index), definition.name, definition.unit};
        for (const DefinitionField& field : fields) texts += FieldText(field, definition);
        texts += isOurs ? ChannelText(firstKey + index, true) : QString();
        for (int col = 0; col < texts.size(); ++col) {
          // Text and colour are compared first, so that cells without a change are left untouched
          // at each pass.
          if (table->Text(index + 1, col) != texts[col]) table->Text(index + 1, col, texts[col]);
          const int colour = definition.IsUsed() || col == valueColumn ? 0 : colours::offline;
          if (table->CellFore(index + 1, col) != colour) table->CellFore(index + 1, col, colour);
        }
      }
    });
    return table;
  }

  // One for each table, since an editor carries the EnterCell and ValidateCell of its own
  // definitions; a shared one would have them overwritten by the table built last.
  grid modbusEditor, canEditor;
};

void ShowExternalDataSources() {
  ShowFormSafe<frmExternalDataSources>();
}

}  // namespace app
