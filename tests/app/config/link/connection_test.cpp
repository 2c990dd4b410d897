#include "shared/channel_keys.h"
#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"
#include "tests/app/config/window_of_kind.h"

using namespace app;
using namespace shared;
using virtualbench::Command;
using virtualbench::VirtualBench;

namespace {

struct EveryUnit : testing::TestWithParam<int> {};
struct UnitWithParameters : testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Model, EveryUnit, testing::Range(1, 7));
INSTANTIATE_TEST_SUITE_P(Model, UnitWithParameters, testing::Values(2, 4, 5, 6));

TEST_P(EveryUnit, IsAskedWhatItIsAndStopped) {
  LinkedBench link({.model = GetParam()});
  ASSERT_TRUE(link.Connect());
  EXPECT_EQ(GetParam(), link.Item(CTRL_qvx_device));
  EXPECT_TRUE(ChannelListReceived);
  EXPECT_FALSE(link.bench.Streams());
  QString asked;
  for (const Command& command : link.bench.Log()) {
    if (command.letter && command.letter != 'S' && command.letter != 'D') asked += command.letter;
  }
  EXPECT_EQ(GetParam() == 1 || GetParam() == 3 ? "C" : "CV&", asked.left(3));
  EXPECT_FALSE(platform::LoadedForm("frmConnecting"));
  EXPECT_TRUE(link.Log().contains(QString("Connected: QV%1, firmware ").arg(GetParam())));
}

TEST_P(UnitWithParameters, TakesThoseOfThePcAndKeepsWhatThePcNeverHad) {
  LinkedBench link({.model = GetParam()});
  const double calibration = link.bench.Parameter(CMD_LC_ZERO);
  SetUnitParameter(CMD_TEETH, 48);
  SetUnitParameter(CMD_KP, 3);
  ASSERT_TRUE(link.Connect());
  link.Pass(2);
  EXPECT_EQ(48, link.bench.Parameter(CMD_TEETH));
  EXPECT_EQ(48, Bench.RollerTeeth[0]);
  EXPECT_EQ(3, link.bench.Parameter(CMD_KP));
  EXPECT_EQ(calibration, link.bench.Parameter(CMD_LC_ZERO));
  EXPECT_EQ(calibration, GetUnitParameter(CMD_LC_ZERO));
  EXPECT_TRUE(ConfigAccepted);
  EXPECT_EQ(0, CompareUnitConfig());
  const QString log = link.Log();
  EXPECT_TRUE(log.contains(">Resend: D0\tKP ")) << log.toStdString();
  EXPECT_TRUE(log.contains("QVx and PC config ARE EQUAL")) << log.toStdString();
}

TEST_P(UnitWithParameters, ThatNeverAgreesIsUsedAllTheSame) {
  LinkedBench link({.model = GetParam()});
  link.bench.faults.stubbornKey = CMD_TEETH;
  SetUnitParameter(CMD_TEETH, 48);
  ASSERT_TRUE(link.Connect());
  EXPECT_EQ(4, link.bench.Count('&'));
  EXPECT_TRUE(link.Log().contains("MAX TRIES exceeded!"));
  link.Pass(5);
  EXPECT_EQ(LINK_STOPPED, ConnectionState);
}

TEST_P(EveryUnit, MayBeSlow) {
  LinkedBench link({.model = GetParam()});
  link.bench.faults.answersAfter = 1.4;  // the link counts as silent after 1.1 s
  ASSERT_TRUE(link.Connect());
  link.bench.faults.answersAfter = 0;
  link.Pass(5);
  EXPECT_EQ(LINK_STOPPED, ConnectionState);
  EXPECT_EQ(GetParam(), link.Item(CTRL_qvx_device));
}

// How the unit goes in the middle of the sequence, and comes back.
TEST_P(EveryUnit, IsLostInTheMiddleAndFoundAgain) {
  for (const bool isUnplugged : {true, false}) {
    LinkedBench link({.model = GetParam()});
    bool lost = false;
    QObject::connect(&link.bench, &VirtualBench::Received, &link.bench, [&](const Command& command) {
      if (command.letter != 'C' || std::exchange(lost, true)) return;
      link.bench.faults.silent = !isUnplugged;
      if (isUnplugged) QTimer::singleShot(0, &link.bench, [&] { link.bench.Unplug(); });
    });
    link.Open();
    platform::WaitUntil([&] { return lost; }, 10);
    UnitVersionText = "1";
    platform::WaitUntil([&] { return UnitVersionText == "---"; }, 100);
    EXPECT_EQ("---", UnitVersionText) << isUnplugged;
    EXPECT_EQ(LINK_DOWN, ConnectionState);
    EXPECT_FALSE(UnitConnected);
    link.bench.faults.silent = false;
    if (isUnplugged) link.bench.Plug();
    EXPECT_TRUE(link.Connect());
    EXPECT_EQ(GetParam(), link.Item(CTRL_qvx_device));
  }
}

TEST(Connection, TakesNoLongerThanTheOperatorWaits) {
  LinkedBench link;
  const double start = platform::Now();
  ASSERT_TRUE(link.Connect());
  EXPECT_LT(platform::Now() - start, 2);  // by the held clock
  EXPECT_EQ(1, link.bench.Count('&'));
}

TEST(Connection, FailsWithAUnitThatDoesNotSayWhatItIs) {
  LinkedBench link({.model = 0});
  EXPECT_FALSE(link.Connect());
  EXPECT_FALSE(UnitConnected);
  EXPECT_TRUE(link.Log().contains("CONNECT TIMEOUT"));
}

TEST(Connection, RunsTheUnitWhileAWindowNeedsIt) {
  LinkedBench link;
  ASSERT_TRUE(link.Connect());
  WindowOfKind<DashboardWindow> gauges;
  EXPECT_EQ(LINK_RUNNING, SetConnectionState(LINK_DECIDE));
  EXPECT_EQ(LINK_RUNNING, SetConnectionState(LINK_DECIDE));
  link.Pass(0.1);
  EXPECT_EQ(1, link.bench.Count('R'));
  EXPECT_TRUE(link.bench.Streams());
  EXPECT_EQ(WM_MONITOR, int(link.Item(CTRL_waiting)));
  gauges.close();
  EXPECT_EQ(LINK_STOPPED, SetConnectionState(LINK_DECIDE));
  link.Pass(0.1);
  EXPECT_FALSE(link.bench.Streams());
  platform::Get<frmConnecting>();
  WindowOfKind<LiveWindow> rollers;
  EXPECT_EQ(LINK_STOPPED, SetConnectionState(LINK_DECIDE));
}

// The link counts as down after 1.1 s of silence, and what it does in the 1.2 s after that is not followed at once.
TEST(Connection, IsBackSoonAfterAShortSilence) {
  LinkedBench link;
  WindowOfKind<DashboardWindow> gauges;
  ASSERT_TRUE(link.Connect());
  EXPECT_EQ(LINK_RUNNING, ConnectionState);
  link.bench.faults.silent = true;
  platform::WaitUntil([] { return ConnectionState == LINK_DOWN; }, 10);
  EXPECT_EQ(LINK_DOWN, ConnectionState);
  link.bench.faults.silent = false;
  platform::WaitUntil([] { return ConnectionState == LINK_RUNNING; }, 100);
  EXPECT_EQ(LINK_RUNNING, ConnectionState);
  EXPECT_TRUE(UnitConnected);
}

TEST(Connection, ClearsWhatTheUnitLeftBehind) {
  LinkedBench link;
  WindowOfKind<DashboardWindow> gauges;
  ASSERT_TRUE(link.Connect());
  link.Pass(0.5);
  EXPECT_GT(link.control.ChTimeout(CH_ANA1), 0);
  int relays = -1;
  hooks::ForgetRelays = [&] { relays = 0; };
  StepperHomed = true;
  link.control.PortClose();
  platform::WaitUntil([&] { return relays == 0; }, 100);
  EXPECT_EQ(0, relays);
  EXPECT_EQ(0, link.control.ChTimeout(CH_ANA1));
  EXPECT_EQ(0, link.control.ChValue(CH_ANA1));
  EXPECT_EQ(-1, ConsoleRelayMode);
  EXPECT_FALSE(StepperHomed || ChannelListReceived || UnitConnected);
}

TEST(Connection, PrescalerFollowsTheTeeth) {
  LinkedBench link;
  const auto prescaler = [](int teeth) { return EffectivePrescaler(teeth); };
  link.control.RecCtrl(CTRL_qvx_device, DEVICE_QV4);
  const bool hasPrescaler = link.Item(CTRL_has_prescaler) != 0;
  ASSERT_TRUE(hasPrescaler);
  EXPECT_EQ(std::vector({1, 1, 4, 4, 16}),
            std::vector({prescaler(0), prescaler(12), prescaler(13), prescaler(49), prescaler(50)}));
  Bench.Prescaler = 7;
  Config.AutoPrescaler = 0;
  EXPECT_EQ(7, prescaler(50));
}

}  // namespace
