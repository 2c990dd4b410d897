// An engine on its own bench: its shaft turns the rollers, and nothing between them takes power.
#include "app/reports/page/report_page.h"
#include "app/reports/preview/printer.h"
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

// Lets a virtual engine drive the rollers with nothing lost on the way, and expects wheel power
// and engine power to be one figure in the list and in the reports. With a single gear of 1 and a
// wheel as large as the roller, the rollers turn at engine speed. PullAndClose makes the one
// recording and fills program.truth; the test then holds the recorded, the reopened and the
// recalculated figures against that same truth.
struct Run OnEngineBench() {
  struct Run run = {.name = "", .bench = {.model = DEVICE_QV4}, .type = DT_ENGINE};
  run.bench.rollers = {.inertia = 1, .diameter = 0.3, .drag = 0};
  virtualbench::Vehicle& engine = run.bench.vehicle;
  engine.roughness = engine.rolling = engine.rollingPerSpeed = engine.wheelInertia = 0;
  engine.gears = {1};
  engine.efficiency = engine.slip = 1;
  engine.wheelDiameter = run.bench.rollers.diameter;
  return run;
}

// Up to its highest speed, and down again with a closed throttle, against the engine's own friction.
void PullAndClose(NumbersBench& program) {
  const auto open = [&program](double throttle) {
    program.bench.driver.Drive({{.seconds = 600, .throttle = throttle, .gear = 1}});
  };
  open(0.2);
  program.Pass(4);
  program.Record();
  open(1);
  // Only the climb is watched, so truth takes its peaks from the open throttle and nothing from
  // the closing after it.
  program.Watch([&] { return program.bench.model.EngineRpm() > 6100; });
  open(0);
  program.Pass(6);
  NextRunState(0);
  CloseResultsPopup();
}

QString Page(int kind, int number) {
  Config.report_type = int16_t(kind);
  // The range is a single page, so sheet 0 is the page asked for. The bars let a search tie a
  // label to the value right behind it.
  return ComposeReportPages(PreviewPaper(true), number, number).sheets.at(0).Texts().join('|');
}

TEST(EngineBench, TellsThePowerAtTheShaftAsThatOfTheEngineEverywhere) {
  const struct Run run = OnEngineBench();
  NumbersBench program(run);
  program.Connect();
  PullAndClose(program);
  Config.show_losses_chart = 1;
  Config.print_data_page = DataOnOwnPage;
  const auto check = [&](const char* when) {
    SCOPED_TRACE(when);
    const NumbersBench::Figures listed = NumbersBench::Listed();
    EXPECT_NEAR(listed.wheelPower, program.truth.wheelPower, program.truth.wheelPower * 0.02);
    EXPECT_EQ(listed.enginePower, listed.wheelPower);
    EXPECT_NEAR(listed.torque, program.truth.torque, program.truth.torque * 0.02);
    // The first word of a cell like "95.1 (95.1) / ..." is the wheel power; the pages must print
    // the same digits.
    const std::string power = Tests.Text(0, column::PeakPower).section(' ', 0, 0).toStdString() + " HP|";
    EXPECT_THAT(Page(SummaryReport, 1).toStdString(),
                testing::AllOf(testing::HasSubstr("|Engine Power|" + power), testing::HasSubstr("|Losses (eng) |-|")));
    EXPECT_THAT(Page(StandardReport, 2).toStdString(),
                testing::AllOf(testing::HasSubstr("|EHP|"),
                               testing::HasSubstr("|Power|" + power + "Losses|-|Engine Power|" + power)));
  };
  check("recorded");
  // Read while the test is still listed, as the removal below empties the list.
  const QString path = Tests.Text(0, column::Path);
  SaveTest(0);
  RemoveAllTests();
  OpenTestFiles(path);
  check("reopened");
  program.Window().UpdateAll(HPC_ALL, -1);
  check("recalculated");
}

}  // namespace
