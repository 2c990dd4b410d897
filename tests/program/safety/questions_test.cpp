// While the operator is asked about a test, no run makes a new one.
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

TEST(Questions, DeleteTrashesTheFileThatItAskedAboutWhateverTheConsoleDoes) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(2);
  program.RecordPull(2);
  const QString newer = Tests.Text(0, column::Path), older = Tests.Text(1, column::Path);
  const MessageAnswers yes([&](const Message&) {
    for (int press = 0; press < 2; ++press) {
      program.Pass(0.6);
      program.bench.PressStart();
    }
    program.Pass(1);
    EXPECT_FALSE(IsRecording());
    return Answer::Yes;
  });
  program.Choose("mnBorrar");
  EXPECT_FALSE(QFile::exists(newer));
  EXPECT_TRUE(QFile::exists(older));
  EXPECT_EQ(Tests.Count(), 1);
}

// Held back with an open throttle, the engine would run away.
TEST(Questions, AnAutomaticStartThatMeetsAModalWindowCallsTheRunOff) {
  SafetyBench program;
  program.Connect();
  program.ShowLights();
  frmMyMsgbox question;
  question.setWindowModality(Qt::ApplicationModal);
  question.show();
  EXPECT_TRUE(program.AwaitState(WM_GAUGES, 0.2));  // not only once the start speed is reached
  program.Pass(0.2);
  EXPECT_EQ(Tests.Count(), 0);
  EXPECT_EQ(program.Throttle(), 0);
  EXPECT_EQ(RecCtrl(CTRL_datarec), 0);
}

TEST(Questions, TheConsoleStillEndsARecording) {
  SafetyBench program;
  program.Connect();
  program.Record();
  const MessageAnswers no([&](const Message&) {
    program.Pass(1);
    program.bench.PressStart();
    program.Pass(0.2);
    return Answer::No;
  });
  AskYesNo("?");
  EXPECT_FALSE(IsRecording());
}

}  // namespace
