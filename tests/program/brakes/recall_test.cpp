#include "shared/config_exchange.h"
#include "tests/program/brakes/brake_bench.h"
#include "tests/virtualbench/orders.h"

using namespace app;
using namespace shared;

namespace {

// The values of the PC win, and the next click builds on them.
TEST(PidMonitor, ShowsAfterARecallWhatTheUnitHolds) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  program.Pass(1);
  const auto options = int(program.bench.Parameter(CMD_QVX_OPTIONS));
  program.bench.faults.silent = true;  // another PC has been here
  Order(program.bench, CMD_QVX_OPTIONS, options ^ 0x28);
  Order(program.bench, CMD_KP, 7);
  program.Pass(0.1);
  program.bench.faults.silent = false;
  program.window->findChild<QAction*>("mnRecall")->trigger();
  program.Pass(3);
  EXPECT_NEAR(std::stod(program.Shown("txtP")), program.bench.Parameter(CMD_KP), 0.01);
  EXPECT_EQ(program.bench.Parameter(CMD_QVX_OPTIONS), options);
  program.Click("chkOptions(15)");
  program.Pass(0.5);
  EXPECT_EQ(int(program.bench.Parameter(CMD_QVX_OPTIONS)), options ^ 1 << 15);
}

}  // namespace
