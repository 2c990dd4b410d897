// Ports, drive modes, power supplies and the stepper valve.
#include "engine/link/daq_link.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"
#include "tests/app/config/window_of_kind.h"

using namespace app;
using namespace shared;

namespace {

TEST(PortList, GivesEachEntryItsNumber) {
  const std::map<QString, int> numbers = {
      {"(OFF)", 0},  {"FTDI", 1002},          {"(simulation)", 1000}, {"WIFI 10.0.0.5", 1001},
      {"TCP", 1001}, {"COM12  (ttyS11)", 12}, {"FTDI (0x21)", 0},     {"", 0}};
  for (const auto& [entry, number] : numbers) EXPECT_EQ(number, PortNameToNumber(entry)) << entry.toStdString();
}

TEST(PortList, OffersThePortsThatFit) {
  qputenv("TORVANE_PORTS", "3=/dev/tty3;5=/dev/ttyUSB5");
  Config = {};
  Config.MainPort = 5;
  QComboBox combo;
  const auto entries = [&](bool excludeUnitPort, bool more) {
    combo.clear();
    FillPortCombo(&combo, "VCP", 3, more, excludeUnitPort, more);
    QStringList texts;
    for (int i = 0; i < combo.count(); ++i) texts << combo.itemText(i);
    return texts;
  };
  EXPECT_EQ(QStringList({"(OFF)", "FTDI", "COM3  (VCP tty3)", "COM5  (VCP ttyUSB5)", "(simulation)"}),
            entries(false, true));
  EXPECT_EQ(3, combo.currentData().toInt());
  EXPECT_EQ(QStringList({"(OFF)", "COM3  (VCP tty3)"}), entries(true, false));
  QStringList none;
  EXPECT_EQ("", EnumSerialPorts(none, "vcp"));
  qunsetenv("TORVANE_PORTS");

  Config.FTDI_filter = {"", "MIRELCO USB", "FT232R", "x", "x", "x"};
  EXPECT_TRUE(IsKnownFtdiDevice("FT232R USB UART"));
  EXPECT_FALSE(IsKnownFtdiDevice("ft232r usb uart"));
}

TEST(UnitAddress, FallsBackToTheUsualOne) {
  LinkedBench link;
  SetTcpRemoteHost("10.0.0.7");
  SetTcpRemoteHost("");
  EXPECT_EQ("10.0.0.7", link.control.RemoteHost());
  Config.TcpRemoteHost.clear();
  SaveSettingValue(settingsOwner, "COMMS", "TCP_RemoteHost", "");
  SetTcpRemoteHost("");
  EXPECT_EQ("192.168.1.99", link.control.RemoteHost());
  EXPECT_EQ("", Config.TcpRemoteHost);
}

TEST(DriveMode, OffersWhatBenchAndUnitCan) {
  LinkedBench link;
  LangText(720, "0-Only Front|1-Only Rear|2-AWD");
  struct Case {
    int model, bench;
    bool fourHubs;
    QString before, entries;
  };
  for (const Case& c : {Case{6, DT_CAR_SINGLE_AXLE_2_SENSOR, false, "", "0-Front (F1-F2)|1-Rear  (R1-R2)"},
                        Case{5, DT_CAR_SINGLE_AXLE_2_SENSOR, false, "0-Front (F+R)", "2-2WD (F-R)"},
                        Case{6, DT_CAR_AWD_4_SENSORS, false, "0-x", "0-Front (F1-F2)|1-Rear (R1-R2)|2-AWD (4S)"},
                        Case{6, DT_CAR_HUB4, true, "0-x", "3-Front (F1-F2)|4-Rear (R1-R2)|5-AWD (4S)"},
                        Case{6, DT_CAR_HUB4, false, "3-x", "0-Only Front|1-Only Rear|2-AWD"},
                        Case{6, DT_CAR_HUB2, false, "0-x", "2-HUB"},
                        Case{6, DT_CAR_SINGLE_AXLE_2_SENSOR, false, "2-HUB", "0-Front (F1-F2)|1-Rear  (R1-R2)"}}) {
    link.control.RecCtrl(CTRL_qvx_device, c.model);
    Config.DynoType = c.bench;
    FourHubUnit = c.fourHubs;
    QComboBox combo;
    if (!c.before.isEmpty()) combo.addItem(c.before);
    FillDriveModeCombo(&combo);
    QStringList entries;
    for (int i = 0; i < combo.count(); ++i) entries << combo.itemText(i);
    EXPECT_EQ(c.entries, entries.join('|')) << c.model << ' ' << c.bench;
    EXPECT_FALSE(combo.isHidden());
    SelectComboByCode(&combo, "5");
    EXPECT_EQ(c.fourHubs ? 2 : 0, combo.currentIndex());
  }
  FourHubUnit = false;
  link.control.RecCtrl(CTRL_qvx_device, DEVICE_QV4);
  QComboBox combo;
  QLabel label;
  FillDriveModeCombo(&combo, &label);
  EXPECT_TRUE(combo.isHidden() && label.isHidden());
}

TEST(DriveMode, GoesToTheUnitWhichLeavesNoneOut) {
  LinkedBench link;
  WindowOfKind<DashboardWindow> gauges;
  ASSERT_TRUE(link.Connect());
  const int lists = link.bench.Count('C');
  int first = WD_REAR, second = WD_AWD_MODE;
  // The operator changes his mind while the unit is being asked.
  QTimer::singleShot(0, &gauges, [&] { SetDriveMode(&gauges, second); });
  SetDriveMode(&gauges, first);
  EXPECT_EQ(WD_AWD_MODE, link.bench.Parameter(CMD_DRIVE_MODE));
  EXPECT_EQ(WD_AWD_MODE, Config.DriveMode);
  EXPECT_EQ(lists + 2, link.bench.Count('C'));
  EXPECT_TRUE(ChannelListReceived);
  link.Pass(0.1);
  EXPECT_TRUE(link.bench.Streams());
  EXPECT_TRUE(ChannelListDeadline.Passed());

  MessageAnswers answers;
  link.bench.faults.silent = true;
  SetDriveMode(&gauges, first);
  ASSERT_EQ(1u, answers.shown.size());
  EXPECT_EQ(LangText(texts::NoChannelList), answers.shown[0].text);
}

struct PowerSupplies : testing::Test, LinkedBench {
  PowerSupplies() {
    Config.max_vrx = 4;
    Config.check_CAN_brakes = 1;
    VrxStatusHold = VrxStatusCode = {};
    SetUnitParameter(CMD_DRIVE_MODE, WD_HUB2_FRONT);
    Report(0, 0);
  }
  void Report(int supply, float raw) {
    control.ChRaw(CH_CAN_VRX1 + supply, raw);
    control.ChTimeout(CH_CAN_VRX1, 1);
    UpdateVrxStatus();
  }
};

TEST_F(PowerSupplies, HoldACodeForSixtyFrames) {
  control.GchKey(CH_CAN_VRX1 + 2, ch_signed, 1);
  Report(2, 1000);
  Report(2, -8);
  EXPECT_EQ(2, VrxValue[2]);
  EXPECT_EQ(-8, VrxStatusCode[2]);
  for (int frame = 0; frame < 58; ++frame) Report(2, 1500);
  EXPECT_EQ(-8, VrxStatusCode[2]);
  Report(2, 1500);
  EXPECT_EQ(0, VrxStatusCode[2]);
  EXPECT_EQ(3, VrxValue[2]);
  Config.max_vrx = 1000;
  UpdateVrxStatus();
}

TEST_F(PowerSupplies, StopARunThatTheyCanNotBrake) {
  LangText(765, "Not ready: %s");
  LangText(724, "No data");
  VrxStatusHold[1] = VrxStatusHold[2] = 30;  // 1 is not in use
  VrxStatusCode[1] = -9;
  VrxStatusCode[2] = -13;
  for (const Answer answer : {Answer::Abort, Answer::Ignore}) {
    MessageAnswers answers(answer);
    EXPECT_EQ(answer == Answer::Ignore, CheckVrxBeforeStart());
    ASSERT_EQ(1u, answers.shown.size());
    EXPECT_EQ("Not ready:     VRX2 : NOK\r\n", answers.shown[0].text);
  }
  MessageAnswers answers([](const Message&) {
    VrxStatusHold = {};
    return Answer::Retry;
  });
  control.ChTimeout(CH_CAN_VRX1, 0);
  QTimer::singleShot(0, &control, [this] { control.Core().link->Timeout(CH_CAN_VRX1, 30000); });
  EXPECT_TRUE(CheckVrxBeforeStart());
  ASSERT_EQ(1u, answers.shown.size());
  EXPECT_EQ("Not ready:     No data\r\n", answers.shown[0].text);
}

TEST(Stepper, KeepsItsSettings) {
  LinkedBench link;
  LoadStepperSettings();
  EXPECT_EQ(CH_ANA1, link.Item(CTRL_STP_homing_channel));
  EXPECT_EQ(1000, Config.StepperRange);
  Config.StepperRange = 800;
  link.control.RecCtrl(CTRL_STP_homing_channel, CH_ANA1 + 1);
  SaveStepperSettings();
  EXPECT_EQ(" .5", GetSettingValue(settingsOwner, "stepper", "pot_target", ""));
  Config.StepperRange = 0;
  link.control.RecCtrl(CTRL_STP_homing_channel, 0);
  link.control.RecCtrl(CTRL_STP_pot_target, 0);
  LoadStepperSettings();
  EXPECT_EQ(800, Config.StepperRange);
  EXPECT_EQ(CH_ANA1 + 1, link.Item(CTRL_STP_homing_channel));
  EXPECT_EQ(0.5, link.Item(CTRL_STP_pot_target));
}

}  // namespace
