#include "platform/forms/form.h"
#include "shared/chart_options.h"
#include "tests/app/channels/live_table.h"

using namespace app;
using namespace shared;

namespace {

using ChannelColours = LiveTable;

TEST_F(ChannelColours, OfPowerAndTorqueAreFixedAndOthersAreKeptOnceStored) {
  EXPECT_EQ(Get(CH_POWER, ch_color), 0x0000FF);
  EXPECT_EQ(Get(CH_TORQUE, ch_color), 0xFF0000);
  SetChannelColour(CH_CALC_LAMBDA_CORR, 255);
  SetChannelColour(5, 0x80000005);
  EXPECT_EQ(Stored("color32", "color_89"), "0000FF");
  EXPECT_EQ(Stored("color32", "color_5"), "80000005");

  struct Window : platform::Form, ShowsChannelColours {
    Window() : Form("frmGauge") { EnsureLoaded(); }
    void UpdateColors() override { ++updates; }
    int updates = 0;
  } window;
  const QVariant random = Get(CH_ANA5, ch_color);
  SaveChannelColours();
  EXPECT_EQ(window.updates, 1);
  Restart();
  EXPECT_EQ(Get(CH_ANA5, ch_color), random);
  EXPECT_EQ(Get(CH_CALC_LAMBDA_CORR, ch_color), 255);
  DeleteChannelColours();
  EXPECT_EQ(Stored("color32", "color_89"), "(none)");
}

TEST_F(ChannelColours, ThatNobodyChoseAreTheSameAtEveryStart) {
  const QVariant given = Get(CH_LAMBDA2, ch_color);
  EXPECT_NE(Get(CH_ANA3, ch_color), given);
  Restart();
  EXPECT_EQ(Get(CH_LAMBDA2, ch_color), given);
}

TEST_F(ChannelColours, OfTestsAndChartSurviveARestart) {
  EXPECT_EQ(control->Constant(-2), 0xFF8C00);
  EXPECT_EQ(HighlightColour, 0x00FF00u);
  SetTestColour(3, 0xABCDEF);
  Store("color32", "background", "123456");
  Store("color32", "highlight_color", "0A");
  Store("color32", "user_color2", "1234567");
  Restart();
  EXPECT_EQ(Stored("color32", "test_3"), "ABCDEF");
  EXPECT_EQ(control->Constant(-4), 0xABCDEF);
  EXPECT_EQ(control->BackColor(), 0x123456u);
  EXPECT_EQ(HighlightColour, 10u);
  EXPECT_EQ(UserColours[2], 0xFFFFA0u) << "too long to be a colour";
}

TEST_F(ChannelColours, PowerAndTorqueShareAScaleOnRequest) {
  const auto groups = [this] {
    return QList{Number(CH_POWER, ch_group),  Number(CH_LOSSES_HP, ch_group), Number(CH_WHP_DIF, ch_group),
                 Number(CH_TORQUE, ch_group), Number(CH_AUX_TQ, ch_group),    Number(CH_TQ_DIF, ch_group)};
  };
  EXPECT_EQ(groups(), QList<float>({2, 2, 2, 3, 3, 3}));
  Config.graphs_5252_rpm = 1;
  ApplyPowerTorqueScaleGroups();
  EXPECT_EQ(groups(), QList<float>({2, 2, 2, 2, 2, 2}));

  Config.HP_right_side = 1;
  ApplyPowerTorqueSides();
  EXPECT_EQ(Get(CH_CALC_HP2, ch_graph_side), 1);
  EXPECT_EQ(Get(CH_CALC_TQ2, ch_graph_side), 0);
}

TEST_F(ChannelColours, SelectionStepsThroughTheVisibleChannels) {
  HideAllChannels();
  Set(CH_ENGINE, ch_visible, 1);
  Set(CH_ANA1, ch_visible, 1);
  control->SelKey(CH_ENGINE);
  const auto after = [this](int step) {
    SelectNextVisibleChannel(step);
    return control->SelKey();
  };
  EXPECT_EQ(after(0), CH_ENGINE);
  EXPECT_EQ(after(1), CH_ANA1);
  EXPECT_EQ(after(1), CH_ENGINE) << "from the end to the start";
  HideAllChannels();
  EXPECT_EQ(after(1), CH_POWER);
}

}  // namespace
