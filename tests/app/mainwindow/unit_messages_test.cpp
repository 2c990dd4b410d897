// What the unit says of itself, and what the main window makes of it.
#include "app/mainwindow/main_status.h"
#include "platform/clock.h"
#include "platform/wait.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"
#include "tests/app/mainwindow/opened_window.h"
#include "tests/support/pump.h"

using namespace app;
using namespace shared;

namespace {

// Adds short ways to read and set the engine's values and to read a panel of the status bar. Tests
// hand lines straight to the parser.
struct UnitMessages : OpenedWindow {
  static double Item(int item) { return EngineControl->RecCtrl(item); }
  static void Item(int item, double value) { EngineControl->RecCtrl(item, float(value)); }
  QString Panel(const char* key) const { return window.estado->Text(key); }
};

TEST_F(UnitMessages, TellRateAndClock) {
  const struct {
    const char* line;
    double rate, clock;
  } cases[] = {
      {"%F-100", 10, 921600},  // two digits count
      {"%F-5", 5, 921600},       {"%F-", 50, 921600}, {"%X-3", 50, 2500000},
      {"%X-2", 50, 2 * 921600.}, {"%X-", 50, 921600},
  };
  for (const auto& [line, rate, clock] : cases) {
    // Set back for each line, so that no case depends on the one before. That is why "%X-" gives
    // 921600 here: it leaves the clock alone.
    FrameRate = 50;
    UnitClockFrequency = 921600;
    ParseUnitMessage(line);
    EXPECT_EQ(FrameRate, rate) << line;
    EXPECT_EQ(UnitClockFrequency, clock) << line;
  }
}

TEST_F(UnitMessages, TellSisterModelsApartByTheLoadCell) {
  const struct {
    const char* line;
    const char* channels;
    int before, model;
    bool hasHubs;
  } cases[] = {
      {"%QV-2", "$0I", 1, 3, false},
      {"%QV-2", "$0", 1, 1, false},
      {"%QV-5", "$0I", 5, 5, false},
      {"%QV-6", "$0I", 6, 6, true},
  };
  for (const auto& [line, channels, before, model, hasHubs] : cases) {
    Config.AvailableChannelKeys = channels;
    // Starts as true, so that a model without hubs has to clear it.
    FourHubUnit = true;
    Item(CTRL_qvx_device, before);
    Item(CTRL_vFW, 0);
    ParseUnitMessage(line);
    EXPECT_EQ(Item(CTRL_qvx_device), model) << line << channels;
    EXPECT_EQ(FourHubUnit, hasHubs) << line;
    // Character 4 is the digit of the model. For 2 the firmware takes the model that was worked
    // out, 3 or 1; otherwise it takes the digit itself, such as 5 for "%QV-5".
    EXPECT_EQ(Item(CTRL_vFW), line[4] == '2' ? model : line[4] - '0') << line;
  }
}

TEST_F(UnitMessages, CanStandBehindThreeFields) {
  FourHubUnit = false;
  // Only two fields stand before the message here, so it is not recognised.
  ParseUnitMessage("%K-1|2|%HUB4|");
  EXPECT_FALSE(FourHubUnit);
  ParseUnitMessage("%K-1|2|3|%HUB4");
  EXPECT_TRUE(FourHubUnit);
}

TEST_F(UnitMessages, ListChannelsWhenAsked) {
  const auto offered = [](int key) { return EngineControl->GchKey(key, ch_available).toInt() != 0; };
  constexpr int dollar = '$';
  ChannelListDeadline.Clear();
  ParseUnitMessage("$0J");
  EXPECT_TRUE(ChannelListReceived && offered(CH_ROLLER_M) && offered(CH_LAMBDA1));
  EXPECT_FALSE(offered(dollar));
  // The damaged character makes the program drop the whole line. Were it read as a list, the
  // missing J would have taken the lambda channel away, as the next line does.
  ParseUnitMessage(QString("$0") + QChar(5));  // spoilt on its way
  EXPECT_TRUE(offered(CH_LAMBDA1));
  ParseUnitMessage("$0");
  EXPECT_FALSE(offered(CH_LAMBDA1));
  platform::SkipAhead(61);
  // The time for lists is over, so this one changes nothing until the deadline is cleared.
  ParseUnitMessage("$0J");
  EXPECT_FALSE(offered(CH_LAMBDA1));
  ChannelListDeadline.Clear();
  ParseUnitMessage("$0J");
  EXPECT_TRUE(offered(CH_LAMBDA1));

  // A test that was opened before the unit answered keeps its channels in the list.
  AddTestToList("stored");
  EngineControl->AddCh(0, CH_LAMBDA1, 100);
  ParseUnitMessage("$0");
  // The unit no longer offers the channel, but the stored test uses it, so it is marked AVAIL_SW
  // instead of disappearing.
  EXPECT_EQ(EngineControl->GchKey(CH_LAMBDA1, ch_available).toInt(), AVAIL_SW);
}

TEST_F(UnitMessages, NameTheUnitInTheStatusBar) {
  const struct {
    int model, firmware;
    const char* name;
  } cases[] = {{0, 0, " (QV?)"}, {3, 7, " (QV3 v7)"}, {2, 4, " (VI1+ v4)"}, {5, 7, " (QV5)"}};
  // Set once for all cases; only model and firmware change the name after it.
  ConnectionState = LINK_STOPPED;
  for (const auto& [model, firmware, name] : cases) {
    Item(CTRL_qvx_device, model);
    Item(CTRL_vFW, firmware);
    UpdateConnectionStatus(true);
    EXPECT_EQ(Panel("connect"), LangText(texts::Connected) + name);
  }
  ConnectionState = LINK_DOWN;
  UpdateConnectionStatus(false);
  EXPECT_EQ(Panel("connect"), LangText(texts::Disconnected));
}

TEST_F(UnitMessages, ReachTheOtherWindowsWithinTheirLimits) {
  const struct {
    int key;
    float value, passedOn;
  } cases[] = {{CMD_RELAYS, 300, 0},     {CMD_BRAKE1, 150, 100}, {CMD_BRAKE1, -1, 0},
               {CMD_PID_TARGET, -20, 0}, {CMD_MODE, 12, 0},      {CMD_KP, 500, 500}};
  // Copies each case, because ShowUnitParameter writes the limited value back into its argument.
  // KP has no such limit at 500 and passes unchanged.
  for (auto [key, value, passedOn] : cases) {
    ShowUnitParameter(key, value);
    EXPECT_EQ(value, passedOn) << key;
  }
}

TEST_F(UnitMessages, ShowTheTargetOnceASecondButAModeAtOnce) {
  const auto tell = [](int key, float value) { ShowUnitParameter(key, value); };
  // Takes the value by copy, so a correction stays inside the call.
  platform::SkipAhead(2);
  tell(CMD_MODE, 1);
  tell(CMD_PID_TARGET, 3000);
  const QString first = Panel("PID_stat");
  platform::SkipAhead(1.1);
  tell(CMD_PID_TARGET, 4000);
  EXPECT_NE(Panel("PID_stat"), first);
  EXPECT_EQ(Panel("PID_stat"), LangText(texts::SteadyMode) + ": 4000");
  // Comes within the same second as 4000, so it is held back and the panel keeps the old text.
  tell(CMD_PID_TARGET, 5000);
  EXPECT_EQ(Panel("PID_stat"), LangText(texts::SteadyMode) + ": 4000");
  platform::SkipAhead(1.1);
  tell(CMD_RAMP_RATE, 100);  // of another mode
  EXPECT_EQ(Panel("PID_stat"), LangText(texts::SteadyMode) + ": 4000");
  const Pump pump;
  // The 5000 that was held back must appear by itself within 2 seconds, without another echo of
  // the target.
  EXPECT_TRUE(platform::WaitUntil([this] { return Panel("PID_stat") == LangText(texts::SteadyMode) + ": 5000"; }, 2));
  tell(CMD_MODE, 2);
  // A new mode shows at once and keeps the last target.
  EXPECT_EQ(Panel("PID_stat"), LangText(texts::RampMode) + ": 5000");
  // Back to mode 0, as the mode may outlive this window.
  tell(CMD_MODE, 0);
}

}  // namespace
