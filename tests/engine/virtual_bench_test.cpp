// The engine on the virtual bench: what it measures is held against what really happened there.
#include <gtest/gtest.h>

#include "engine/channel_series.h"
#include "engine/unit_param_store.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/engine/on_the_bench.h"

using namespace shared;

namespace {

class EveryModel : public testing::TestWithParam<std::pair<int, int>> {
 protected:
  static virtualbench::Options Options() { return {.model = GetParam().first, .firmware = GetParam().second}; }
};
INSTANTIATE_TEST_SUITE_P(Units, EveryModel,
                         testing::Values(std::pair(1, 4), std::pair(1, 2), std::pair(1, 5), std::pair(2, 5),
                                         std::pair(3, 4), std::pair(4, 4), std::pair(4, 5), std::pair(5, 6),
                                         std::pair(6, 6)));

TEST_P(EveryModel, ConnectsAndShowsLiveValues) {
  OnTheBench on(Options());
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  EXPECT_EQ(link.RecCtrl(CTRL_qvx_device), GetParam().first);
  EXPECT_EQ(link.RecCtrl(CTRL_vFW), GetParam().second);

  link.RecCtrl(CTRL_roller_teeth, 60);
  on.Send("R");
  on.bench.driver.Drive({{.seconds = 100, .throttle = 0.5, .gear = 2}});
  on.Pass(15);
  EXPECT_NEAR(on.frames, 750, 3);
  const virtualbench::Truth truth = on.bench.Now();
  ASSERT_GT(truth.rollerRpm, 300);
  EXPECT_NEAR(on.Live(CH_ROLLER_M), truth.rollerRpm, truth.rollerRpm * 0.01);
  EXPECT_NEAR(on.Live(CH_ENGINE), truth.engineRpm, truth.engineRpm * 0.02);
  EXPECT_GT(on.Live(CH_TERMO1), 100);
  EXPECT_EQ(on.engine.Live().header.chk_errors, 0);
  EXPECT_EQ(on.disconnections, 0);

  on.Send("S");
  on.Pass(0.1);
  const int frames = on.frames;
  on.Send("D");
  on.Pass(0.5);
  EXPECT_EQ(on.frames, frames + 1);
}

}  // namespace
