#pragma once

#include "app/services/services.h"

namespace app {

// Where the engine speed of the vehicle's own electronics comes from.
struct EcuRpmSource {
  int EcuRpmKey = 0;  // of its channel; 0 when none is bound
  bool ObdiiLinkOn = false;
};

// What the set-up and the calibrations need of other areas. A button is hidden while its hook is not connected.
namespace hooks {

// The run and the main window.
inline Hook<void()> DropEndOfTestHold{"DropEndOfTestHold"};  // the bench no longer slows down after the last run
inline Hook<void()> UpdateButtons{"UpdateButtons"};          // toolbar and menus follow the state of the run

// Outside sources. The commands of the exhaust gas analyser are 1 measure, 0 stop, 2 zero.
inline Hook<std::optional<QString>()> EgaStatusText{"EgaStatusText"};  // nothing without a port for it
inline Hook<void(int command)> SendEgaCommand{"SendEgaCommand"};
inline Hook<EcuRpmSource()> EcuRpm{"EcuRpm"};
inline Hook<void(int pid)> AddObdiiQuery{"AddObdiiQuery"};

// Sequencer and step tests.
inline Hook<void(int page)> ShowSequencer{"ShowSequencer"};   // frmSequencer; -1 leaves its page
inline Hook<QString()> SequenceFileName{"SequenceFileName"};  // of the script or profile in use, if any
inline Hook<void()> PrepareStepTest{"PrepareStepTest"};

}  // namespace hooks

}  // namespace app
