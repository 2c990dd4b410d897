#include "platform/forms/form.h"
#include "tests/app/channels/live_table.h"
#include "tests/app/config/window_of_kind.h"

using namespace app;
using namespace shared;
using gauge::Dialix41;

namespace {

struct GaugeBinding : LiveTable {
  GaugeBinding() {
    Config.gauges_self_update = 1;
    Config.max_roller = 4000;
    Config.max_speed = 300;
    for (int i = 0; i < 2; ++i) {
      gauges[i] = new Dialix41(&window);
    }
  }
  ~GaugeBinding() override { ConnectionState = LINK_DOWN; }

  WindowOfKind<DashboardWindow> window;
  Dialix41* gauges[2];
};

TEST_F(GaugeBinding, NeedsAConnectedUnit) {
  Set(CH_POWER, ch_graph_scale, 0.5f);
  Set(CH_TORQUE, ch_graph_scale, 0);
  BindGaugeChannel(gauges[0], 0, CH_POWER);
  EXPECT_EQ(gauges[0]->PeekAddr(0, 0), nullptr);
  EXPECT_EQ(gauges[0]->ControlScale(), 1);

  ConnectionState = LINK_STOPPED;
  BindGaugeChannel(gauges[0], 0, CH_POWER);
  BindGaugeChannel(gauges[0], 1, CH_TORQUE);
  EXPECT_EQ(gauges[0]->ControlScale(), 0.5f);
  EXPECT_EQ(gauges[0]->PeekAddr(0, 0), control->GetChPeekAddr(CH_POWER, 0));
  EXPECT_EQ(gauges[0]->PeekAddr(1, 1), control->GetChPeekAddr(CH_TORQUE, 2));
  BindGaugeChannel(gauges[1], 0, CH_TORQUE);
  EXPECT_EQ(gauges[1]->ControlScale(), 1) << "never 0";

  gauges[1]->hide();
  BindGaugePeekAddresses(&window, false);
  EXPECT_EQ(GaugeSuspendFlag, 0);
  EXPECT_EQ(gauges[0]->PeekAddr(0, 2), &GaugeSuspendFlag);
  EXPECT_TRUE(gauges[0]->enabled());
  EXPECT_FALSE(gauges[1]->enabled());
  EXPECT_EQ(gauges[1]->PeekAddr(0, 0), nullptr);
  EXPECT_EQ(gauges[1]->Key(), CH_TORQUE);

  ConnectionState = LINK_DOWN;
  BindGaugePeekAddresses(&window, false);
  EXPECT_FALSE(gauges[0]->enabled());
  EXPECT_EQ(gauges[0]->PeekAddr(0, 0), nullptr);
}

TEST_F(GaugeBinding, EverySlotHasTheScaleOfItsOwnChannel) {
  ConnectionState = LINK_STOPPED;
  const auto colours = [this] {
    std::set<QRgb> found;
    const QImage picture = gauges[0]->grab().toImage();
    for (int x = 0; x < picture.width(); ++x)
      for (int y = 0; y < picture.height() / 4; ++y) found.insert(picture.pixel(x, y) & 0xFFFFFF);
    return found;
  };
  Set(CH_POWER, ch_graph_scale, 0.001f);
  Set(CH_TORQUE, ch_graph_scale, 1);
  gauges[0]->resize(400, 300);
  gauges[0]->Type(gauge::E_SCROLLER);
  gauges[0]->Max(100);
  BindGaugeChannel(gauges[0], 0, CH_POWER);
  BindGaugeChannel(gauges[0], 1, CH_TORQUE);
  gauges[0]->PeekAddr(0, 0, nullptr);
  gauges[0]->PeekAddr(1, 0, nullptr);
  gauges[0]->GraphColour(0, 0x00FF00);
  gauges[0]->GraphColour(1, 0x123456);
  gauges[0]->enabled(true);
  gauges[0]->show();
  for (int i = 0; i < 50; ++i) {
    gauges[0]->Value(1, 98);     // N*m, near the top
    gauges[0]->Value(0, 10000);  // W
  }
  EXPECT_TRUE(colours().contains(0x563412)) << "drawn with the factor of power it lies at the bottom";

  Set(CH_TORQUE, ch_graph_scale, 0.25f);  // another gear
  UpdateGaugeScales(2);
  for (int i = 0; i < 200; ++i) gauges[0]->Value(0, 10000);
  EXPECT_FALSE(colours().contains(0x563412)) << "and with that of the last gear at the top";
}

TEST_F(GaugeBinding, EndsWithTheEngine) {
  ConnectionState = LINK_STOPPED;
  BindGaugeChannel(gauges[0], 5, CH_POWER);
  ASSERT_NE(gauges[0]->PeekAddr(5, 0), nullptr);
  control.reset();
  EXPECT_EQ(gauges[0]->PeekAddr(5, 0), nullptr);
  EXPECT_EQ(gauges[0]->PeekAddr(5, 1), nullptr);
}

TEST_F(GaugeBinding, RollerGaugesShowRevolutionsOrSpeed) {
  Bench.RollerDiameter = {500, 1000, 0, 0, 0};
  gauges[0]->Key(CH_ROLLER2);
  gauges[1]->Key(CH_POWER);
  gauges[1]->Max(77);
  ConfigureRollerGauges(gauges);
  EXPECT_EQ(gauges[0]->Max(), 4000);
  EXPECT_EQ(gauges[1]->Max(), 77);
  gauges[0]->Option(1);
  ConfigureRollerGauges(gauges);
  EXPECT_EQ(gauges[0]->Max(), 300);
  EXPECT_FLOAT_EQ(gauges[0]->ControlScale(), RollerSpeedFactor(1000));

  Set(CH_ROLLER2, ch_uppb, 1500);
  gauges[0]->Option(0);
  ConfigureRollerGauges(gauges);
  EXPECT_EQ(gauges[0]->Max(), 1500);
  gauges[0]->Option(1);
  ConfigureRollerGauges(gauges);
  EXPECT_FLOAT_EQ(gauges[0]->Max(), 1500 * RollerSpeedFactor(1000)) << "a bound is kept in revolutions";

  DynoTypeChanged = true;
  control->RecCtrl(CTRL_vehicle, 0);
  ConfigureRollerGauges(gauges);
  EXPECT_EQ(gauges[0]->Option(), 0) << "an engine bench has no vehicle speed";
}

TEST_F(GaugeBinding, TakesScalesAndLooksFromTheChannels) {
  for (const int key : {CH_POWER, CH_TORQUE}) Set(key, ch_graph_scale, key == CH_POWER ? 2 : 3);
  gauges[0]->Key(CH_CALC_HP2);
  gauges[1]->Key(CH_CALC_TQ2);
  UpdateGaugeScales(2);
  EXPECT_EQ(gauges[0]->ControlScale(), 1);
  EXPECT_EQ(gauges[1]->ControlScale(), 3);
  UpdateGaugeScales(0);
  EXPECT_EQ(gauges[0]->Caption(), Get(CH_CALC_HP2, ch_name));
  EXPECT_EQ(gauges[1]->ControlScale(), 1);

  ConnectionState = LINK_STOPPED;
  Set(CH_POWER, ch_alarm_max, 90);
  ConfigureChannelGauge("32", gauges[0]);
  EXPECT_EQ(gauges[0]->Key(), CH_POWER);
  EXPECT_EQ(gauges[0]->Type(), gauge::E_NUMBER);
  EXPECT_EQ(gauges[0]->PeekAddr(0, 0), control->GetChPeekAddr(CH_POWER, 0));
  EXPECT_EQ(gauges[0]->WarningMax(), 45) << "limits are shown values, the gauge compares what it reads";
  EXPECT_EQ(gauges[0]->GraphColour(0), 0x0000FFu);
  EXPECT_TRUE(gauges[0]->enabled());
  ConfigureChannelGauge("", gauges[0]);
  EXPECT_FALSE(gauges[0]->enabled());
}

}  // namespace
