#pragma once

#include <QString>
#include <functional>

#include "app/config/config.h"
#include "app/services/services.h"

// What a run needs of the areas above it. Their owners set it when the program starts.
namespace app {

// The test set-up window, frmTestData, derives from this.
class TestSetupWindow {
 public:
  virtual void SetEnable(bool enabled) = 0;     // its fields and its Start button, which are locked while a test runs
  virtual void OfferUnblock() = 0;              // Start turns green, reads "Unblock" and frees the fields only
  virtual bool OffersUnblock() const = 0;       // until SetEnable
  virtual void FocusStart() = 0;                // cmdEmpezar
  virtual void AskTestName() = 0;               // the first tab, with the focus in txtTestName
  virtual void ShowTestName() = 0;              // that of the next test, and its number
  virtual void LoadControls() = 0;              // all that identifies the next test
  virtual bool AreTestTypesLocked() const = 0;  // optTestType
  virtual void ChooseInertialTest() = 0;
  virtual void ReleaseBrakeSlider() = 0;  // vBrake goes to 0

 protected:
  ~TestSetupWindow() = default;
};
TestSetupWindow* OpenTestSetup();  // null while it is closed

// A window that takes the buttons of the unit's remote console while it is open: the load cell wizard frmLoadCell, the
// gear ratio window frmRatio (Start only) and the console's own menu frmRemotePopup.
enum class ConsoleButton { Start, Menu, Minus, Plus };
class ConsoleWindow {
 public:
  virtual void Press(ConsoleButton button) = 0;

 protected:
  ~ConsoleWindow() = default;
};

// The sequencer keeps this up to date.
struct SequencerFlags {
  int16_t sequencer_type = 1;  // 0 fixed profile, 1 script, 2 drive profile
  bool SequencerRunning = false;
  bool ScriptRunActive = false;
  int16_t stop_engine = 0, stop_air_speed = 0;  // when a run or the program ends
  int16_t time_to_stop_airspeed = 10;           // seconds
};
extern SequencerFlags SequencerState;

struct RunControlNeed {
  using Step = std::function<void()>;
  using Switch = std::function<void(bool)>;

  // Main window.
  Switch ShowPicRec = [](bool) {};         // REC, in place of the toolbar
  Step HideGauges = DoNothing;             // makes way for a recording: closes the gauges or locks the set-up
  Switch ShowGaugesRunning = [](bool) {};  // the dials beside the chart
  Step UpdateButtons = DoNothing;          // toolbar and menus follow the state of the run
  std::function<void(int test)> ChangeSelCur = [](int test) { EngineControl->TestSelCUR(test); };
  std::function<bool()> DropCutTool = [] { return false; };  // false when it was not armed

  Step FindHiddenControls = DoNothing;  // of the gauges window: brings them back into sight

  // Sequencer and relays.
  std::function<void(int sequencer_type)> StartSequencer = [](int) {};
  Step StopSequencer = DoNothing;
  std::function<void(int relay, bool on)> RequestRelayState = [](int, bool) {};

  // Devices.
  std::function<void(int test)> AddExternalChannelsToTest = [](int) {};
  std::function<void(float percent)> SetTestAirSpeed = SendAirSpeed;

  std::function<void(int test)> AppendTestToDatabase = [](int) {};

  // Step and steady tests.
  Step PrepareStepTest = DoNothing, SendStepThrottle = DoNothing;
  Step StartStepTest = DoNothing, StartSteadyTest = DoNothing, EndStepTest = DoNothing;
  std::function<void(int position)> StepTestFrame = [](int) {};  // the test that is recorded has grown
  std::function<void(float rpm)> StepTargetChanged = [](float) {};

 private:
  static void SendAirSpeed(float percent);  // to the unit's own output
};
extern RunControlNeed AboveRunControl;

// What two of their windows look up. The run opens them by name, with CallOffered.
extern QString GaugeFrameMode;  // MDIgauge: empty before a run, "running" after it
extern bool ratio_go_next;      // frmRatio: its Continue goes on with the run

// Connects what the configuration needs of the run. Once, before the main window loads.
void ConnectRunControl();

}  // namespace app
