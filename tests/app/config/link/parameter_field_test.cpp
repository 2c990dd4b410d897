#include <QtTest/QTest>

#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"

using namespace app;
using namespace shared;

namespace {

struct GainWindow : ProgramWindow, UnitWindow {
  GainWindow() : ProgramWindow("frmPIDMonitor", "Gains", {}, PlainWindow) {
    Content(platform::Column{txtP = ParameterBox("txtP", CMD_KP)});
  }
  void UpdateSettings(int& key, float& value) override {
    heard << value;
    EchoParameter(this, key, value);
  }
  ParameterField* txtP;
  QList<float> heard;  // all that is sent comes here too
};

TEST(ParameterBox, SendsAnEditAndNeverAnEcho) {
  const LinkedBench link;
  GainWindow window;
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  EXPECT_EQ(window.txtP->text(), "");  // nobody has told it yet

  EchoParameter(&window, CMD_KP, 1.234f);
  EXPECT_EQ(EchoParameter(&window, CMD_TI, 9), nullptr);
  platform::CommitField();
  EXPECT_EQ(window.txtP->text(), "1.23");
  EXPECT_TRUE(window.heard.isEmpty());

  window.txtP->selectAll();
  QTest::keyClicks(window.txtP, "50");
  EchoParameter(&window, CMD_KP, 2);  // in the middle of typing
  QTest::keyClicks(window.txtP, "0");
  platform::CommitField();
  platform::CommitField();
  EXPECT_EQ(window.heard, QList{500.f});
  EXPECT_EQ(GetUnitParameter(CMD_KP), 127);
  EXPECT_EQ(window.txtP->text(), "127.00");
}

}  // namespace
