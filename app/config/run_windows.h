#pragma once

#include <cstdint>

// The windows of a run and the state of the sequencer, for the areas that lie below them.
namespace app {

// The test set-up window, frmTestData, derives from this.
class TestSetupWindow {
 public:
  virtual void SetEnable(bool enabled) = 0;     // its fields; while they are locked Start reads "Stop"
  virtual void OfferUnblock() = 0;              // Start turns green, reads "Unblock" and frees the fields only
  virtual bool OffersUnblock() const = 0;       // until SetEnable
  virtual void PrepareStart() = 0;              // takes what is being typed
  virtual void AskTestName() = 0;               // the first tab, with the focus in txtTestName
  virtual void ShowTestName() = 0;              // that of the next test, and its number
  virtual void LoadControls() = 0;              // all that identifies the next test
  virtual bool AreTestTypesLocked() const = 0;  // optTestType
  virtual void ChooseInertialTest() = 0;
  virtual void ChooseTestType(int mode) = 0;            // optTestType(mode), with its handler, which sends the mode
  virtual void TakeSteadyTarget(float rpm) = 0;         // into txtSteadyRPM, with its validate step
  virtual void ShowTestTypeTab() = 0;                   // tab 3 of stab
  virtual void ReleaseBrakeSlider() = 0;                // vBrake goes to 0
  virtual void ChooseFixedRatio() {}                    // optRatioMode, with its handler
  virtual void ShowEngineInertia() {}                   // txtEngInertia, as the configuration has it
  virtual void UpdateBrakeMapButton() {}                // a map of the brake was switched on or off
  virtual void UpdateWeatherCon(bool /*connected*/) {}  // weather station 1 has come or gone
  virtual void TakeWeather() {}                         // that of the next test was corrected elsewhere

 protected:
  ~TestSetupWindow() = default;
};
TestSetupWindow* OpenTestSetup();  // null while it is closed

// A window that takes the buttons of the unit's remote console while it is open.
enum class ConsoleButton { Start, Menu, Minus, Plus };
class ConsoleWindow {
 public:
  virtual void Press(ConsoleButton button) = 0;

 protected:
  ~ConsoleWindow() = default;
};
class ConsoleMenuWindow : public ConsoleWindow {};  // frmRemotePopup, the console's own menu
class RatioWindow : public ConsoleWindow {};        // frmRatio; it takes Start only
class LoadCellWindow : public ConsoleWindow {       // frmLoadCell, the wizard
 public:
  virtual void LoadCellsChanged() {}  // a unit has come and its cells are calibrated, or it has gone
};

enum SequencerType : int16_t { SEQ_FIXED_PROFILE, SEQ_SCRIPT, SEQ_DRIVE_PROFILE };

// The sequencer keeps this up to date.
struct SequencerFlags {
  int16_t sequencer_type = SEQ_SCRIPT;
  bool SequencerRunning = false;
  bool ScriptRunActive = false;
  int16_t stop_engine = 0, stop_air_speed = 0;  // when a run or the program ends
  int16_t time_to_stop_airspeed = 10;           // seconds
};
extern SequencerFlags SequencerState;

}  // namespace app
