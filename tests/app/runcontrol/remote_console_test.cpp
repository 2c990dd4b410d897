/*
 * Feeds codes of the remote console to the program and checks where they end up: in the target of
 * the unit's mode, in a window that takes console buttons, or in the state of the run. Press()
 * moves the clock on by 0.6 s first, because a code within half a second of the last one does not
 * count. The last test follows the commands of ReleaseDynoControls to a connected bench.
 */
#include "tests/app/runcontrol/run_bench.h"

using namespace app;
using platform::Get, platform::Loaded;
using namespace shared;

namespace {

// The effect of menuOrMinus depends on what is in front: it opens frmRemotePopup where no window
// takes the buttons, and counts as Minus in a console menu window.
constexpr int minus = 21808, plus = 21776, menu = 21792, escape = 21763, menuOrMinus = 21772;

void Press(int code) {
  platform::SkipAhead(0.6);
  RemoteButtonPressed(code);
}

TEST(RemoteConsole, StepsTheTargetOfTheUnitsMode) {
  // One step up remains: 2000 becomes 2500, 300 becomes 400. The brake shows the upper limit: 98
  // plus 5 stops at 100, stays there, and minus 5 gives 95. In the last two modes the buttons
  // leave the target alone.
  const struct {
    int mode, key;
    float before, after;  // two presses of plus and one of minus
  } cases[] = {{TM_STEADY, CMD_PID_TARGET, 2000, 2500},
               {TM_RAMP, CMD_RAMP_RATE, 300, 400},
               {TM_BRAKE, CMD_BRAKE1, 98, 95},
               {TM_TORQUE, CMD_TQ_DEMAND, 50, 60},
               {TM_INERTIAL, CMD_PID_TARGET, 2000, 2000},
               {TM_ROAD_SIMUL, CMD_PID_TARGET, 2000, 2000}};
  for (const auto& [mode, key, before, after] : cases) {
    RunBench on;
    Config.PidRpmStep = 0;
    SetUnitParameter(CMD_MODE, float(mode));
    SetUnitParameter(key, before);
    for (const int code : {plus, plus, minus}) Press(code);
    EXPECT_EQ(after, GetUnitParameter(key)) << mode;
  }
}

TEST(RemoteConsole, StepsEveryBrakeInUse) {
  for (const bool hubs : {false, true}) {
    RunBench on;
    FourHubUnit = hubs;
    SetUnitParameter(CMD_MODE, TM_BRAKE);
    // Only the first brake gets a value. The others must end at 15 as well and not at 5, so they
    // follow the first instead of being stepped on their own.
    SetUnitParameter(CMD_BRAKE1, 10);
    Press(plus);
    for (const int brake : {CMD_BRAKE1, CMD_BRAKE2}) EXPECT_EQ(on.control.ReadCommand(brake), 15);
    for (const int brake : {CMD_BRAKE3, CMD_BRAKE4}) EXPECT_EQ(on.control.ReadCommand(brake), hubs ? 15 : 0);
  }
  // The flag is global and would otherwise stay set for later tests.
  FourHubUnit = false;
}

TEST(RemoteConsole, LowersABrakeToNothingAtMost) {
  RunBench on;
  SetUnitParameter(CMD_MODE, TM_BRAKE);
  // A step is 5, so 3 would become -2 without the lower limit.
  SetUnitParameter(CMD_BRAKE1, 3);
  Press(minus);
  EXPECT_EQ(0, on.control.ReadCommand(CMD_BRAKE1));
}

TEST(RemoteConsole, CountsOncePerHalfSecond) {
  RunBench on;
  SetUnitParameter(CMD_MODE, TM_BRAKE);
  SetUnitParameter(CMD_BRAKE1, 10);
  Press(plus);
  // At 0.4 s the second code is too early, and the brake stays at 15 instead of going to 20.
  platform::SkipAhead(0.4);
  RemoteButtonPressed(plus);
  EXPECT_EQ(15, GetUnitParameter(CMD_BRAKE1));
}

TEST(RemoteConsole, DrivesTheWindowInFront) {
  RunBench on;
  UnitConnected = true;
  for (const int code : {menu, menuOrMinus}) {
    Press(code);
    ASSERT_TRUE(platform::LoadedForm("frmRemotePopup"));
    platform::LoadedForm("frmRemotePopup")->close();
  }
  const auto id = [](ConsoleButton button) { return int(button); };
  {
    ConsoleForm<ConsoleMenuWindow> options;
    RemoteButtonStart();
    for (const int code : {menu, menuOrMinus, minus, plus}) Press(code);
    EXPECT_EQ((QList<int>{id(ConsoleButton::Start), id(ConsoleButton::Menu), id(ConsoleButton::Minus),
                          id(ConsoleButton::Minus), id(ConsoleButton::Plus)}),
              options.pressed);
    options.close();
  }
  {
    ConsoleForm<LoadCellWindow> wizard;
    RemoteButtonStart();
    for (const int code : {menu, minus}) Press(code);
    EXPECT_EQ((QList<int>{id(ConsoleButton::Start), id(ConsoleButton::Menu), id(ConsoleButton::Minus)}),
              wizard.pressed);
    Press(escape);
    EXPECT_FALSE(wizard.IsLoaded());
  }
  // While this window is open it takes Start for itself and the run stays idle. Once it is closed,
  // the same button opens the gauges.
  ConsoleForm<RatioWindow> ratio;
  RemoteButtonStart();
  EXPECT_EQ(QList<int>{id(ConsoleButton::Start)}, ratio.pressed);
  EXPECT_EQ(WM_IDLE, RunState());
  Press(escape);
  EXPECT_FALSE(ratio.IsLoaded());
  RemoteButtonStart();
  EXPECT_EQ(WM_GAUGES, RunState());
}

TEST(RemoteConsole, EscapeTakesARunBackFromTheStartLights) {
  RunBench on;
  // With this setting Esc on the console is ignored and the lights stay; with 0 it takes the run
  // back to the gauges.
  Config.left_remote_button = 1;
  RunState(WM_RED);
  Press(escape);
  EXPECT_TRUE(Loaded<frmSemaphore>());
  Config.left_remote_button = 0;
  Press(escape);
  platform::RunEvents();
  EXPECT_EQ(WM_GAUGES, RunState());
}

// Whatever is being loaded, and though the port is closed right after.
TEST(SafeState, ReachesTheBenchInOrder) {
  for (const bool all : {false, true}) {
    RunBench on;
    ASSERT_TRUE(on.Connect());
    SequencerState.stop_engine = SequencerState.stop_air_speed = all;
    RequestRelayState(RELAY_IGNITION, true);
    for (const int key : {CMD_THR1, CMD_BRAKE1, CMD_BRAKE2, CMD_AIR_SPEED_TEST}) SendUnitParameter(key, 50);
    on.Pass(1);
    const size_t before = on.bench.Log().size();
    // The commands must go out even while this flag is set, and must already be on their way when
    // the port is closed right after.
    MainWindowLoading() = true;
    ReleaseDynoControls();
    MainWindowLoading() = false;
    on.control.PortClose();
    on.Pass(1);
    QList<int> keys;
    for (size_t i = before; i < on.bench.Log().size(); ++i) {
      if (on.bench.Log()[i].key != 0) keys += on.bench.Log()[i].key;
    }
    const QList<int> least{CMD_THR1, CMD_BRAKE1, CMD_BRAKE2};
    // The order counts as well as the values: the throttle goes to 0 before the brakes are freed.
    // If engine and fan are to stop too, the relays come first and the fan goes between throttle
    // and brakes.
    EXPECT_EQ(all ? QList<int>({CMD_RELAYS, CMD_THR1, CMD_AIR_SPEED_TEST, CMD_BRAKE1, CMD_BRAKE2}) : least, keys);
    for (const int key : least) EXPECT_EQ(0, on.bench.Parameter(key));
  }
}

}  // namespace
