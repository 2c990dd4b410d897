// A unit and a program that lose each other while somebody has the bench agree afterwards as at any connection.
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

// A bench that is connected from its construction on, with the means to bring it to rest and to
// compare what unit and program hold.
struct TakenBench : NumbersBench {
  explicit TakenBench(const Run& run) : NumbersBench(run) { Connect(); }

  void Rest() {
    bench.driver.Stop();
    // Standing, linked and released must all be true together. A snapshot taken earlier would show
    // the rest of a run as a difference.
    EXPECT_TRUE(Await([&] { return bench.model.Stands() && UnitConnected && !IsBenchTaken(); }, 60));
    Pass(3);
  }

  // All that unit and program hold and no run has ordered.
  std::map<std::string, double> Held() const {
    std::map<std::string, double> held;
    for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
      // These four keys are ordered by runs and differ afterwards for good reason, so they would
      // hide the differences that matter.
      if (std::ranges::count(std::array{CMD_PID_TARGET, CMD_MIN_RPM, CMD_MAX_RPM, CMD_RAMP_RATE}, key) > 0) continue;
      // Both sides are written down under their own names, so a failure tells whether the unit or
      // the program went astray.
      held["unit " + std::to_string(key)] = bench.Parameter(key);
      held["program " + std::to_string(key)] = GetUnitParameter(key);
    }
    held["ratio"] = Bench.GearRatio;
    held["ratio of the engine"] = RecCtrl(CTRL_fixed_ratio);
    held["stored ratio"] = platform::Settings().Get(settingsOwner, "dyno1", "ratio").toDouble();
    held["drive mode"] = Config.DriveMode;
    held["axles"] = TestValue(TEST_GRD, TD_AWD_mode);
    held["rollers"] = TestValue(TEST_GRD, TD_rollers_array);
    held["channels"] = double(ChannelListText.size());
    return held;
  }
};

// Who has the bench gives full throttle in third gear, and is held at 3000 rpm.
void RunSteady(TakenBench& program) {
  ChooseKind(program, TM_STEADY);
  // The target must be the speed that AwaitHold waits for, which takes the hold as reached above
  // 2900 rpm.
  OpenTestSetup()->TakeSteadyTarget(3000);
  program.bench.driver.Hold();
  NextRunState(0);
  EXPECT_TRUE(program.AwaitState(WM_RECORD, 40));
}
void PlayScriptWithARatio(TakenBench& program) {
  const QString script = platform::HomeFolder() + "ratio.seq";
  // The script works with 0.73 of the true ratio, so an engine at 3000 rpm counts as 3000 * 0.73 =
  // 2190, the REF below. The driver is thus held at the same true speed as in RunSteady, but by
  // another ratio.
  const QByteArray ratio = QByteArray::number(program.bench.model.Ratio(3) * 0.73);
  platform::WriteFile(script, "RATIO = " + ratio + "\nREF = 2190\nMODE = S\nTIME = 99\n");
  program.bench.driver.Hold();
  SequencerSettings.FileName_seq = script;
  StartSequencer(SEQ_SCRIPT);
}
void AwaitHold(TakenBench& program) {
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 2900; }, 40));
  program.Pass(3);
}

void SwitchOff(TakenBench& program) {
  program.bench.Unplug();
  // Five seconds without the unit, enough for the bench to count as free again.
  program.Pass(5);
  EXPECT_FALSE(IsBenchTaken()) << "nobody knows of a brake without its unit";
  // The unit restarts while it is unplugged, so it comes back without its earlier state. In
  // PullThePlug it runs on and keeps that state.
  program.bench.Restart();
  program.bench.Plug();
}
void PullThePlug(TakenBench& program) {
  program.bench.Unplug();
  program.Pass(5);
  program.bench.Plug();
}
const std::pair<const char*, void (*)(TakenBench&)> ways[] = {
    {"unit restarted", [](TakenBench& program) { program.bench.Restart(); }},
    {"program restarted", [](TakenBench& program) { program.Restart(); }},
    {"unplugged and plugged", PullThePlug},
    {"switched off and on", SwitchOff}};

std::string Differences(const std::map<std::string, double>& now, const std::map<std::string, double>& usual) {
  std::ostringstream text;
  for (const auto& [name, value] : now) {
    // Both maps come from Held and have the same names; at() would throw for one that is missing.
    // An empty text means agreement, otherwise the text names each value that is off by more than
    // 0.01.
    if (std::abs(value - usual.at(name)) > 0.01) text << name << ": " << value << " for " << usual.at(name) << ", ";
  }
  return text.str();
}

virtualbench::Options On(virtualbench::Axles driven, virtualbench::Options options) {
  options = Holding(options);
  options.driven = driven;
  return options;
}

// The function brings the bench into the hands of a driver, and the name becomes part of the name
// of the test.
struct Holder {
  const char* name;
  void (*holds)(TakenBench&);
};
class TakenBenches : public testing::TestWithParam<std::tuple<Run, Holder>> {};

TEST_P(TakenBenches, AreMatchedAsAtAnyConnection) {
  const auto& [run, holder] = GetParam();
  TakenBench program(run);
  // The yardstick is taken after a plain restart and a rest, before anyone has had the bench.
  program.bench.Restart();
  program.Pass(3);
  program.Rest();
  const auto usual = program.Held();
  // The ways follow each other on one program, so each turn has to end at rest, with an empty list
  // and the usual values, or the next would inherit its faults.
  for (const auto& [name, connect] : ways) {
    SCOPED_TRACE(name);
    holder.holds(program);
    AwaitHold(program);
    // With a script, this happens while its ratio is in force. If that ratio were written, the
    // stored ratio in Held would differ from the usual one.
    SaveDynoProfile();  // as a gain does that is typed
    connect(program);
    EXPECT_TRUE(program.AwaitConnection());
    program.Pass(1.5);  // the brake may have been off
    // An engine that has got faster in the meantime is measured from where it is: from 3200 rpm it
    // may reach 3520, from 3000 or less 3300. The wait below should run out, for more speed means
    // that the brake did not take hold again.
    const double rpm = std::max(program.bench.Now().engineRpm, 3000.0);
    EXPECT_FALSE(program.Await([&] { return program.bench.Now().engineRpm > rpm * 1.1; }, 5));
    program.Rest();
    EXPECT_EQ(Differences(program.Held(), usual), "");
    RemoveAllTests();
    // Equal values are not enough: a pull must also measure the true wheel power to within 3
    // percent.
    ChooseKind(program, TM_INERTIAL);
    program.truth = {};
    program.Pull(false);
    EXPECT_NEAR(program.Listed().wheelPower, program.truth.wheelPower, program.truth.wheelPower * 0.03);
  }
}

using virtualbench::Axles;
const Run benches[] = {
    {"OneAxle", On(Axles::Front, Unlike(DEVICE_QV6)), DT_CAR_SINGLE_AXLE, WD_FRONT, {}, nullptr, true},
    {"RearAxle", On(Axles::Rear, Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_REAR, {}, nullptr, true},
    {"TwoAxles", On(Axles::Both, Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_AWD_MODE, {}, nullptr, true},
    {"Hubs", On(Axles::Both, Unlike(DEVICE_QV6, 0.6)), DT_CAR_HUB4, WD_HUB4_AWD, {}, nullptr, true}};
const Holder holders[] = {{"Run", RunSteady}, {"Script", PlayScriptWithARatio}};
// Four benches with two holders each make eight tests.
INSTANTIATE_TEST_SUITE_P(All, TakenBenches, testing::Combine(testing::ValuesIn(benches), testing::ValuesIn(holders)),
                         [](const auto& info) {
                           // Googletest needs a unique name for each, here such as OneAxleRun or
                           // HubsScript.
                           return std::string(std::get<0>(info.param).name) + std::get<1>(info.param).name;
                         });

// The brake still holds him by the ratio of a script.
TEST(RunOfAHeldDriver, GoesByTheRatioOfTheSetUp) {
  const std::pair<const char*, void (*)(TakenBench&)> ends[] = {
      {"script stopped", [](TakenBench&) { HandleEscape(true); }},
      {"program restarted", [](TakenBench& program) { program.Restart(); }}};
  TakenBench program(benches[0]);
  for (const auto& [name, end] : ends) {
    SCOPED_TRACE(name);
    PlayScriptWithARatio(program);
    AwaitHold(program);
    end(program);
    EXPECT_TRUE(program.AwaitConnection());
    program.Pass(3);
    // The script's target of 2190 belongs to its own ratio. Taken over unconverted with the ratio
    // of the setup, it would pull the engine down to 2190 instead of holding it at 3000.
    EXPECT_NEAR(program.bench.Now().engineRpm, 3000, 30);
    SendByHand(CMD_PID_TARGET, 2600);
    program.Pass(8);
    // By the ratio of the script, an order of 2600 would hold the engine at 2600 / 0.73, about
    // 3560 rpm.
    EXPECT_NEAR(program.bench.Now().engineRpm, 2600, 30);
    RunSteady(program);
    program.Pass(2);
    EXPECT_NEAR(program.bench.Now().engineRpm, 3000, 30);
    HandleEscape(true);
    program.Rest();
  }
}

TEST(VehicleThatHasStopped, IsNotHeldWhenItsUnitIsBack) {
  TakenBench program(benches[0]);
  RunSteady(program);
  AwaitHold(program);
  program.bench.Unplug();
  // The vehicle comes to rest while the unit is away, so the program cannot have seen it stop.
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
  program.bench.Restart();
  program.bench.Plug();
  // The wait is meant to fail: the mode of the unit may not rise above 0 in the 8 s after it is
  // back.
  EXPECT_FALSE(program.Await([&] { return program.bench.Parameter(CMD_MODE) > 0; }, 8));
}

}  // namespace
