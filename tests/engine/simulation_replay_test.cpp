#include "engine/link/simulation_replay.h"

#include <gtest/gtest.h>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "platform/clock.h"
#include "platform/wait.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace engine;
using namespace shared;

namespace {

class Replay : public testing::Test {
 protected:
  // Place, target, throttle, latitude, longitude, relays, gear; one row per sample.
  void Course(const std::vector<std::vector<float>>& rows) {
    DynoTest& course = engine.Simulation();
    while (!course.channels.empty()) course.RemoveCh(0);
    for (int column = 0; column < static_cast<int>(rows[0].size()); ++column) {
      course.AddCh(100 + column, static_cast<int32_t>(rows.size()));
      for (int row = 0; row < static_cast<int>(rows.size()); ++row) course.DataMatrix(row, column, rows[row][column]);
    }
  }
  void Pass(double seconds) {
    platform::SkipAhead(seconds);
    platform::Wait(0.04);  // at least one step
  }
  float Sent(int key) { return engine.link->ReadCommand(static_cast<int16_t>(key)); }

  Engine engine;
  SimulationReplay& replay = *engine.replay;
};

TEST_F(Replay, FollowsTheTimeAndPauses) {
  Course({{0, 1000, 10, 40.5F, -3.5F, 3, 1}, {10, 2000, 20, 41, -3, 3, 2}, {20, 3000, 30, 42, -2, 3, 3}});
  replay.Command(1);
  Pass(5);
  EXPECT_EQ(replay.position, 1);  // the next one, not one in between
  EXPECT_NEAR(replay.time, 5e6, 0.5e6);
  EXPECT_EQ(Sent(CMD_PID_TARGET), 2000);
  EXPECT_EQ(Sent(CMD_THR1), 20);
  EXPECT_EQ(Sent(CMD_RELAYS), 3);
  EXPECT_EQ(engine.link->RecCtrl(CTRL_target_gear), 2);
  EXPECT_EQ(engine.link->LiveValue(CH_GPS_LAT), 41);
  EXPECT_EQ(engine.link->LiveValue(CH_GPS_LON), -3);

  replay.Command(-2);
  Pass(100);
  EXPECT_EQ(replay.position, 1);
  replay.Command(-2);
  replay.Command(1);  // runs already
  Pass(6);
  EXPECT_EQ(replay.position, 2);
  Pass(10);  // the end
  EXPECT_EQ(replay.position, 0);
  EXPECT_EQ(replay.time, 0);
  EXPECT_EQ(Sent(CMD_PID_TARGET), 3000);
}

TEST_F(Replay, FollowsTheDistance) {
  Course({{0, 100, 10}, {50, 200, 20}, {50, 400, 40}, {150, 600, 60}});
  engine.link->RecCtrl(CTRL_Simulation_Type, 1);
  replay.Command(1);
  engine.link->RecCtrl(CTRL_Odometer, 100);
  Pass(0);
  EXPECT_EQ(replay.position, 3);
  EXPECT_EQ(engine.link->RecCtrl(CTRL_road_A), 500);
  EXPECT_EQ(engine.link->LiveValue(CH_RD_COEF_A), 500);
  EXPECT_EQ(Sent(CMD_THR1), 50);
  EXPECT_EQ(Sent(CMD_PID_TARGET), 0);
  engine.link->RecCtrl(CTRL_Odometer, 151);
  Pass(0);
  EXPECT_EQ(engine.link->RecCtrl(CTRL_Odometer), 0);
}

TEST_F(Replay, TimeIsZeroOnlyWhileNoneRuns) {
  Course({{0, 1, 0}, {100, 2, 0}});
  replay.Command(1);
  EXPECT_GT(replay.time, 0) << "before the first step";
  Pass(5);
  replay.Command(0);
  EXPECT_EQ(replay.time, 0);
  replay.Command(1);
  EXPECT_LT(replay.time, 1e6) << "nothing is left of the last replay";
}

TEST_F(Replay, EndsWithoutACourseAndRunsForHours) {
  Course({{0, 100}});
  replay.Command(1);
  Pass(1);
  const int32_t ended = replay.time;
  EXPECT_NEAR(ended, 1e6, 0.5e6);
  Pass(1);
  EXPECT_EQ(replay.time, ended);

  Course({{0, 1, 0}, {4000, 2, 0}, {8000, 3, 0}});
  replay.Command(1);
  Pass(5000);  // longer than 32 bits count microseconds
  EXPECT_EQ(replay.position, 2);
  EXPECT_EQ(replay.time, INT32_MAX);
  replay.Command(0);
  Pass(5000);
  EXPECT_EQ(replay.position, 2);
}

}  // namespace
