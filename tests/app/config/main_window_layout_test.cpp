/*
 * Checks that the main window's grid columns and gauges survive a save and a load through the
 * settings. The fixture puts a bare grid and eight gauges of its own into the global MainWindow,
 * and each test changes them, saves, spoils them and loads again.
 */
#include "app/config/main_window_layout.h"

#include "gauge/config.h"
#include "shared/bench.h"
#include "tests/app/config/configured_program.h"

using namespace app;

namespace {

struct MainWindowLayout : ConfiguredProgram {
  MainWindowLayout() { grid.Cols(97); }
  void SetUp() override {
    ConfiguredProgram::SetUp();
    MainWindow.grd = &grid;
    for (gauge::Dialix41& gauge : gauges) MainWindow.gauge.push_back(&gauge);
    // Binding a channel only sets the gauge's key here, so the tests can read it back.
    hooks::BindGaugeChannel = [](gauge::Dialix41* gauge, int slot, int key) { gauge->Keys(slot, key); };
  }
  void TearDown() override {
    DisconnectHooks();
    // MainWindow points at members of this fixture, so the pointers must be dropped before these
    // are destroyed.
    MainWindow = {};
    ConfiguredProgram::TearDown();
  }

  platform::FlexGrid grid;
  std::array<gauge::Dialix41, 8> gauges;
};

TEST_F(MainWindowLayout, KeepsTheColumnsOfTheTestList) {
  grid.ColWidth(5, 1200);
  grid.ColWidth(6, 0);
  SaveGridColumnWidths();
  // Stored widths below 30 count as hidden: 29 loads as 0, 30 stays 30. Column 76 is different:
  // its 5 becomes 950.
  Store("frmMain", "grd_colwidth7", "29");
  Store("frmMain", "grd_colwidth8", "30");
  Store("frmMain", "grd_colwidth76", "5");
  grid.ColWidth(5, 600);
  grid.ColWidth(6, 600);
  LoadGridColumnWidths();
  EXPECT_EQ(grid.ColWidth(5), 1200);
  EXPECT_EQ(grid.ColWidth(6), 0);
  EXPECT_EQ(grid.ColWidth(7), 0);
  EXPECT_EQ(grid.ColWidth(8), 30);
  EXPECT_EQ(grid.ColWidth(76), 950);
}

TEST_F(MainWindowLayout, NamesTheRollersOfBigBenches) {
  LangText(100, "Max ");
  Config.DynoType = shared::DT_CAR_HUB2;
  UpdateRollerColumns();
  EXPECT_EQ(grid.Text(0, 56), "");
  Config.DynoType = shared::DT_CAR_HUB4;
  UpdateRollerColumns();
  EXPECT_EQ(grid.Text(0, 56), "Max 3 (F2)");
  EXPECT_EQ(grid.Text(0, 57), "Max 4 (R2)");
  // The texts are not part of the fixture, so the changed one is cleared again.
  LangText(100, {});
}

TEST_F(MainWindowLayout, KeepsTheChannelsOfTheGauges) {
  LoadMainWindowGauges();
  EXPECT_EQ(gauges[0].Type(), gauge::E_GAUGE);
  EXPECT_EQ(gauges[2].Key(), 48);
  EXPECT_EQ(gauges[7].Key(), 146);

  gauges[0].Keys(0, 48);
  gauges[0].Option(1);
  gauges[2].Keys(0, 49);
  gauges[3].Keys(0, 0);
  SaveMainWindowGauges();
  // Keys are stored in hexadecimal: 48 is "30" and 49 is "31". The option follows a bar and is
  // left out when it is 0.
  EXPECT_EQ(Stored("frmMain", "gauge0"), "30|1");
  EXPECT_EQ(Stored("frmMain", "gauge2"), "31");
  for (gauge::Dialix41& gauge : gauges) gauge.Keys(0, 77);
  gauges[0].Option(0);
  LoadMainWindowGauges();
  EXPECT_EQ(gauges[0].Key(), 48);
  EXPECT_EQ(gauges[0].Option(), 1);
  // Key 0 is a choice of its own and is not replaced by a default channel.
  EXPECT_EQ(gauges[3].Key(), 0);

  static const float value = 1;
  // The gauge keeps the address and not the number, so the value is static. Releasing must clear
  // the address and disable the gauge.
  gauges[4].PeekAddr(0, 0, &value);
  ReleaseMainWindowGauges();
  EXPECT_EQ(gauges[4].PeekAddr(0, 0), nullptr);
  EXPECT_FALSE(gauges[4].enabled());
}

}  // namespace
