// Whatever an area needs of another one, somebody does.
#include <gmock/gmock.h>

#include "tests/app/mainwindow/opened_window.h"

namespace {

using Hooks = app::OpenedWindow;

TEST_F(Hooks, AreAllConnectedWhenTheProgramHasStarted) {
  std::vector<std::string> unconnected;
  for (const QString& name : app::UnconnectedHooks()) unconnected.push_back(name.toStdString());
  EXPECT_THAT(unconnected, testing::IsEmpty());
}

}  // namespace
