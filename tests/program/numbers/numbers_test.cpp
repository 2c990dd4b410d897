// What a run lists and saves is what the vehicle delivered, whatever the bench.
#include "tests/program/numbers/kinds_of_run.h"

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

const Run::Presets steps = {{"enables", "Sequencer", "1"},
                            {"step_test", "step_list_RPM", "3000|4000|5000|"},
                            {"step_test", "min_RPM", "3000"},
                            {"step_test", "rpm_threshold", "60"}};
const Run runs[] = {
    {"FrontAxle", Unlike(DEVICE_QV6)},
    {"FrontHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB2_FRONT},
    {"SmallUnit", Unlike(DEVICE_QV4)},
    {"TwoAxleUnitFront", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_FRONT},
    {"Steps", Holding(Unlike(DEVICE_QV6)), DT_CAR_SINGLE_AXLE, WD_FRONT, steps, StepThroughSpeeds, true},
};
INSTANTIATE_TEST_SUITE_P(Runs, Numbers, testing::ValuesIn(runs),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
