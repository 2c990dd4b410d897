#include "app/config/link/unit_parameters.h"

#include <QScopedValueRollback>

#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"

using namespace app;
using namespace shared;

namespace {

QStringList told;  // window, key and value

struct Window : platform::Form, UnitWindow {
  Window(const QString& name, EchoTurn turn) : Form(name), turn(turn) { EnsureLoaded(); }
  EchoTurn Turn() const override { return turn; }
  // The value is a reference that passes from window to window, so a correction made by one is
  // seen by those told after it. The main window lowers a brake of 150 to 100, and the later ones
  // note 100. The name is noted without its first three letters, "frm".
  void UpdateSettings(int& key, float& value) override {
    told << QString("%1 %2=%3").arg(objectName().mid(3)).arg(key).arg(value);
    if (objectName() == "frmMain" && key == CMD_BRAKE1) value = std::min(value, 100.f);
  }
  EchoTurn turn;
};

struct UnitParameters : testing::Test, LinkedBench {
  UnitParameters() {
    control.RecCtrl(CTRL_qvx_device, DEVICE_QV6);
    // The list is shared by the whole file, so it has to be emptied before each test.
    told.clear();
  }
};

TEST_F(UnitParameters, ReachTheWindowsInOneOrderWithTheCorrectionsOfTheFirst) {
  // The windows are opened in another order than they are told in, which shows that Turn decides
  // and not the order of creation.
  Window ratio("frmRatio", EchoTurn::Others), monitor("frmPIDMonitor", EchoTurn::Monitor),
      main("frmMain", EchoTurn::Main), gauges("frmGauge", EchoTurn::Dashboard);
  EXPECT_EQ("100.0", SendUnitParameter(CMD_BRAKE1, 150));
  // The main window notes 150 because it writes the value down before it corrects it.
  EXPECT_EQ(QStringList({"Main 194=150", "PIDMonitor 194=100", "Ratio 194=100", "Gauge 194=100"}), told);
  EXPECT_EQ(100, GetUnitParameter(CMD_BRAKE1));
}

TEST_F(UnitParameters, OfNewUnitsTellTheirModeThemselves) {
  Window main("frmMain", EchoTurn::Main), gauges("frmGauge", EchoTurn::Dashboard),
      setUp("frmTestData", EchoTurn::SetUp);
  // The map sorts by firmware, so 4 runs before 5. With 4 the program tells all three windows
  // itself; with 5 only the gauges hear of the mode at this point.
  for (const auto& [firmware, windows] :
       std::map<float, QStringList>{{5, {"Gauge 205=2"}}, {4, {"Main 205=2", "TestData 205=2", "Gauge 205=2"}}}) {
    control.RecCtrl(CTRL_vFW, firmware);
    told.clear();
    SendUnitParameter(CMD_MODE, 2);
    EXPECT_EQ(windows, told);
  }
}

TEST_F(UnitParameters, AreLimitedKeptAndSent) {
  // A maximum of 300 cuts 500 down to 300. A maximum of 0 does not mean a rate of 0: the bound is
  // then 15000.
  Config.MaxRampRate = 300;
  EXPECT_EQ("300", SendUnitParameter(CMD_RAMP_RATE, 500));
  Config.MaxRampRate = 0;
  // A variable is passed here because the limited value is also written back into it.
  float rate = 20000;
  EXPECT_EQ("15000", SendUnitParameter(CMD_RAMP_RATE, rate));
  EXPECT_EQ(15000, rate);
  EXPECT_EQ(15000, control.ReadCommand(CMD_RAMP_RATE));
  // With the third argument set, 20000 reaches the command unlimited, while the kept value stays
  // at 15000.
  SendUnitParameter(CMD_RAMP_RATE, 20000, true);
  EXPECT_EQ(20000, control.ReadCommand(CMD_RAMP_RATE));
  EXPECT_EQ(15000, GetUnitParameter(CMD_RAMP_RATE));

  Window main("frmMain", EchoTurn::Main);
  // While settings load, a send returns an empty text, keeps nothing and tells no window. The flag
  // is global, so it must be cleared again before the test goes on.
  SettingsLoading() = true;
  EXPECT_EQ("", SendUnitParameter(CMD_RAMP_RATE, 7));
  SettingsLoading() = false;
  EXPECT_EQ(15000, GetUnitParameter(CMD_RAMP_RATE));
  EXPECT_TRUE(told.isEmpty());
}

TEST_F(UnitParameters, OfTheBrakeComeFromWhoeverHasTheBench) {
  // One way of occupying the bench, with a switch that takes it and gives it back. The same steps
  // run for each of the four.
  struct Owner {
    const char* name;
    std::function<void(bool)> take;
  };
  const QScopedValueRollback connected(UnitConnected, true);
  bool drives = false, holds = false;
  // The hooks refer to locals of this test, so they are valid only as long as it runs.
  hooks::IsDriveCycleRunning = [&] { return drives; };
  hooks::HoldsDriver = [&] { return holds; };
  for (const Owner& owner : {Owner{"run", [](bool on) { RecCtrl(CTRL_waiting, on ? WM_STEADY : WM_IDLE); }},
                             {"sequence", [](bool on) { SequencerState.SequencerRunning = on; }},
                             {"cycle", [&](bool on) { drives = on; }},
                             {"driver", [&](bool on) { holds = on; }}}) {
    SCOPED_TRACE(owner.name);
    for (const auto& [key, value] : {std::pair(CMD_MODE, 1), {CMD_RATIO, 3}, {CMD_TEETH, 60}}) {
      // Each round starts from mode 1, ratio 3 and 60 teeth, sent while nobody has the bench,
      // because the round before ended with mode 4 and ratio 2.
      SendUnitParameter(key, float(value));
    }
    owner.take(true);
    Window main("frmMain", EchoTurn::Main), setUp("frmTestData", EchoTurn::SetUp);
    told.clear();
    // An ordinary send is turned down while the bench is taken: 1.5 comes back as the held 3, in
    // the text and in the variable alike.
    float ratio = 1.5;
    EXPECT_EQ("3.000", SendUnitParameter(CMD_RATIO, ratio));
    EXPECT_EQ(3, ratio);
    SendUnitParameter(CMD_MODE, 0);
    SendByHand(CMD_TEETH, 30);
    EXPECT_EQ(std::tuple(1, 3, 60, 60), std::tuple(control.ReadCommand(CMD_MODE), control.ReadCommand(CMD_RATIO),
                                                   control.ReadCommand(CMD_TEETH), Bench.RollerTeeth[0]));
    // The windows are told the held values again, so that they do not go on showing the refused
    // ones. The set-up window hears of the ratio but not of the mode.
    EXPECT_TRUE(told.contains("Main 205=1") && told.contains("TestData 198=3") && !told.contains("TestData 205=1"));
    // A mode sent by hand and a ratio sent by the program do count, unlike the teeth sent by hand
    // above. They are checked after the bench is given back.
    SendByHand(CMD_MODE, 4);
    SendByProgram(CMD_RATIO, 2);
    owner.take(false);
    EXPECT_EQ(std::pair(4.F, 2.F), std::pair(control.ReadCommand(CMD_MODE), control.ReadCommand(CMD_RATIO)));
  }
}

TEST_F(UnitParameters, ComeBackFromTheUnitAsTheyAreMeant) {
  struct Echo {
    int key;
    float value, kept;
  };
  // The echo of a negative rate arrives as an unsigned 16-bit number: 65036 - 65536 = -500. The
  // corrected value is both written back and kept.
  for (const Echo& echo : {Echo{CMD_BRAKE_OFFSET, 200, 0}, Echo{CMD_RAMP_RATE, 65036, -500}}) {
    float value = echo.value;
    OnUnitParameterReceived(echo.key, value);
    EXPECT_EQ(echo.kept, value);
    EXPECT_EQ(echo.kept, GetUnitParameter(echo.key));
  }
  // The trim is a signed byte: 250 - 256 = -6.
  float trim = 250;
  OnUnitParameterReceived(CMD_TC1, trim);
  EXPECT_EQ(-6, Tc1Trim());
}

TEST_F(UnitParameters, OfTheRollersFitTogether) {
  const auto teeth2 = [](float value) {
    ApplyUnitParameter(CMD_TEETH2, value);
    return std::pair(value, Bench.RollerTeeth[1]);
  };
  // The function takes a reference it can write to, so a bare number will not do; the temporary
  // float lives until the call is over. 300 teeth are cut to 255.
  ApplyUnitParameter(CMD_TEETH, *std::make_unique<float>(300));
  EXPECT_EQ(255, Bench.RollerTeeth[0]);
  ApplyUnitParameter(CMD_TEETH, *std::make_unique<float>(60));
  EXPECT_EQ(60, Item(CTRL_roller_teeth));
  // Without different teeth allowed, the second roller must be close to the first: 40 is replaced
  // by the 60 of the first, 55 is accepted, and 0 leaves the 55 in place.
  EXPECT_EQ(std::pair(60.f, 60), teeth2(40));
  EXPECT_EQ(std::pair(55.f, 55), teeth2(55));
  EXPECT_EQ(std::pair(55.f, 55), teeth2(0));
  SaveSettingValue(settingsOwner, "enables", "enable_different_teeth", 1);
  EXPECT_EQ(std::pair(40.f, 40), teeth2(40));
  // Nothing in the fixture resets this stored setting, so it is put back here.
  SaveSettingValue(settingsOwner, "enables", "enable_different_teeth", 0);

  for (const auto& [mode, kept] : std::map<float, int>{{9, AWD_NO}, {2, AWD_2_AWD}, {5, AWD_4_HUB}, {1, AWD_NO}}) {
    float value = mode;
    ApplyUnitParameter(CMD_DRIVE_MODE, value);
    // An unknown mode such as 9 is turned into 0 in the caller's variable too, and counts as no
    // all-wheel drive.
    EXPECT_EQ(mode == 9 ? 0 : mode, value);
    EXPECT_EQ(kept, control.Test(-1, TD_AWD_mode).toInt());
  }
}

TEST_F(UnitParameters, OutliveTheProgram) {
  SetUnitParameter(CMD_KP, 2.5);
  SetUnitParameter(CMD_RELAYS, 7);
  SetUnitParameter(CMD_TD, 0);
  SetUnitParameter(CMD_TQ_DEMAND, 300);  // a target, like those of speed
  SaveUnitParameterCache();
  // A second, fresh engine plays the next run of the program. Until the cache is loaded it answers
  // -999999, which stands for a parameter that has no value.
  engine::QVView41 next;
  EngineControl = &next;
  EXPECT_EQ(-999999, GetUnitParameter(CMD_KP));
  LoadUnitParameterCache();
  EXPECT_EQ(2.5, GetUnitParameter(CMD_KP));
  // The relays were 7 when saved and come back as 0, while a TD of 0 is a real value and differs
  // from a missing one.
  EXPECT_EQ(0, GetUnitParameter(CMD_RELAYS));
  EXPECT_EQ(0, GetUnitParameter(CMD_TD));
  EXPECT_EQ(300, GetUnitParameter(CMD_TQ_DEMAND));
  EXPECT_FALSE(HasUnitParameter(CMD_TI));
}

}  // namespace
