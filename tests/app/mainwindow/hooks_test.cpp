// Whatever an area needs of another one, somebody does.
#include <gmock/gmock.h>

#include "tests/app/mainwindow/opened_window.h"

namespace {

// Of areas that are still to come. Each strikes its own.
const std::vector<std::string> awaitedHooks = {
    // clang-format off
    // Windows of hot keys, and the countdown that the page keys start.
    "StartSteadyTimer",

    // What the test set-up and the calibrations wait for.
    "AddObdiiQuery", "EcuRpm", "EgaStatusText", "SendEgaCommand",
    "SequenceFileName", "ShowSequencer",

    // What the configuration windows tell the outside sources.
    "EcuListenerState", "SendExtChannelScale",

    // Sequencer and step tests.
    "MoveStepIndex",
    "AddProfileGpsChannels", "DrawGpsPosition", "EndStepTest", "LoadStepTestSettings", "PrepareStepTest",
    "SaveStepTestSettings", "SendStepThrottle", "StartSequencer", "StartSteadyTest", "StartStepTest",
    "StepTargetChanged", "StepTestFrame", "StopSequencer",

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
