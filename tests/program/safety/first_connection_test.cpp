// A new PC meets a unit that is set up, and a bench profile meets a unit that knows nothing of it.
#include "tests/program/safety/safety_bench.h"
#include "virtualbench/bench/frames.h"
#include "virtualbench/bench/parameters.h"

using namespace app;
using namespace shared;

namespace {

// As another PC has left it.
void SetInUnit(virtualbench::VirtualBench& bench, int key, double value) {
  QByteArray command;
  virtualbench::AppendRecord(command, key, virtualbench::ToRaw(key, value));
  bench.Receive(command + char(virtualbench::Xor(command)));
}

void ExpectTrueRollerSpeed(SafetyBench& program) {
  program.Record();
  program.bench.driver.Pull();
  program.Pass(7);
  const double truth = program.bench.Now().rollerRpm;
  EXPECT_NEAR(EngineControl->ChValue(CH_ROLLER_M), truth, truth * 0.02);
  NextRunState(0);
  EXPECT_GT(Tests.Number(0, column::PeakPower), 10);
}

class FirstConnection : public testing::TestWithParam<int> {};

TEST_P(FirstConnection, KeepsWhatTheUnitKnowsOfItsBenchAndMeasures) {
  SafetyBench program({.model = GetParam()}, WholeProgram::Fresh);
  program.Preset("TestData", "test_name", "New");
  SetInUnit(program.bench, CMD_LC_SCALE, 4400);
  program.Connect();
  EXPECT_EQ(RecCtrlInt(CTRL_qvx_device), GetParam());
  EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 60);
  EXPECT_EQ(program.bench.Parameter(CMD_TEETH2), 60);
  EXPECT_EQ(program.bench.Parameter(CMD_LC_SCALE), 4400);
  const bool canBeAsked = RecCtrlInt(CTRL_has_commands) != 0;
  EXPECT_EQ(platform::Loaded<frmWarning>() == nullptr, canBeAsked);
  if (!canBeAsked) return;
  EXPECT_EQ(Bench.Prescaler, program.bench.Parameter(CMD_PRESCALER));
  EXPECT_EQ(Config.LoadCellScale[0], 4400);
  ExpectTrueRollerSpeed(program);
}
INSTANTIATE_TEST_SUITE_P(Models, FirstConnection, testing::Range(int(DEVICE_QV1), DEVICE_QV6 + 1));

TEST(NewPc, ThatWasStartedWithoutAUnitStillLearnsItsTeeth) {
  SafetyBench program({.model = DEVICE_QV4}, WholeProgram::Fresh);
  program.Preset("TestData", "test_name", "New");
  SetInUnit(program.bench, CMD_PRESCALER, 16);
  program.bench.faults.silent = true;
  program.Start();
  SaveDynoProfile();
  program.Restart([&] { program.bench.faults.silent = false; });
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(3);
  EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 60);
  ExpectTrueRollerSpeed(program);
}

TEST(NewPc, KeepsTheTuningOfTheUnitUnlessItWasGivenItsOwn) {
  SafetyBench program({}, WholeProgram::Fresh);
  program.Preset("dyno1", "PID_TI", "0.5");
  const std::pair<int, double> tuning[] = {
      {CMD_KP, 2.5}, {CMD_AWD_KP, 3}, {CMD_ABS_MAX_ROLLER, 4000}, {CMD_RPM_FILTER, 9000}};
  for (const auto& [key, value] : tuning) SetInUnit(program.bench, key, value);
  SetInUnit(program.bench, CMD_TI, 4);
  program.Connect();
  program.Restart();
  ASSERT_TRUE(program.AwaitConnection());
  SendDynoProfileToUnit();
  program.Pass(1);
  for (const auto& [key, value] : tuning) EXPECT_EQ(program.bench.Parameter(key), value) << key;
  EXPECT_EQ(program.bench.Parameter(CMD_TI), 0.5);
}

TEST(HiddenChart, KeepsNoUnitFromConnecting) {
  SafetyBench program;
  platform::Get<frmMain>()->oGraphs->hide();
  program.Connect();
}

TEST(BenchProfile, ReachesTheUnitAfterAStart) {
  SafetyBench program;
  program.Preset("dyno1", "AWD_MODE", "1");
  program.Preset("dyno1", "load_cell_scale0", "4400");
  program.Preset("dyno1", "load_cell_zero3", "32000");
  program.Preset("menu", "ratio_mode", "2");  // a measured ratio is the vehicle's
  program.Preset("dyno1", "ratio", "3.25");
  program.Connect();
  EXPECT_EQ(program.bench.Parameter(CMD_DRIVE_MODE), WD_REAR);
  EXPECT_EQ(program.bench.Parameter(CMD_LC_SCALE), 4400);
  EXPECT_EQ(program.bench.Parameter(CMD_LC4_ZERO), 32000);
  EXPECT_EQ(program.bench.Parameter(CMD_RATIO), 3.25);
  ExpectTrueRollerSpeed(program);
}

// Whatever its firmware, and also one that can not be told.
TEST(BenchProfile, KeepsItsTeethWithASmallUnitThatHasOthers) {
  for (const int firmware : {4, 5, 6}) {
    SCOPED_TRACE(firmware);
    SafetyBench program({.model = DEVICE_QV1_PLUS, .firmware = firmware, .rollers = {.teeth = 100}});
    program.Connect();
    EXPECT_EQ(Bench.RollerTeeth[0], 100);
    if (firmware > 4) {
      EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 100);
    }
    ExpectTrueRollerSpeed(program);
  }
}

TEST(BenchProfile, ReachesAUnitThatTakesNoCommands) {
  SafetyBench program({.model = DEVICE_QV3}, WholeProgram::Fresh);
  program.Preset("TestData", "test_name", "New");
  program.Preset("dyno1", "teeth0", "60");
  program.Connect();
  EXPECT_EQ(program.bench.Parameter(CMD_PRESCALER), 16);
  ExpectTrueRollerSpeed(program);
}

TEST(BenchProfile, KeepsTheDriveModeThatItFoundWhenAnotherHadItsOwn) {
  SafetyBench program;
  program.Preset("main", "number_dynos", "2");
  program.Preset("dyno2", "AWD_MODE", "2");
  program.Connect();
  for (const auto& [profile, mode] : {std::pair{1, WD_AWD_MODE}, {0, WD_FRONT}}) {
    Q_EMIT program.Window().cmbProfiles->activated(profile);
    program.Pass(0.5);
    EXPECT_EQ(program.bench.Parameter(CMD_DRIVE_MODE), mode);
  }
}

TEST(BenchProfile, ChosenWhileConnectedLeavesTheModelAndTakesNothingAlong) {
  SafetyBench program;
  program.Preset("main", "number_dynos", "2");
  program.Preset("dyno1", "RPM_Filter", "9000");
  program.Preset("dyno1", "dyno_type", QString::number(DT_CAR_AWD_4_SENSORS));
  program.Connect();
  ASSERT_NE(program.Window().grd->Text(0, column::Teeth1 + 3), "");
  Q_EMIT program.Window().cmbProfiles->activated(1);
  EXPECT_EQ(GetUnitParameter(CMD_RPM_FILTER), 18000);
  EXPECT_EQ(program.Window().grd->Text(0, column::Teeth1 + 3), "");
  SendUnitParameter(CMD_BRAKE1, 50);
  program.Pass(0.2);
  EXPECT_NEAR(program.bench.LastValue(CMD_BRAKE1), 50, 0.1);
  EXPECT_EQ(RecCtrlInt(CTRL_qvx_device), DEVICE_QV6);

  program.Record();
  program.Pass(0.1);
  EXPECT_FALSE(program.Window().cmbProfiles->isEnabled());
  program.Pass(1);
  NextRunState(0);
  EXPECT_TRUE(program.Window().cmbProfiles->isEnabled());
}

TEST(ResendingParameters, KeepsTheInterfaceAlive) {
  SafetyBench program({.model = DEVICE_QV4});
  program.Connect();
  SetInUnit(program.bench, CMD_KP, 3);
  program.Pass(0.1);
  SetUnitParameter(CMD_KP, 2);
  double last = program.bench.Now().time, longest = 0;
  platform::Timer watch(20, [&] {
    longest = std::max(longest, program.bench.Now().time - last);
    last = program.bench.Now().time;
  });
  watch.start();
  RequestUnitConfig();
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_KP), 2);
  EXPECT_LT(longest, 0.06);
}

TEST(UnreportedParameter, IsNoNumber) {
  SafetyBench program;
  program.bench.faults.silent = true;
  program.Start();
  RecCtrl(CTRL_qvx_device, DEVICE_QV5);
  ASSERT_FALSE(HasUnitParameter(CMD_QVX_OPTIONS2) || HasUnitParameter(CMD_DRIVE_MODE));
  EXPECT_TRUE(Options2Bit0Clear());

  Config.check_CAN_brakes = 1;
  EngineControl->ChTimeout(CH_CAN_VRX1, 70);
  VrxStatusCode[0] = -2;
  VrxStatusHold[0] = 60;
  const MessageAnswers abort(Answer::Abort);
  EXPECT_FALSE(CheckVrxBeforeStart());
  VrxStatusHold[0] = 0;

  SetUnitParameter(CMD_MODE, TM_RAMP);
  RemoteButtonPressed(0x5510);
  EXPECT_EQ(GetUnitParameter(CMD_RAMP_RATE), 100);
}

TEST(NewPc, NamesItsLambdaInputsAsTheyAreScaled) {
  SafetyBench program({}, WholeProgram::Fresh);
  program.Start();
  EXPECT_EQ(EngineControl->GchKey(CH_LAMBDA1, ch_unit), "AFR");
  EXPECT_TRUE(program.Window().Find<QAction>("mnCom", 0));
}

}  // namespace
