#include "app/runcontrol/run_ratio.h"

#include <random>

#include "tests/app/testfiles/recorded_tests.h"

using namespace app;
using namespace shared;

namespace {

struct RunRatio : RecordedTests {
  // Lists a run with these speeds, one for each sample.
  void Settle() {
    Record("Run");
    engine.testsize(0, int(roller.size()));
    for (int at = 0; at < engine.testsize(0); ++at) {
      engine.DataMatrix(0, at, engine.FindCh(0, CH_ROLLER_M), roller[size_t(at)]);
      engine.DataMatrix(0, at, engine.FindCh(0, CH_ENGINE), ofEngine[size_t(at)]);
    }
    SettleRunRatio();
  }

  std::vector<float> roller, ofEngine;
};

// The clutch closes in the third second, and opens in the fifteenth, before the throttle closes.
TEST_F(RunRatio, IsThatOfThePullWhateverSingleReadingsSay) {
  constexpr int closed = 150, opened = 750, end = 900;
  constexpr float ratio = 2.5F;
  std::normal_distribution<float> scatter(1, 0.01F);
  std::minstd_rand random(1);
  const std::pair<const char*, std::function<void()>> pulls[] = {
      {"a good clamp", [] {}},
      {"one that scatters",
       [&] {
         for (float& speed : ofEngine) speed *= scatter(random);
       }},
      {"a false reading", [&] { ofEngine[400] *= 2; }},
      {"tyres that spin for 0.3 s",
       [&] {
         for (int at = 400; at < 415; ++at) ofEngine[size_t(at)] *= 1.2F;
       }},
  };
  for (const auto& [name, err] : pulls) {
    SCOPED_TRACE(name);
    roller.clear(), ofEngine.clear();
    for (int at = 0; at < end; ++at) {
      roller.push_back(at < opened ? 300 + float(at) : 1050 - float(at - opened) / 5);
      ofEngine.push_back(at < closed ? 1800 : roller.back() * (at < opened ? ratio : ratio * 1.15F));
    }
    err();
    Settle();
    EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.01);
    EXPECT_NEAR(TestValue(0, TD_PreCount), closed, 10);
  }
}

// The converter of an old automatic slips the more, the harder the engine pulls against the brake.
TEST_F(RunRatio, IsThatOfTheHeldSpeed) {
  for (int at = 0; at < 500; ++at) {
    const bool isHeld = at > 100;
    roller.push_back(isHeld ? 500 : 510);
    ofEngine.push_back(roller.back() * (isHeld ? 4.6F : 4.1F));
  }
  Settle();
  EXPECT_NEAR(Tests.Number(0, column::Ratio), 4.6, 0.05);
}

}  // namespace
