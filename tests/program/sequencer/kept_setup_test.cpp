// What is done with stored tests, profiles and files, and a restart, leave the next run as the set-up showed it.
#include "app/analysis/analysis.h"
#include "app/configwindows/configwindows.h"
#include "app/configwindows/setup/config_file.h"
#include "app/mainwindow/file_commands.h"
#include "tests/program/sequencer/plain_runs.h"

using namespace app;
using namespace shared;
using plain_runs::PlainRuns;

namespace {

// A pull with another vehicle, another day and another sensor.
QString OldTest(PlainRuns& program) {
  EngineControl->AddCh(0, CH_OBD_ENGINE, 0);
  CopyChannelToTest(0, CH_OBD_ENGINE);
  ParseLossesData(0, "K 3;0.01");
  const QString path = platform::HomeFolder() + "old.qvx";
  EXPECT_TRUE(SaveTestAs(0, path));
  program.Pass(0.1);
  return path;
}

void ChooseBench(PlainRuns& program, int profile) {
  program.Window().cmbProfiles->setCurrentIndex(profile);
  Q_EMIT program.Window().cmbProfiles->activated(profile);
  program.Pass(0.5);
}

struct KeptSetup : testing::TestWithParam<std::tuple<bool, int>> {};
INSTANTIATE_TEST_SUITE_P(GaugesKept, KeptSetup,
                         testing::Combine(testing::Bool(), testing::Values(TM_RAMP, TM_INERTIAL)));

TEST_P(KeptSetup, GivesTheSameRampAndPull) {
  const auto [keepsGauges, type] = GetParam();
  PlainRuns program(keepsGauges);
  const PlainRuns::State first = program.Run(type);
  const QString old = OldTest(program), file = platform::HomeFolder() + "bench.cfg";
  const std::pair<const char*, std::function<void()>> before[] = {
      {"opened", [&] { RemoveAllTests(), OpenTestFiles(old); }},
      {"old weather corrected", [&] { StoreProperty(Tests.Id(0), column::Temperature, "41"); }},
      {"average",
       [&] {
         StoreProperty(Tests.Id(0), column::Ratio, "9");
         const AverageRequest both = {{Tests.Id(0)}, {CH_POWER, CH_TORQUE}};
         EXPECT_TRUE(BuildAveragedTest(both));
       }},
      {"other bench and back", [&] { ChooseBench(program, 1), ChooseBench(program, 0); }},
      {"exported and imported", [&] { EXPECT_TRUE(ExportConfigFile(file, true) && ImportConfigFile(file)); }},
      {"restart", [&] { program.Restart(), program.AwaitConnection(); }},
  };
  for (const auto& [name, act] : before) {
    SCOPED_TRACE(name);
    act();
    program.Rest();
    EXPECT_EQ(program.Difference(program.Run(type), first), "");
    EXPECT_LT(EngineControl->FindCh(0, CH_OBD_ENGINE), 0) << "only the opened test has that sensor";
  }
}

}  // namespace
