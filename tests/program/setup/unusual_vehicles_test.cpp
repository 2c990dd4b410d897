// Vehicles whose engine does not follow the rollers by the ratio of a gear, or whose engine speed comes too late to
// show it. Their runs begin, hold and end where the set-up says, and list what the rollers were given.
#include "tests/program/numbers/numbers_bench.h"
#include "tests/program/setup/setup_bench.h"
#include "tests/virtualbench/vehicles.h"

using namespace app;
using namespace shared;

namespace {

enum class KindOfRun { ByHand, Inertial, Steady, Ramp };

struct Unusual {
  virtualbench::Vehicle vehicle;
  int source, gear;
  const char* unit;              // of the speeds typed in the set-up
  double lowest, highest, held;  // in that unit
  int formerGear = gear;         // of the pull before
};

class UnusualRun : WholeProgram, Hands {
 public:
  UnusualRun(const Unusual& driven, KindOfRun run)
      : WholeProgram({.vehicle = driven.vehicle, .sparks = driven.source == RM_USE_CLAMP ? 1.0 : 0}, Fresh),
        driven(driven),
        run(run) {
    Preset("modes", "OpenThrottle", "0");  // the driver has it
    Start();
    EXPECT_TRUE(AwaitConnection());
    adapter.start();
    Pass(1.6);
    Press(Qt::Key_F5);
    window = platform::Loaded<frmTestData>();
    Pass(1);
    Click(platform::At("optRatioMode", driven.source));
    bench.driver.Pull(driven.formerGear);
    Await([this] { return bench.driver.Stops(); });
    Rest();
    SetUp();
  }

  void Drive(bool waits) {
    Press(Qt::Key_F5);
    Pass(0.2);
    if (waits) bench.driver.GetReady(driven.gear), Pass(5);
    run == KindOfRun::Steady || run == KindOfRun::Ramp ? bench.driver.Hold(driven.gear)
                                                       : bench.driver.Pull(driven.gear);
    ASSERT_TRUE(Await([] { return IsRecording(); }, 30));
    Await([this] { return Note(), !IsRecording() || bench.driver.Coasts(); }, run == KindOfRun::Steady ? 8 : 60);
    const virtualbench::Truth now = bench.Now();
    if (run == KindOfRun::Steady) Expect("holds", driven.held, now.rollerRpm, now.engineRpm);
    if (HasLimits()) Expect("ends", driven.highest, now.rollerRpm, now.engineRpm);
    if (IsRecording()) Press(Qt::Key_F5);
    Rest();
    JudgeTest();
  }

 private:
  bool HasLimits() const { return run == KindOfRun::Inertial || run == KindOfRun::Ramp; }
  void Rest() {
    CloseResultsPopup();
    bench.driver.Stop();
    EXPECT_TRUE(Await([this] { return bench.model.Stands() && !IsRecording(); }));
    Pass(1);
  }
  void SetUp() {
    const auto enter = [this](const char* name, double speed) {
      Type(QString(name).replace('*', driven.unit), QString::number(speed));
    };
    Click(platform::At("optTestType", run == KindOfRun::Steady ? TM_STEADY
                                      : run == KindOfRun::Ramp ? TM_RAMP
                                                               : TM_INERTIAL));
    if (run == KindOfRun::Steady) enter("txtSteady*", driven.held);
    if (run == KindOfRun::Inertial) Click("chkAutomaticStart"), Click("chkAutomaticStop");
    if (HasLimits()) {
      enter("txtRamp*_ini", driven.lowest);
      enter("txtRamp*_end", driven.highest);
      Click(platform::At("optStopMode", SM_STOP_HIGHER));
    }
    Pass(0.6);
  }

  // The most that he gives in the gear of the test.
  void Note() {
    if (!IsRecording() || bench.model.throttle < 1 || bench.model.gear != driven.gear) return;
    const virtualbench::Truth now = bench.Now();
    power = std::max(power, now.wheelPower);
    torque = std::max(torque, now.wheelPower / (now.rollerRpm * M_PI / 30));
  }

  // With an open converter the engine has two speeds: its own, and the one that its gear alone would make.
  void Expect(const char* what, double wanted, double rollerRpm, double engineRpm) {
    const bool isRoad = driven.unit == std::string("Speed");
    const double found = rollerRpm * (isRoad ? bench.model.Diameter() * M_PI * 0.06 : bench.model.Ratio(driven.gear));
    const double sampling = what == std::string("begins") ? 0.05 : 0;  // that it gains until the next sample
    EXPECT_LT(found, wanted * (1.03 + sampling)) << what;
    if (run == KindOfRun::ByHand) return;
    EXPECT_GT(isRoad ? found : std::max(found, engineRpm), wanted * 0.97) << what;
  }
  void JudgeTest() {
    const int first = ToLong(TestValue(0, TD_PreCount)) + 1;
    const auto begun = [&](int key) { return EngineControl->DataMatrix(0, first, EngineControl->FindCh(0, key)); };
    Expect("begins", run == KindOfRun::Steady ? driven.held : driven.lowest, begun(CH_ROLLER_M), begun(CH_ENGINE));
    const NumbersBench::Figures listed = NumbersBench::Listed();
    EXPECT_NEAR(listed.wheelPower, power, power * 0.03);
    const double fromStandstill = run == KindOfRun::ByHand ? 0.12 : 0.05;  // the filters flatten its first moment
    EXPECT_NEAR(listed.torque * Tests.Number(0, column::Ratio), torque, torque * fromStandstill) << "at the rollers";
  }

  const Unusual driven;
  const KindOfRun run;
  double power = 0, torque = 0;  // W, N·m at the rollers
  MessageAnswers messages;
  platform::Timer adapter{20, [this] {
                            if (driven.source != RM_OBDII_KLN) return;
                            EngineControl->GchKey(CH_OBD_ENGINE, ch_available, int(AVAIL_HW));
                            EngineControl->ChValue(CH_OBD_ENGINE, float(bench.model.ObdRpm()));
                          }};
};

// Up from standstill after Start, at once or with a rest in the gear of the test.
void Try(const Unusual& vehicle) {
  constexpr const char* names[] = {"by hand", "inertial", "steady", "ramp"};
  for (const KindOfRun kind : {KindOfRun::ByHand, KindOfRun::Inertial, KindOfRun::Steady, KindOfRun::Ramp}) {
    for (const bool waits : {false, true}) {
      SCOPED_TRACE(testing::Message() << names[int(kind)] << (waits ? ", waits in his gear" : ", up at once"));
      UnusualRun(vehicle, kind).Drive(waits);
    }
  }
}

TEST(UnusualVehicle, MayHaveAVariator) {
  Try({Scooter(), RM_USE_CLAMP, 1, "Speed", 25, 70, 50});
}

TEST(UnusualVehicle, MayHaveAnOpenConverter) {
  Try({CarWithOpenConverter(), RM_USE_CLAMP, 3, "RPM", 2500, 5000, 3500});
}

TEST(UnusualVehicle, MayTellItsEngineSpeedLate) {
  for (const int formerGear : {3, 4, 2}) {
    SCOPED_TRACE(formerGear);
    Try({CarWithSlowDiagnostics(), RM_OBDII_KLN, 3, "RPM", 2500, 5000, 3500, formerGear});
  }
}

}  // namespace
