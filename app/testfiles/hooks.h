#pragma once

#include <QString>

#include "app/services/services.h"
#include "app/testfiles/test_list.h"

namespace app {

// The vehicle's own electronics, as far as a link to them is open. `text` is the protocol or the type of its ECU.
struct VehicleElectronics {
  enum { None, Obdii, Ecu } link = None;
  int make = -1;  // of an ECU: 0 Suzuki, 1 Honda, 2 Kawasaki, 3 API Tech, 4 Yamaha, 5 BMW
  QString text;
};

// Has the engine show one test, or with -1 all, as the list describes them. An option above 0 (HPCalcOptions) has it
// calculate their power too, and HPC_ALL counts as an edit.
void RecalculateTests(int option, int test);

// What the test files need of the areas above them.
namespace hooks {
// The main window's refresh after a change of tests: RecalculateTests, then everything that shows them.
inline Hook<void(int option, int test)> UpdateAll{"UpdateAll", RecalculateTests};

inline Hook<void()> UpdateButtons{"UpdateButtons"};  // toolbar and menus follow the tests and the run

// A test is as its file: it was opened (`before` is none) or saved, or has come back in the place of another state.
inline Hook<void(int test, TestId before)> TestStored{"TestStored"};

inline Hook<void()> CloseCommentWindow{"CloseCommentWindow"};  // its test may be the one that goes

inline Hook<VehicleElectronics()> IdentifyVehicle{"IdentifyVehicle"};
}  // namespace hooks

// Connects what services and channels need of the test files. Once, before the main window loads.
void ConnectTestFiles();

}  // namespace app
