#include "app/mainwindow/unit_ports.h"

#include "tests/app/mainwindow/opened_window.h"

using namespace app;

namespace {

using UnitPorts = OpenedWindow;

TEST_F(UnitPorts, APortThatDoesNotOpenIsNotKept) {
  constexpr int missing = 250;
  Config.MainPort = 0;
  MessageAnswers read;
  EXPECT_FALSE(OpenMainCom(missing, true));
  EXPECT_TRUE(read.shown.empty());
  EXPECT_FALSE(OpenMainCom(missing));
  EXPECT_EQ(read.shown.size(), 1u);
  EXPECT_EQ(Config.MainPort, 0);
}

TEST_F(UnitPorts, TheNetworkIsAlwaysListedAndTheOpenLinkChecked) {
  EngineControl->RemoteHost("127.0.0.1");
  Config.MainPort = 0;
  MainEnumComs(true);
  auto* network = window.Find<QAction>("mnCom(0)");
  ASSERT_TRUE(network);
  EXPECT_EQ(network->text(), "TCP: 127.0.0.1");
  EXPECT_TRUE(network->isVisible() && network->isChecked());
  const MessageAnswers read;
  OpenMainCom(250, true);
  EXPECT_FALSE(network->isChecked());
  network->trigger();
  EXPECT_TRUE(network->isChecked());
}

}  // namespace
