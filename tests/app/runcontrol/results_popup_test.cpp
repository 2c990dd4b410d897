/*
 * Checks what the window with the results of a run says and how long it stays. The fixture puts
 * ready cell texts into row 0 of the test list, so no run has to be recorded. ShowResultsPopup(0)
 * makes the label's text from those cells, the unit names and the config, and Shown reads it back.
 * The second test calls TickPopupTimer by hand, so it does not wait for real time.
 */
#include "tests/app/runcontrol/run_bench.h"
#include "tests/support/picture.h"

using namespace app;
using platform::Get, platform::Loaded;
using namespace shared;

namespace {

struct Results : RunBench {
  Results() {
    MeasurementUnits.PowerUnitText = "HP";
    MeasurementUnits.TorqueUnitText = "FT*LB";
    MeasurementUnits.AuxTorqueUnitText = "LB";  // the force at the wheels
    Config.popup_window_forecolor = 0x00FF00;
    control.Xname("RPM");
    AddTestToList("Run_001");
    Tests.Text(0, column::PeakPower, "85.3 (92.1) / 6500");
    Tests.Text(0, column::PeakTorque, "98.1 / 4800");
    Tests.Text(0, column::PeakAuxTorque, "40.2 / 4700");
  }
  static std::string Shown() { return Get<frmPopup>()->lblPopup->text().toStdString(); }
};

TEST(ResultsPopup, ShowsVehiclePowerAndTorque) {
  Results on;
  ShowResultsPopup(0);
  EXPECT_EQ("Run_001\n85.3 (92.1) HP @ 6500 rpm\n98.1 FT*LB @ 4800 rpm", Results::Shown());
  Tests.Text(0, column::Brand, "Yamaha");
  Tests.Text(0, column::Model, "R1");
  // With this set, the force line takes the place of the torque line, while the power line stays.
  Config.show_only_whp = 1;
  on.control.Xname("Time");
  ShowResultsPopup(0);
  EXPECT_EQ("Yamaha R1\n85.3 (92.1) HP @ 6500 s\n40.2 LB @ 4700 s", Results::Shown());
  SavePicture(*Get<frmPopup>(), "results");

  Tests.Text(0, column::Model, QString("with everything that was ever built into it ").repeated(9));
  ShowResultsPopup(0);
  // Two of the four breaks part title, power and force, so the title of about 400 characters must
  // itself have been broken into three lines.
  EXPECT_EQ(4, std::ranges::count(Results::Shown(), '\n'));
  const QLabel* label = Get<frmPopup>()->lblPopup;
  EXPECT_FALSE(label->wordWrap());
  const QRect text = label->fontMetrics().boundingRect(label->rect(), 0, label->text());
  EXPECT_TRUE(label->rect().contains(text));
}

TEST(ResultsPopup, GoesAfterItsTimeOrWithTheNextStart) {
  Results on;
  UnitConnected = true;
  Config.popup_window_time = 3;
  ShowResultsPopup(0);
  for (int tick = 0; tick < 2; ++tick) TickPopupTimer();
  EXPECT_TRUE(PopupWindowOpen());
  TickPopupTimer();
  EXPECT_FALSE(PopupWindowOpen());

  // A time of 0 means no end: the ticks leave the window open, and the next start closes it.
  Config.popup_window_time = 0;
  ShowResultsPopup(0);
  for (int tick = 0; tick < 100; ++tick) TickPopupTimer();
  EXPECT_TRUE(PopupWindowOpen());
  NextRunState(0);
  EXPECT_FALSE(PopupWindowOpen());

  PopupWindowPct = 0;
  ShowResultsPopup(0);
  EXPECT_FALSE(PopupWindowOpen());
  // This is a global, so the 0 that suppresses the window must not stay for later tests.
  PopupWindowPct = 30;
}

}  // namespace
