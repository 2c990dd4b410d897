/*
 * Fills a new test with computed speeds, so that the torque and power the calculation finds can be
 * compared with values worked out beforehand. CreateSyntheticTest picks a generator; its Synthetic
 * adds the test, its header data and the roller and engine channels, and Channel objects write the
 * samples. The generators with one roller speed then start the calculation themselves, while
 * SimulateSets also writes accelerations and load cells and leaves that call out. Everything
 * addresses test 0, so the new test has to stand first in the list while it is filled.
 */
#include "app/runcontrol/synthetic_tests.h"

#include <cmath>
#include <numbers>
#include <random>

#include "app/channels/channels.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using std::numbers::pi;

constexpr double wattsPerHorsepower = 745;

static void Set(int item, const QVariant& value) {
  EngineControl->Test(0, item, value);
}

// A channel of the new test.
class Channel {
 public:
  // Adds the channel to test 0 and keeps only its index, so the test must exist before.
  Channel(int key, int length) : index(EngineControl->AddCh(0, key, length)) {}
  void operator()(int at, double value) const { EngineControl->DataMatrix(0, at, index, float(value)); }

 private:
  int index;
};

// The new test, with the speeds of rollers and engine.
struct Synthetic {
  explicit Synthetic(int length, const QString& name = "empty_test.qvx") : length(length) {
    AddTestToList(TestFolder + name);
    Tests.Text(0, column::Length, QString::number(length));
    for (int roller = 0; roller < 4; ++roller) Tests.Number(0, column::Inertia1 + roller, 5);
    Version("3.8");
    Set(TD_Full_Path, "EMPTY_TEST.qvx");
    Set(TD_PreCount, 50);
    Set(TD_LPfilter, EngineControl->LPfilter());
    Set(TD_rollers, 1);
    Set(TD_QVx_device, UnitModel());
    Tests.Number(0, column::TestMode, TM_INERTIAL);
    Tests.Number(0, column::AwdMode, AWD_NO);
    Tests.Text(0, column::DriveMode, "0");
    Tests.Number(0, column::AddLosses, 0);  // the power that is known is that at the rollers
    EngineControl->testsize(0, length);
    roller.emplace(CH_ROLLER_M, length);
    engine.emplace(CH_ENGINE, length);
  }

  static void Version(const char* version) {
    Tests.Text(0, column::ProgramVersion, version);
    Set(TD_Version, TextValue(version));
  }
  // Has to come before the first Speed, which multiplies by it: at ratio 7, 1000 rpm of the roller
  // are stored as 7000 rpm of the engine.
  void Ratio(int value) {
    ratio = value;
    Tests.Number(0, column::Ratio, value);
  }
  void Speed(int at, double rpm) const {
    (*roller)(at, rpm);
    (*engine)(at, rpm * ratio);
  }
  void Calculate() const { EngineControl->HPcalculate(0, HPC_ALL); }

  const int length;
  double ratio = 1;
  // Optional because they can be added only in the constructor's body, after the test itself.
  std::optional<Channel> roller, engine;
};

// Newton metres that speed the rollers up by so many rpm per second.
static double Torque(double acceleration) {
  // Inertia times angular acceleration, with rpm per second turned into rad/s²: at an inertia of
  // 5, 60 rpm per second give 5 * 2 * pi = 31.4 Nm. The inertia is read from test 0, so a
  // Synthetic must have been made first.
  return EngineControl->Test(0, TD_Inertia1).toDouble() * acceleration / 60 * 2 * pi;
}

// In watts: 100 Nm at 3000 rpm are 31416 W.
static double Power(double torque, double rpm) {
  return torque * rpm / 60 * 2 * pi;
}

// The torque is that at the rollers, also in tests with another ratio. Without watts the power is
// left out of the text.
static void Expect(double torque, double watts = 0) {
  QString text = "Exp TQ=" + FormatDecimals(torque, 2) + " (ratio=1)";
  if (watts > 0) text += ". Exp HP=" + FormatDecimals(watts / wattsPerHorsepower, 2);
  Tests.Text(0, column::Comments, text);
}

// From 0 to 10 rpm, never negative, so it lifts the mean speed by about 5. The generator has its
// default seed: each start of the program gives the same sequence.
static double Noise() {
  static std::mt19937 random;
  return 10 * std::uniform_real_distribution<double>(0, 1)(random);
}

static void SimulateInertialRun() {
  Synthetic test(1500);
  test.Ratio(1);
  // The step is in rpm per sample. It grows by 0.3 % a sample from 0.56 to about 1, which takes
  // some 194 samples, holds there, and shrinks from sample 300 on.
  double speed = 100, step = 0.56, highest = 0;
  for (int i = 0; i <= 500; ++i) {
    test.Speed(i, speed);
    highest = std::max(highest, Power(Torque(step * samplesPerSecond), speed));
    speed += step;
    if (i >= 300)
      step *= 0.997;
    else if (step < 1)
      step *= 1.003;
  }
  // The torque is that of the steepest step, about 1 rpm per sample. The power depends on the
  // speed as well, so its peak was tracked in the loop.
  Expect(Torque(samplesPerSecond), highest);
  // The coast slows down ever more gently, as each sample takes 0.02 % off the step.
  step = -0.2;
  for (int i = 500; i <= test.length; ++i) {
    test.Speed(i, speed);
    speed += step;
    step *= 0.9998;
  }
  test.Calculate();
}

static void SimulateRipple() {
  Synthetic test(1500);
  test.Ratio(1);
  double speed = 0;
  for (int i = 0; i <= 400; ++i) {
    // Makes the factors below frequencies: 25 and 3 cycles in every FrameRate samples, each
    // swinging by 2 rpm.
    const double turn = 2 * pi * i / FrameRate;
    test.Speed(i, speed + 2 * std::cos(25 * turn) + 2 * std::cos(3 * turn));
    speed += 2;
  }
  // Expected from the straight rise of 2 rpm per sample alone: the ripple should not show in the
  // result. The speed has reached 802 by now.
  const double torque = Torque(2 * samplesPerSecond);
  Expect(torque, Power(torque, speed));
  for (int i = 401; i < test.length; ++i, speed -= 0.1) test.Speed(i, speed);
  test.Calculate();
}

static void SimulateLoadCellTest() {
  Synthetic test(1500);
  const Channel cell(CH_LCELL1, test.length);
  test.Ratio(7);
  // Replaces the 5 from the constructor, so that the jumps between 1000 and 1500 rpm bring no
  // inertia torque into that of the load cell.
  Tests.Number(0, column::Inertia1, 0);
  Tests.Number(0, column::TestMode, TM_STEADY);
  for (int i = 0; i < test.length; ++i) {
    test.Speed(i, i > 500 && i <= 1000 ? 1500 : 1000);
    cell(i, 100);
  }
  test.Calculate();
}

static void SimulateSweep() {
  Synthetic test(500);
  test.Ratio(7);
  // The steepest point of the cosine below, halfway from 500 to 1500 rpm: its slope is 500 * pi
  // divided by the duration. Over 5 seconds that would be 314 rpm per second.
  Expect(Torque(500 * pi / (test.length * sampleTime)));
  for (int i = 0; i < test.length; ++i) test.Speed(i, 1000 - 500 * std::cos(pi * i / test.length));
  test.Calculate();
}

static void SimulateRisingAcceleration() {
  Synthetic test(500);
  test.Ratio(7);
  double speed = 1000, acceleration = 0, highest = 0;
  bool isPast = false;
  for (int i = 0; i < test.length; ++i) {
    speed += acceleration / samplesPerSecond;
    // Stays true once set, or the rollers would speed up again as soon as the coast fell below
    // 2500.
    isPast = isPast || speed > 2500;
    highest = std::max(highest, acceleration);
    acceleration = isPast ? -20 : acceleration + 1;
    test.Speed(i, speed);
  }
  Expect(Torque(highest));
  test.Calculate();
}

static void SimulateTwoHours() {
  Synthetic test(360000);
  test.Ratio(7);
  // A swing of 1000 rpm every 400 samples, around a centre that climbs from 2000 to 5600 rpm; the
  // speed stays positive throughout.
  for (int i = 0; i < test.length; ++i) test.Speed(i, 1000 * std::sin(pi * i / 200) + i / 100.0 + 2000);
  test.Calculate();
}

// Two axles or four hubs: each set has its own speed, acceleration and load cell.
static void SimulateSets(int sets, const QString& name) {
  Synthetic test(1000, name);
  const bool hubs = sets == 4;
  Synthetic::Version("4.0");
  Set(TD_Full_Path, "AWD_TEST.qvx");
  Set(TD_rollers, sets);
  if (hubs) Tests.Number(0, column::UnitModel, DEVICE_QV6);
  Tests.Number(0, column::TestMode, TM_RAMP);
  Tests.Number(0, column::AwdMode, hubs ? AWD_4_HUB : AWD_2_AWD);
  Tests.Number(0, column::DriveMode, hubs ? WD_HUB4_AWD : WD_AWD_MODE);

  constexpr int powers[] = {CH_CALC_HP1, CH_CALC_HP2, CH_CALC_HP3, CH_CALC_HP4};
  constexpr int torques[] = {CH_CALC_TQ1, CH_CALC_TQ2, CH_CALC_TQ3, CH_CALC_TQ4};
  constexpr int accelerations[] = {CH_ACCEL1, CH_ACCEL2, CH_ACCEL3, CH_ACCEL4};
  constexpr int speeds[] = {CH_ROLLER1, CH_ROLLER2, CH_ROLLER3, CH_ROLLER4};
  std::vector<Channel> acceleration, speed, cell;
  for (int i = 0; i < sets; ++i) {
    // Adding them is all that is needed: they get no samples here, so the objects are dropped at
    // once.
    for (const int key : {powers[i], torques[i]}) Channel(key, test.length);
    acceleration.emplace_back(accelerations[i], test.length);
    speed.emplace_back(speeds[i], test.length);
  }
  for (int i = 0; i < sets; ++i) cell.emplace_back(LoadCellKey(i), test.length);

  double rpm = 1000, step = 10;
  for (int at = 0; at < test.length; ++at) {
    const bool coasts = at > 400;
    // The step climbs from 10 to 10.6 and returns to about 10 by sample 400. From here on it is
    // what the coast takes off per sample.
    if (at == 401) step = 1;
    for (size_t i = 0; i < size_t(sets); ++i) {
      acceleration[i](at, step / 4);
      speed[i](at, rpm + Noise());
      // At step 10 the first cell reads 45 and that of the second axle 46, which tells the axles
      // apart; the hubs all read the same.
      cell[i](at, coasts ? -0.1 : step * 2.5 + 20 + (hubs ? 0 : double(i)));
    }
    (*test.roller)(at, rpm + Noise());
    (*test.engine)(at, rpm * 3.3);
    rpm += coasts ? -step : step;
    step += coasts ? -0.0004 : at < 200 ? 0.003 : -0.003;
  }
  // Last, when all channels have been added, as the list is made from them.
  Tests.Text(0, column::Channels, platform::FromBytes(GetTestChannelString(0)));
}

void CreateSyntheticTest(int type) {
  switch (type) {
    case 0:
      SimulateSets(2, "AWD_TEST");
      break;
    case 1:
      SimulateInertialRun();
      break;
    case 2:
      SimulateRipple();
      break;
    case 3:
      SimulateLoadCellTest();
      break;
    case 4:
      SimulateSweep();
      break;
    case 6:
      SimulateSets(4, "HUB4_TEST");
      Set(TD_Edited, 1);
      break;
    case 7:
      SimulateRisingAcceleration();
      break;
    case 8:
      SimulateTwoHours();
      break;
    // A number without a test, such as 5, adds nothing and updates nothing.
    default:
      return;
  }
  hooks::UpdateAll(type < 2 ? HPC_NONE : HPC_CHECK, 0);
}

}  // namespace app
