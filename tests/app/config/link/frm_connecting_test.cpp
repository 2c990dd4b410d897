#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"
#include "tests/support/looks.h"
#include "tests/support/picture.h"

using namespace app;
using platform::Get;
using platform::Loaded;

namespace {

struct ConnectingWindow : testing::Test {
  static void SetUpTestSuite() { platform::ApplyLooks(*qApp); }
  ~ConnectingWindow() override {
    if (Loaded<frmConnecting>()) Get<frmConnecting>()->close();
    frmConnecting::traceMode = false;
  }
  static QStringList Lines() {
    return Get<frmConnecting>()->Find<QPlainTextEdit>("txtConnLog")->toPlainText().split('\n');
  }
};

TEST_F(ConnectingWindow, ShowsAStepOnceButTheExchangeUntilItIsOver) {
  Get<frmConnecting>();
  for (const char* text : {"Send Newer Data", "OK", "late"}) ShowConnectionStep(ConnectionStep::Configuration, text);
  for (const char* text : {"Channels?", "FW VERSION?"}) ShowConnectionStep(ConnectionStep::AnyText, text);
  ShowConnectionStep(ConnectionStep::FirmwareType);
  ShowConnectionStep(ConnectionStep::FirmwareType);
  ConnectionState = LINK_STOPPED;
  ShowConnectionStep(ConnectionStep::State);
  ConnectionState = LINK_DOWN;
  const int width = Get<frmConnecting>()->sizeHint().width();
  ShowConnectionStep(ConnectionStep::AnyText, QString(500, 'W'));
  EXPECT_EQ(width, Get<frmConnecting>()->sizeHint().width());
  EXPECT_EQ(QStringList({"STATUS = Disconnected", "CONFIG=Send Newer Data", "CONFIG=OK", "Channels?", "FW VERSION?",
                         "FW type", "STATUS = Connected / Stop", QString(500, 'W')}),
            Lines());
  ShowConnectionStep(ConnectionStep::GivenUp);
  EXPECT_FALSE(Loaded<frmConnecting>());
  ShowConnectionStep(ConnectionStep::Configuration, "nobody looks");
  EXPECT_EQ(QStringList("STATUS = Disconnected"), Lines());
}

TEST_F(ConnectingWindow, FollowsAConnection) {
  for (const bool traceMode : {false, true}) {
    frmConnecting::traceMode = traceMode;
    LinkedBench link;
    SetUnitParameter(shared::CMD_TEETH, 48);
    QObject::connect(&link.bench, &virtualbench::VirtualBench::Received, [&](const virtualbench::Command& command) {
      if (command.letter == '&' && !traceMode) SavePicture(*Get<frmConnecting>(), "connecting");
    });
    ASSERT_TRUE(link.Connect());
    EXPECT_EQ(traceMode, Loaded<frmConnecting>() != nullptr);
    if (!traceMode) continue;
    EXPECT_EQ("(End)", Lines().last());
    EXPECT_TRUE(LooksRight(*Get<frmConnecting>(), "connecting_trace"));
  }
}

}  // namespace
