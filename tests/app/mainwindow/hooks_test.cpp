// Whatever an area needs of another one, somebody does.
#include <gmock/gmock.h>

#include "tests/app/mainwindow/opened_window.h"

namespace {

// Of areas that are still to come. Each strikes its own.
const std::vector<std::string> awaitedHooks = {
    // clang-format off
    // What the test set-up and the calibrations wait for.
    "AddObdiiQuery", "EcuRpm", "EgaStatusText", "SendEgaCommand",

    // What the configuration windows tell the outside sources.
    "EcuListenerState", "SendExtChannelScale",

    // Outside sources.
    "AddExternalChannelsToTest", "BindObdiiChannels", "IdentifyVehicle", "SaveExternalDeviceSettings",
    "SaveKlnSettings", "SaveObdiiSettings", "SendPidUnitParameter", "SetMotorControllerThrottle", "SetTestAirSpeed",
    // clang-format on
};

using Hooks = app::OpenedWindow;

TEST_F(Hooks, AreAllConnectedWhenTheProgramHasStarted) {
  std::vector<std::string> unconnected;
  for (const QString& name : app::UnconnectedHooks()) unconnected.push_back(name.toStdString());
  EXPECT_THAT(unconnected, testing::UnorderedElementsAreArray(awaitedHooks));
}

}  // namespace
