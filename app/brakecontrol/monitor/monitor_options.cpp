// The unit's option words and the power supplies of the brakes, in the monitor.
#include <cmath>

#include "app/brakecontrol/live_boxes.h"
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "app/channels/channels.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

static constexpr int pwmShift = 8, thermocoupleShift = 12;  // of their two bits in the first option word
static constexpr int measuredSupplies = 4;                  // the others have no channel for their resistance

Layout frmPIDMonitor::AdvancedPage() {
  const auto option = [this](int bit, const char* caption, const Tag& tag = {}) {
    return chkOptions[bit] = Check(At("chkOptions", bit), caption, tag,
                                   [this, bit] { SetOptionBits(1 << bit, chkOptions[bit]->isChecked() << bit); });
  };
  const auto choosePwm = [this] { SetOptionBits(3 << pwmShift, cmbPWM->currentIndex() << pwmShift); };
  const auto chooseThermocouple = [this] {
    SetOptionBits(~0xFFFF | 3 << thermocoupleShift, cmbTC_EH->currentIndex() << thermocoupleShift);
  };
  const auto chooseResolution = [this] {
    if (cargando) return;
    OptionWord2 = (OptionWord2 & ~1) | int(chkLegacyOff->isChecked());
    SendUnitParameter(CMD_QVX_OPTIONS2, float(OptionWord2));
    UpdateAnalogScaling();
    RefreshAvailableChannels();  // other inputs measure the rollers
  };
  // clang-format off
  return Column{
      Frame("fraOptions", "QV5/6 Options (1)", 887, Fields{
          {option(0, "Console in COM1", 888), option(3, "Brake output on Servo")},
          {option(15, "Enable CAN channels"), option(4, "Disable Cell Self-Zero")},
          {option(14, "Accel control: TD"), option(7, "Throttle Cmd in AD6")},
          {option(11, "Allways AWD sync"), option(1, "Console in COM3", 752)},
          {option(5, "Target Output", 513), option(2, "Invert Brake", 512)},
          {option(6, "Target RPM in AD5"), option(10, "Send CMD Echo")},
          {Row{Caption("PWM Freq", 514), cmbPWM = Combo("cmbPWM", Entries{{"x1", "x2", "x4", "x8"}}, choosePwm)},
           Row{"TC E-H", cmbTC_EH = Combo("cmbTC_EH", Entries{{"Thermocouple", "No Cold-Junction", "0-5V Gain"}}, chooseThermocouple)}}}),
      Frame("fraOptions2", "QV5/6 Options (2)", 889, Column{
          chkLegacyOff = Check(At("chkOptions2", 0), "QV5 Legacy Mode OFF", 885, chooseResolution)}),
      Row{Frame("fraMisc", "Misc", Fields{{"Brake Offset", NewField(CMD_BRAKE_OFFSET, 6), "%"},
                                          {"Approach", NewField(CMD_APPROX, 6)},
                                          {"Ramp Threshold", NewField(CMD_RAMP_THRESHOLD, 6)},
                                          {Caption("Variable PID", 890), NewField(CMD_VARIABLE_PID, 6)}}),
          Frame("fraAWDdebug", "AWD Debug", Fields{{"AWD Rol Thresh", NewField(CMD_AWD_ROL_THRES, 4)},
                                                   {"AWD Accel Filter", NewField(CMD_AWD_FILT, 4)}})},
      Row{Caption("Config ID", 516), NewField(CMD_CONFIG_ID)},
  };
  // clang-format on
}

void frmPIDMonitor::SetOptionBits(int mask, int bits) {
  if (cargando) return;
  OptionWord = (OptionWord & ~mask) | bits;
  SendUnitParameter(CMD_QVX_OPTIONS, float(OptionWord));
}

void frmPIDMonitor::ShowOptionWord() {
  const Loading loading(this);
  Find("fraOptions")->setEnabled(UnitConnected);
  for (const auto& [bit, box] : chkOptions) box->setChecked(OptionWord >> bit & 1);
  for (const auto& [list, shift] : {std::pair(cmbPWM, pwmShift), std::pair(cmbTC_EH, thermocoupleShift)}) {
    const int item = OptionWord >> shift & 3;
    list->setCurrentIndex(item < list->count() ? item : 0);
  }
}

void frmPIDMonitor::ShowOptionWord2() {
  const Loading loading(this);
  Find("fraOptions2")->setEnabled(UnitConnected && EngineControl->ReadConfig(CFG_GET_IS_AVAIL, CMD_QVX_OPTIONS2) != 0);
  chkLegacyOff->setChecked(OptionWord2 & 1);
  chkLegacyOff->setEnabled(UnitModel() != DEVICE_QV6);
}

// --- Power supplies --------------------------------------------------------------------------------------------------

Layout frmPIDMonitor::SuppliesPage() {
  const auto row = [this](int i) -> std::vector<Item> {
    const auto reading = [i](const char* name) {
      return Text(At(name, i), Hidden, ReadOnly, RightAligned, Bold, Chars{7});
    };
    SupplyRow& supply = supplies[i];
    return {supply.caption = Label(At("lblVRX", i), QString("VRX%1").arg(i + 1), Hidden),
            supply.current = reading("txtVRX"), supply.resistance = reading("txtRmeas"),
            supply.ohm = Label(At("lblRmeasOhm", i), "Ω", Hidden),
            supply.status = Label(At("lblVRX_status", i), "------", Hidden, Chars{22})};
  };
  const auto test = [this](float level, float seconds) {
    return [this, level, seconds] { pulseTest.Start(level, seconds); };
  };
  QPlainTextEdit* txtVRXresults = Memo("txtVRXresults", ReadOnly);
  txtVRXresults->setPlaceholderText("A test puts all brakes on for a moment.");
  pulseTest.changed = [txtVRXresults](const QString& report) { txtVRXresults->setPlainText(report); };
  // clang-format off
  return Column{
      Frame("fraVRX", "Power Supplies (CAN)", 751, Column{
          Fields{row(0), row(1), row(2), row(3), row(4), row(5), row(6), row(7)},
          chkEnableRmeas = Check("chkEnableRmeas", "Enable Resistance Measurement", 886, [this] { EnableResistance(); })}),
      Frame("fraVRXtest", "VRX Test (CAN)", 893, Column{
          Row{Button("cmdBrakeConnTest", "Brake Connection Test", 891, Deliberate, test(50, 0.3f)),
              Button("cmd100CurrentTest", "Brake 100% Current Test", 892, Deliberate, test(100, 5))},
          txtVRXresults}),
  };
  // clang-format on
}

void frmPIDMonitor::EnableResistance() {
  if (cargando) return;
  RecCtrl(CTRL_ENABLE_R_MEAS, chkEnableRmeas->isChecked());
  StoreSetting("rmeas/enable_R_meas");
  OfferAvailableChannels();
  RefreshVrxTable();
}

// Called with every data frame, so it touches only what has changed.
static void ShowReading(QLineEdit* box, const QString& text, int colour) {
  if (box->text() != text) box->setText(text);
  if (ForeColour(box) != colour) ForeColour(box, colour);
}

void frmPIDMonitor::RefreshVrxTable() {
  constexpr int magenta = 0xB000B0;
  const int count = Config.max_vrx = int16_t(std::clamp<int>(Config.max_vrx, 4, mostSupplies));
  for (int i = 0; i < count; ++i) {
    const SupplyRow& row = supplies[i];
    for (QWidget* control : QWidgetList{row.caption, row.current, row.status}) control->setVisible(true);
    for (QWidget* control : QWidgetList{row.resistance, row.ohm}) control->setVisible(chkEnableRmeas->isChecked());

    const bool isFresh = std::isfinite(FreshValue(CH_CAN_VRX1 + i)), hasFault = VrxStatusHold[i] > 0;
    const QString status = !isFresh ? LangText(texts::NoData) : hasFault ? VrxStatusText(VrxStatusCode[i]) : "OK";
    const bool hasCurrent = isFresh && !(hasFault && VrxStatusCode[i] == -1);
    ShowReading(row.current, hasCurrent ? NumberOrDash(VrxValue[i], 2) + 'A' : "-",
                isFresh && !hasFault ? colours::ready : colours::warning);
    row.status->setText(count == mostSupplies ? status.left(3) : status);
    if (row.current->toolTip() != status) row.current->setToolTip(status);

    if (!isFresh || i >= measuredSupplies) {
      ShowReading(row.resistance, "-", colours::warning);
    } else if (EngineControl->ChRaw(CH_VRX1_R + i) > 0) {
      ShowReading(row.resistance, NumberOrDash(EngineControl->ChValue(CH_VRX1_R + i), 1) + 'R', magenta);
    } else {
      ShowReading(row.resistance, row.resistance->text(), colours::warning);
    }
  }
}

}  // namespace app
