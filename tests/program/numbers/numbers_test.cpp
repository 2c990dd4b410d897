// What a run lists and saves is what the vehicle delivered, whatever the bench.
#include "tests/program/numbers/numbers_bench.h"

using namespace app;
using namespace shared;

namespace {

void ExpectTrue(const NumbersBench::Figures& shown, const NumbersBench::Figures& truth) {
  const auto near = [](double value, double expected, const char* what) {
    EXPECT_NEAR(value, expected, expected * 0.02) << what;
  };
  near(shown.wheelPower, truth.wheelPower, "wheel power");
  near(shown.rollerRpm, truth.rollerRpm, "roller speed");
  near(shown.speed, truth.speed, "vehicle speed");
}

class Numbers : public testing::TestWithParam<Run> {};

TEST_P(Numbers, AreThoseOfTheVehicleListedAndSavedAndAfterARestart) {
  NumbersBench program(GetParam());
  const auto check = [&](const char* when) {
    SCOPED_TRACE(when);
    program.Connect();
    program.Drive();
    ExpectTrue(NumbersBench::Listed(), program.truth);
    const QString path = Tests.Text(0, column::Path);
    RemoveAllTests();
    OpenTestFiles(path);
    ASSERT_EQ(Tests.Count(), 1);
    SCOPED_TRACE("in its file");
    ExpectTrue(NumbersBench::Listed(), program.truth);
    RemoveAllTests();
  };
  check("at first");
  program.Restart();
  check("after a restart");
}

const Run runs[] = {
    {"FrontAxle", Unlike(DEVICE_QV6)},
    {"FrontHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB2_FRONT},
    {"SmallUnit", Unlike(DEVICE_QV4)},
    {"TwoAxleUnitFront", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_FRONT},
};
INSTANTIATE_TEST_SUITE_P(Runs, Numbers, testing::ValuesIn(runs),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
