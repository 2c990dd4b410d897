/*
 * Edits the unit's parameters in a grid, the bits of its option words with check boxes and lists,
 * and shows its relays as lamps. Every edit goes through Send, and values that arrive come through
 * UpdateSettings to ShowParameter, which updates the row, the option controls and the lamps for
 * that key. Outputs are treated apart from other parameters: they are noted in switchedOn and
 * released when the window is left, while the others are taken into the bench profile.
 */
#include "app/configwindows/unit/frm_pid_configuration.h"

#include <bit>

#include "app/channels/channels.h"
#include "app/configwindows/setup/config_file.h"
#include "app/configwindows/typed_numbers.h"
#include "app/devices/devices.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// The order of the columns built in the constructor; both must change together.
enum ParameterColumn { PARAMETER_KEY, PARAMETER_NAME, PARAMETER_VALUE, PARAMETER_MIN, PARAMETER_MAX };

static const char usualParameterHint[] = "A value goes to the unit when its cell is left.";

static QString ParameterText(int key, double value) {
  return NumberOrDash(value, int(EngineControl->ReadConfig(CFG_GET_DECS, key)));
}

// Keys of this kind are released on leaving and kept out of the profile.
static bool IsUnitOutput(int key) {
  return std::ranges::count(UnitOutputs(), key) > 0;
}

// What the bench profile keeps outside the parameters would be sent again at the next connection.
static void TakeIntoProfile(int key, float value) {
  for (size_t cell = 0; cell < std::size(loadCellZeros); ++cell) {
    if (key != loadCellZeros[cell] && key != loadCellScales[cell]) continue;
    (key == loadCellZeros[cell] ? Config.LoadCellZero : Config.LoadCellScale)[cell] = value;
    ApplyLoadCellCalibration();
  }
  if (key == CMD_DRIVE_MODE) Config.DriveMode = ToInteger(value);
  if (key == CMD_PRESCALER) Bench.Prescaler = ToInteger(value);
  if (key == CMD_QVX_OPTIONS2) {
    UpdateAnalogScaling();
    RefreshAvailableChannels();  // other inputs measure the rollers
  }
  // Runs for every key passed in, also when none of the tests above applied.
  SaveDynoProfile();
}

frmPIDConfiguration::frmPIDConfiguration()
    : ProgramWindow("frmPIDConfiguration", "Unit Configuration", 96, Translated | Placed | BenchKeys | EscCloses) {
  // The four rows below fill lblRelay 0 to 7, two to a row. ShowParameter writes to the first
  // RELAY_COUNT of them, so that many labels must exist.
  const auto relay = [this](int i) { return lblRelay[size_t(i)] = Label(At("lblRelay", i), " ", Chars{16}, Centred); };
  const GridColumns columns{{{"Key", 600}, {"Name", 2300, Qt::AlignLeft}, {"Value"}, {"Min", 1050}, {"Max", 1050}}};
  Content(Column{
      Row{grd = oGrd.Table(this, "grd", "txtGrd", columns, Growing),
          Column{OptionWords(),
                 Frame("fraRelays", "Relays", 331,
                       Fields{{Many(2, relay)},
                              {Many(2, [&](int i) { return relay(i + 2); })},
                              {Many(2, [&](int i) { return relay(i + 4); })},
                              {Many(2, [&](int i) { return relay(i + 6); })}}),
                 Spring}},
      Row{lblHint = Label("lblHint", usualParameterHint), Spring,
          Button("cmdRecall", "&Recall", Tip{"Ask the unit for all its parameters"}, [this] { Recall(); }),
          Button("cmdClose", "Close", Closes, [this] { close(); })},
  });
  grd->setMinimumWidth(440);
  // Only the value column can be entered; key, name and limits are for reading.
  oGrd.EnterCell = [](int, int col, const QString&, bool& Cancel) { Cancel = col != PARAMETER_VALUE; };
  oGrd.ValidateCell = [this](int, QString& text, bool&) { Edit(text); };
}

// Each control is listed in options with its key and mask, from which ShowParameter later sets it.
// A control left out of that list would still send but never show the unit's state.
Layout frmPIDConfiguration::OptionWords() {
  const auto bit = [this](int key, int index, const char* caption, const Tag& tag = {}) {
    QCheckBox* box = Check(At(key == CMD_QVX_OPTIONS ? "chkOptions" : "chkOptions2", index), caption, tag);
    platform::Give(box, [=, this] { SetOptionBits(key, 1 << index, box->isChecked()); });
    options.push_back({key, 1 << index, box, nullptr});
    return box;
  };
  const auto first = [&](int index, const char* caption, const Tag& tag = {}) {
    return bit(CMD_QVX_OPTIONS, index, caption, tag);
  };
  // The list index is the number stored under the mask, so the order of the entries is the
  // encoding. Mask 0x300 is bits 8 and 9: "x4" has index 2 and gives 0x200.
  const auto choice = [this](const char* name, int mask, const QStringList& entries) {
    QComboBox* list = Combo(name, Entries{entries});
    platform::Give(list, [=, this] { SetOptionBits(CMD_QVX_OPTIONS, mask, list->currentIndex()); });
    options.push_back({CMD_QVX_OPTIONS, mask, nullptr, list});
    return list;
  };
  return Column{
      Frame("fraOptions", "QV5/6 Options (1)", 887,
            Fields{{first(0, "Console in COM1", 888), first(1, "Console in COM3", 752)},
                   {first(3, "Brake output on Servo"), first(2, "Invert Brake", 512)},
                   {first(15, "Enable CAN channels"), first(4, "Disable Cell Self-Zero")},
                   {first(14, "Accel control: TD"), first(5, "Target Output", 513)},
                   {first(7, "Throttle Cmd in AD6"), first(6, "Target RPM in AD5")},
                   {first(11, "Allways AWD sync"), first(10, "Send CMD Echo")},
                   {Caption("PWM Freq", 514), choice("cmbPWM", 0x300, {"x1", "x2", "x4", "x8"})},
                   {"TC E-H", choice("cmbTC_EH", 0x3000, {"Thermocouple", "No Cold-Junction", "0-5V Gain"})}}),
      Frame("fraOptions2", "QV5/6 Options (2)", 889, Column{bit(CMD_QVX_OPTIONS2, 0, "QV5 Legacy Mode OFF", 885)})};
}

void frmPIDConfiguration::Load() {
  {
    const Loading loading(this);
    for (int key = CMD_MIN_KEY; key < CMD_CONFIG_CRC; ++key) {
      const QString name = EngineControl->GetConfigName(key);
      // Numbers without a name are no parameters and get no row.
      if (name.isEmpty()) continue;
      grd->AddRow({QString::number(key),
                   name,
                   {},
                   ParameterText(key, EngineControl->ReadConfig(CFG_GET_MIN, key)),
                   ParameterText(key, EngineControl->ReadConfig(CFG_GET_MAX, key))});
      const int row = grd->Rows() - 1;
      // The row carries its key, by which the other methods find it, so rows and key numbers need
      // not run in step.
      grd->RowData(row, key);
      for (const int col : {PARAMETER_MIN, PARAMETER_MAX}) grd->CellFore(row, col, colours::offline);
    }
    grd->FixedCols(PARAMETER_VALUE);
    oGrd.CargarColWidths();
  }
  ShowParameters();
  ApplyAllUnitParameters(false);
  // When the link is lost the list of outputs is kept, so that a later release, at the latest the
  // one in Unload, sends them again.
  OnWayOut(this, [this](WayOut way) { ReleaseOutputs(way != WayOut::LinkLost); });
  tmrShow.start();
  Activate();
}

void frmPIDConfiguration::Activate() {
  if (UnitConnected) SetConnectionState(LINK_DECIDE);
}

void frmPIDConfiguration::Unload() {
  // Without EngineControl there is nothing left to send the release through.
  if (!EngineControl) return;
  ReleaseOutputs(true);
  Activate();
}

void frmPIDConfiguration::UpdateSettings(int& key, float& value) {
  ShowParameter(key, value);
}

void frmPIDConfiguration::ShowParameters() {
  if (!EngineControl) return;
  for (int row = 1; row < grd->Rows(); ++row) {
    const int key = grd->RowData(row);
    // A parameter that is not known is shown as missing, not as 0, which could be a real value.
    ShowParameter(key, HasUnitParameter(key) ? GetUnitParameter(key) : missingNumber);
  }
  // A word that is not known would go out with all its other bits cleared.
  Find("fraOptions")->setEnabled(UnitConnected && HasUnitParameter(CMD_QVX_OPTIONS));
  Find("fraOptions2")->setEnabled(UnitConnected && EngineControl->ReadConfig(CFG_GET_IS_AVAIL, CMD_QVX_OPTIONS2) != 0);
  Find("cmdRecall")->setEnabled(UnitConnected);
}

void frmPIDConfiguration::ShowParameter(int key, double value) {
  // Setting the boxes and lists below triggers their handlers; SetOptionBits returns while
  // cargando is set, so a value received is not sent back.
  const Loading loading(this);
  for (int row = 1; row < grd->Rows(); ++row) {
    if (grd->RowData(row) == key) grd->Text(row, PARAMETER_VALUE, ParameterText(key, value));
  }
  // A missing number counts as a word of 0, which clears the boxes and puts the lists on their
  // first entry.
  const int word = std::isfinite(value) ? ToLong(value) : 0;
  for (const OptionBits& option : options) {
    if (option.key != key) continue;
    // Shifts the masked bits down to the list index: word 0x200 with mask 0x300 is shifted by 8
    // and gives 2. A number beyond the list, such as 3 under mask 0x3000 with its three entries,
    // shows the first one.
    const int bits = (word & option.mask) >> std::countr_zero(unsigned(option.mask));
    if (option.box) option.box->setChecked(bits);
    if (option.list) option.list->setCurrentIndex(bits < option.list->count() ? bits : 0);
  }
  // The test of the key in the loop condition means that the lamps change for CMD_RELAYS only.
  for (int relay = 0; key == CMD_RELAYS && relay < RELAY_COUNT; ++relay) {
    const bool on = word >> relay & 1;
    QLabel* lamp = lblRelay[size_t(relay)];
    lamp->setText(RelayDefaultName(relay) + (on ? ": ON" : ": off"));
    BackColour(lamp, RelayColor(relay, on));
    // White text on dark lamps, the usual colour on bright ones.
    ForeColour(lamp, ColourBrightness(RelayColor(relay, on)) < 128 ? colours::white : colours::text);
  }
}

// Replaces the text of the cell in either case: by what Send returns, or by the old value when the
// entry is no number or is outside the limits. The limits are read from the row as displayed,
// hence with the decimals shown there.
void frmPIDConfiguration::Edit(QString& text) {
  const int row = grd->Row(), key = grd->RowData(row);
  const std::optional<double> value = TypedNumber(text);
  const QString least = grd->Text(row, PARAMETER_MIN), most = grd->Text(row, PARAMETER_MAX);
  const bool isValid = value && *value >= TextValue(least) && *value <= TextValue(most);
  ForeColour(lblHint, isValid ? colours::text : colours::warning);
  lblHint->setText(isValid ? usualParameterHint
                           : QString("Not sent: the value must be from %1 to %2.").arg(least, most));
  text = isValid ? Send(key, float(*value)) : grd->Text(row, PARAMETER_VALUE);
}

QString frmPIDConfiguration::Send(int key, float value) {
  // The index operator makes an entry even when it adds 0, and that entry is what gets the output
  // released. For relays it collects just those that were not on before: with a mask of 0x01,
  // sending 0x05 adds 0x04. This has to be worked out before the value is sent.
  if (IsUnitOutput(key)) switchedOn[key] |= key == CMD_RELAYS ? ToLong(value) & ~RelayMask() : 0;
  if (key == CMD_TEETH2) AllowDifferentTeeth(ToLong(value));
  const QString text = SendUnitParameter(key, value);
  // An output is a passing command; in the profile it would be sent again at the next connection.
  if (!IsUnitOutput(key)) TakeIntoProfile(key, value);
  return text;
}

void frmPIDConfiguration::SetOptionBits(int key, int mask, int bits) {
  if (cargando) return;
  // Changes only the bits under the mask and keeps the rest of the word. From 0x101, choosing
  // index 2 under mask 0x300 leaves 0x001 and adds 0x200, which gives 0x201.
  Send(key, float((ToLong(UnitParameterOr(key, 0)) & ~mask) | bits << std::countr_zero(unsigned(mask))));
}

void frmPIDConfiguration::Recall() {
  RefreshOutputDisplays();
  RequestUnitConfig();
}

// Sends 0 to each output used here, but for relays the present mask without those switched on
// here, so that relays already on stay on. It calls SendUnitParameter directly, since Send would
// write to switchedOn while this loop runs over it.
void frmPIDConfiguration::ReleaseOutputs(bool forGood) {
  for (const auto& [key, relays] : switchedOn) {
    SendUnitParameter(key, float(key == CMD_RELAYS ? RelayMask() & ~relays : 0));
  }
  if (forGood) switchedOn.clear();
}

}  // namespace app
