// Esc first ends what is on, whatever window has the keyboard.
#include <QMessageBox>

#include "app/brakecontrol/brakecontrol.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

TEST(Esc, EndsWhatIsOnByHandInEveryWindow) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}, {"dyno1", "dyno_type", "5"}, {"dyno1", "AWD_MODE", "2"}});
  // No gear is in, so an open throttle does not drive the rollers.
  program.bench.model.gear = 0;
  Config.fixed_brake_Value = 30;
  // Each entry switches on something by another path, by button, key, order, slider or window of
  // its own, and Esc has to end them all.
  const std::pair<const char*, std::function<void()>> deeds[] = {
      {"throttle", [&] { program.Click("cmdThrottle(6)"); }},
      {"F9", [&] { program.Key(Qt::Key_F9); }},
      {"rear brake",
       [] {
         SendBrakes(30, SendByHand, Axle::Rear);
         SendByHand(CMD_MODE, TM_BRAKE);
       }},
      {"brake slider", [&] { program.Control<QSlider>("vBrake").setValue(40); }},
      {"brake test",
       [&] {
         ShowPIDMonitor();
         platform::LoadedForm("frmPIDMonitor")->Find<QAbstractButton>("cmd100CurrentTest")->click();
       }},
  };
  for (const bool isMainInFront : {false, true}) {
    for (const auto& [name, act] : deeds) {
      SCOPED_TRACE(testing::Message() << name << ", main window in front: " << isMainInFront);
      act();
      program.Pass(0.5);
      const auto isOn = [&] {
        // The deeds act on different outputs, the rear brake for one on CMD_BRAKE2. One of the
        // three above 0 means on, and after Esc all must be at 0.
        return std::ranges::any_of(std::array{CMD_THR1, CMD_BRAKE1, CMD_BRAKE2},
                                   [&](int key) { return program.bench.Parameter(key) > 0; });
      };
      ASSERT_TRUE(isOn());
      if (isMainInFront) {
        // Press brings the main window to the front first. The other branch leaves the key to
        // whichever window the deed has made active.
        program.Press(Qt::Key_Escape);
      } else {
        QTest::keyClick(QApplication::activeWindow(), Qt::Key_Escape);
      }
      program.Pass(1);
      EXPECT_FALSE(isOn());
      EXPECT_EQ(program.bench.Parameter(CMD_MODE), double(TM_INERTIAL));
      program.Pass(1);
    }
  }
  // With something switched on, Esc is used up by ending it. A question about leaving the program
  // would have been noted here.
  EXPECT_TRUE(program.messages.shown.empty()) << "it does not ask to end the program";
}

TEST(Esc, ClosesTheThrottleBeforeTheBrakeLetsADriverGo) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}});
  program.ChooseType(TM_STEADY);
  program.Click("cmdTarget(3)");
  program.Click("cmdThrottle(6)");
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 2950; }, 40));
  program.Pass(3);
  // The driver keeps full throttle for 5 s more, whatever the program does, and then lets off in
  // third gear.
  program.bench.driver.Drive({{.seconds = 5, .throttle = 1, .gear = 3}, {.seconds = 1e9, .gear = 3}});
  program.Pass(1);
  program.Key(Qt::Key_Escape);
  // If the brake let go at once, the engine would run away from 3000 rpm under that throttle. The
  // mode may therefore change only later, for which the last line allows 30 s.
  EXPECT_FALSE(program.Await([&] { return program.bench.Now().engineRpm > 3300; }, 10));
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
  EXPECT_TRUE(program.Await([&] { return int(program.bench.Parameter(CMD_MODE)) == TM_INERTIAL; }, 30));
}

// Held at 0, it could not drive off any more.
TEST(Esc, HoldsNoVehicleThatHasJustStopped) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}});
  program.bench.driver.Cruise(1500);
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 1400; }, 40));
  program.bench.driver.Coast();
  program.Key(Qt::Key_F9);
  // Esc is pressed just as the roller comes to rest, when a hold at the present speed would mean a
  // target near 0.
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().rollerRpm < 3; }, 20));
  program.Press(Qt::Key_Escape);
  program.Pass(3);
  // The whole log is searched, since a low target that was soon replaced would not show in the
  // final state.
  for (const virtualbench::Command& command : program.bench.Log()) {
    EXPECT_FALSE(command.key == CMD_PID_TARGET && command.value < 450) << command.value;
  }
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), double(TM_INERTIAL));
}

// A box or file dialog that came up meanwhile.
TEST(Keys, BrakeAndStopOverAnyQuestion) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}});
  Config.fixed_brake_Value = 30;
  SequencerSettings.FileName_seq = program.Written("a.seq", "MODE = S\nREF = 2500\nTHR = 60\nTIME = 99\n");
  StartSequencer(SEQ_SCRIPT);
  program.Pass(3);
  QMessageBox question(QMessageBox::Question, "Question", "?", QMessageBox::Yes | QMessageBox::No);
  question.setModal(true);
  // The box is shown without exec, so the test goes on while the box blocks the other windows and
  // has the keyboard.
  question.show();
  program.Pass(0.5);
  QTest::keyClick(QApplication::focusWidget(), Qt::Key_F5);
  program.Pass(0.5);
  // F5 went to a button of the box, yet it has to stop the script and close the throttle.
  EXPECT_FALSE(program.Runs());
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
  QTest::keyClick(QApplication::focusWidget(), Qt::Key_F9);
  program.Pass(0.5);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), double(TM_BRAKE));
  EXPECT_GE(program.bench.Parameter(CMD_BRAKE1), 30);
  // The keys must act on the bench without answering the question, which stays open for the
  // operator.
  EXPECT_TRUE(question.isVisible());
}

TEST(Esc, AtRestKeepsNoLaterTestFromFollowing) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}});
  Config.continuous_tests = 1;
  RecCtrl(CTRL_Max_Test_Length, 100);
  // Nothing is on yet, so this Esc has nothing to end. If it left a wish to stop behind, the
  // series started below would break off after its first test.
  HandleEscape(true);
  program.Pass(1);
  NextRunState(0);
  // One start must lead to three tests in the list, so two have followed by themselves.
  EXPECT_TRUE(program.Await([] { return Tests.Count() == 3; }, 20));
}

}  // namespace
