#include <QTcpServer>
#include <QTcpSocket>

#include "platform/clock.h"
#include "platform/forms/colours.h"
#include "platform/forms/controls.h"
#include "platform/wait.h"
#include "shared/unit_commands.h"
#include "tests/app/channels/live_table.h"
#include "tests/app/config/setup_window.h"

using namespace app;
using namespace shared;

namespace {

using LiveChannels = LiveTable;

TEST_F(LiveChannels, RatioChannelIsTakenWhenItChangesFiveTimesASecondAtMost) {
  CanRatioChannel = 112;
  control->RecCtrl(CTRL_RatioMode, 2);
  Bench.GearRatio = 1;
  const auto ratioAfter = [this](float raw, double seconds) {
    platform::SkipAhead(seconds);
    control->ChRaw(CanRatioChannel, raw);
    TrackGearRatio();
    return Bench.GearRatio;
  };
  EXPECT_EQ(ratioAfter(50, 1), 1);
  EXPECT_FLOAT_EQ(ratioAfter(51, 1), 0.051f);
  EXPECT_FLOAT_EQ(ratioAfter(4000, 0.1), 0.051f) << "too soon";
  EXPECT_FLOAT_EQ(ratioAfter(4000, 17000), 4);
  Bench.GearRatio = 1;
  EXPECT_EQ(ratioAfter(4000, 1), 1) << "the same value again";
  float steady = TM_STEADY;
  SetUnitParameter(CMD_MODE, steady);
  EXPECT_FLOAT_EQ(ratioAfter(3500, 1), 3.5f) << "at once: it comes no second time";

  control->RecCtrl(CTRL_RatioMode, 1);
  Config.enable_gears = 1;
  float gear = -1;
  hooks::UpdateCurrentGear = [&](float ratio) { gear = ratio; };
  EXPECT_FLOAT_EQ(ratioAfter(3000, 1), 3) << "wins over the calculated one";
  EXPECT_EQ(gear, control->RecCtrl(CTRL_get_calc_ratio));
}

TEST_F(LiveChannels, LoadCellsAreSmoothedAndAveraged) {
  float value = 0;
  for (int i = 0; i < 60; ++i) AverageLoadCell(2, value = 0);
  AverageLoadCell(-1, value);
  const std::pair<float, float> steps[] = {{50, 1}, {75, 2.5f}, {87.5f, 4.25f}};
  for (const auto& [smoothed, mean] : steps) {
    AverageLoadCell(2, value = 100);
    EXPECT_EQ(value, smoothed);
    EXPECT_FLOAT_EQ(LoadCellMean[2], mean);
  }
  for (int i = 0; i < 100; ++i) AverageLoadCell(2, value = 100);
  EXPECT_NEAR(LoadCellMean[2], 100, 0.01);
  for (const int other : {4, -2}) {
    AverageLoadCell(other, value = 7);
    EXPECT_EQ(value, 7);
  }
  AverageLoadCell(-1, value);
  EXPECT_EQ(LoadCellMean[2], 0);
  AverageLoadCell(2, value = 0);
  EXPECT_NEAR(value, 50, 0.01) << "the last value before a clear still counts";

  Config.LoadCellZero = {100, 0, 0, 7};
  Config.LoadCellScale = {65536, 0, 0, 32768};
  ApplyLoadCellCalibration();
  EXPECT_EQ(Get(CH_LCELL4, ch_raw_offset), 7.f);
  EXPECT_EQ(Get(CH_LCELL4, ch_raw_scale), 0.5f);
}

TEST_F(LiveChannels, CalibrationIsStoredAppliedAndSent) {
  Config.SelectedDyno = Config.DynoCount = 1;
  Config.LoadCellScale = {100, 200, 300, 400};
  Config.LoadCellZero = {1, 2, 3, 4};
  SendLoadCellCalibration();
  EXPECT_EQ(Get(CH_LCELL3, ch_raw_scale), 300 / 65536.f);
  const std::pair<int, float> parameters[] = {{CMD_LC_SCALE, 100.f},  {CMD_LC2_SCALE, 200.f}, {CMD_LC3_SCALE, 300.f},
                                              {CMD_LC4_SCALE, 400.f}, {CMD_LC_ZERO, 1.f},     {CMD_LC2_ZERO, 2.f},
                                              {CMD_LC3_ZERO, 3.f},    {CMD_LC4_ZERO, 4.f}};
  for (const auto& [key, value] : parameters) EXPECT_EQ(GetUnitParameter(key), value) << key;
  Config.LoadCellScale = {};
  LoadDynoProfile(1);
  EXPECT_EQ(Config.LoadCellScale[3], 400);
}

TEST_F(LiveChannels, RpmDividerSelectsWhatItSet) {
  QComboBox combo;
  for (const char* text : {"/4", "/3", "/2", "x2", "x1"}) {
    SetRpmDivider(text);
    FillRpmDividerCombo(&combo);
    EXPECT_EQ(combo.currentText(), text);
  }
  EXPECT_EQ(combo.count(), 5);
  Set(CH_ENGINE, ch_user_scale, 1.5f);
  Set(CH_ENGINE, ch_changed, 0);
  SetRpmDivider("/7");
  FillRpmDividerCombo(&combo);
  EXPECT_EQ(combo.currentText(), "x1");
  EXPECT_EQ(Get(CH_ENGINE, ch_user_scale), 1.5f);
  EXPECT_EQ(Get(CH_ENGINE, ch_changed), 1);
}

TEST_F(LiveChannels, ResolutionIsWrittenOnlyWhenItChanges) {
  SetAnalogResolution(false);
  SetAnalogResolution(true);
  EXPECT_EQ(Get(CH_ANA8, ch_raw_scale), 5 / 32767.f);
  EXPECT_EQ(Get(CH_TERMO8, ch_raw_scale), 0.1f);
  Set(CH_ANA8, ch_raw_scale, 9);
  SetAnalogResolution(true);
  EXPECT_EQ(Get(CH_ANA8, ch_raw_scale), 9.f);
  SetAnalogResolution(false);
  EXPECT_EQ(Get(CH_ANA8, ch_raw_scale), 5 / 1023.f);
}

TEST_F(LiveChannels, FrequencyGoesToTheUnitWithItsCheckByte) {
  QTcpServer unit;
  ASSERT_TRUE(unit.listen(QHostAddress::LocalHost));
  control->RemoteHost("127.0.0.1");
  control->TCPport(unit.serverPort());
  control->PortOpen(0);
  ASSERT_TRUE(platform::WaitUntil([&] { return unit.hasPendingConnections() && control->Connected(); }, 5));
  QTcpSocket* link = unit.nextPendingConnection();
  EXPECT_FALSE(SendChannelFrequency(49, 1, 256));
  EXPECT_TRUE(SendChannelFrequency(49, 1, 10));
  ASSERT_TRUE(platform::WaitUntil([&] { return link->bytesAvailable() >= 5; }, 5));
  EXPECT_TRUE(link->readAll().endsWith(QByteArray("F\x31\x01\x0A\x7C")));
  control->PortClose();
}

TEST_F(LiveChannels, WindowsHearWhetherTheRatioIsUpdated) {
  struct Window : SetupWindow, ShowsRatioUpdate {
    void RatioUpdateSwitched(bool on) override { isRed = on; }
    bool isRed = false;
  } window;
  SetRatioEnabled(RatioUpdate::On);
  EXPECT_EQ(control->RecCtrl(CTRL_enable_ratio), 2);
  EXPECT_TRUE(window.isRed);
  EXPECT_EQ(RatioUpdateFlag, 2);
  SetRatioEnabled(RatioUpdate::ShownAgain);
  EXPECT_EQ(control->RecCtrl(CTRL_enable_ratio), 2);
  SetRatioEnabled(RatioUpdate::Off);
  EXPECT_FALSE(window.isRed);
}

TEST_F(LiveChannels, CanChannelsStartWithThePowerSupplies) {
  const auto definition = [this](int channel) {
    return QString::number(control->GetCANdata(channel, 1), 16) + '|' +
           QString::number(control->GetCANdata(channel, 0), 16);
  };
  EXPECT_EQ(definition(3), "20c|15");
  EXPECT_EQ(definition(9), "204|f");
  EXPECT_EQ(definition(14), "208|c");
  EXPECT_EQ(Stored("QVX_CAN", "CAN_ch3"), "20C|15");

  control->SetCanData(20, 1, 0x1FFFFFFF);
  control->SetCanData(20, 0, 0xF123);
  control->RecCtrl(CTRL_HP_CAN_ID, 0x9001);
  CanRatioChannel = 0x70;
  SaveCanSettings();
  Restart();
  EXPECT_EQ(definition(20), "1fffffff|f123");
  EXPECT_EQ(control->RecCtrl(CTRL_HP_CAN_ID), 0x9001);
  EXPECT_EQ(CanRatioChannel, 0x70);
}

}  // namespace
