/*
 * Keeps the set-up of the next run in step between the operator, the settings and the unit.
 * Controls store through handlers that OnEdit wraps, and these stay silent while cargando is set,
 * so code that fills a field under a Loading neither stores nor sends. Load fills the fields
 * through LoadAll, then unlocks them with SetEnable, and sets up the resizer last. The unit's
 * echoes arrive in UpdateSettings. SetEnable(false) locks the pages for a run and stops tmrRatio
 * and tmrWeather, and SetEnable(true) starts both again.
 */
#pragma once

#include <array>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/next_weather.h"
#include "app/testsetup/run_limits.h"
#include "platform/forms/controls.h"

namespace app {

// Prepares the next run: vehicle, engine speed, weather and kind of test on four pages, and beside them throttle,
// brake, fan and Start. It lies in the gauges' frame. Each page has a file of its own.
class frmTestData : public ProgramWindow,
                    public TestSetupWindow,
                    public UnitWindow,
                    public FollowingWindow,
                    public ShowsRatioUpdate {
 public:
  // These are tab indices, so their order must match the order in which the constructor adds the
  // pages. TurnPage, ShowEnables and ShowTestTypeTab address pages by them.
  enum { VehicleTab, EngineRpmTab, WeatherTab, TestTypeTab };

  frmTestData();

  void Load() override;
  void Deactivate() override;
  void Resize() override;
  // Saves which tab is open and returns true in every case, so this window does not hold up its
  // own closing.
  bool QueryUnload() override;
  // Saves the layout first, even when the program is closing or EngineControl is gone; only then
  // may it return early. While a drive cycle runs it just sends throttle 0. Otherwise it releases
  // the hand controls, unless a run or a sequence goes on.
  void Unload() override;
  // Takes the key by setting it to 0 at once and puts it back only when no branch wants it. A new
  // shortcut must therefore stand before the last branch, which hands the key on.
  void KeyDown(int& key, int shift) override;
  void KeyUp(int& key, int shift) override;
  void KeyPress(int& character) override;

  void LoadAll();           // every field, from the settings and the engine
  void UpdateQVxEnables();  // what the unit, the bench and the options offer
  void cmdEmpezar_Click();
  void cmbAWDmode_Click();
  void UpdateGearsList();
  void LoadStepTestData();
  void LoadRampBoxes();
  void LoadRatioFields();
  void LoadStartStop();
  void ArrangeSliders();
  void ShowThrottleValue(float percent);  // sends nothing
  void ShowSequenceFileName();
  void ShowSequencerStatus(const QString& text, float throttle);

  // Compares with the previous lock, so a second lock in a row does not lend the keyboard again,
  // and only a real unlock returns it. It also withdraws an offered Unblock, so OfferUnblock has
  // to come after it.
  void SetEnable(bool enabled) override;
  void OfferUnblock() override;
  bool OffersUnblock() const override { return offersUnblock; }
  void PrepareStart() override;
  void AskTestName() override;
  void ShowTestName() override;
  void LoadControls() override;
  bool AreTestTypesLocked() const override { return isLocked; }
  void ChooseInertialTest() override;
  void ChooseTestType(int type) override;
  void TakeSteadyTarget(float rpm) override;
  void ShowTestTypeTab() override { stab->setCurrentIndex(TestTypeTab); }
  void ReleaseBrakeSlider() override { ShowBrakeValue(0); }
  void ShowRatio();
  void ChooseFixedRatio() override;
  void ShowEngineInertia() override;
  void UpdateBrakeMapButton() override;
  void UpdateWeatherCon(bool connected) override;
  void TakeWeather() override;

  // Ignores echoes of CMD_PID_TARGET and CMD_MIN_RPM until the link has reached LINK_STOPPED and
  // while a sequence runs. A key without a case in the switch changes nothing.
  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::SetUp; }
  void SettingsChanged() override;
  void RatioUpdateSwitched(bool on) override;

  QTabWidget* stab;
  platform::OptionGroup optRatioMode, optTestType, optTimeRate, optStopMode;

 private:
  static constexpr int derivedColour = 0xFFC0C0, typedColour = 0xD0FFFF, goodColour = 0xC0FFC0, red = 0x0000FF;

  // OnEdit: a handler that runs for the operator's changes only. FlagBox: a box that keeps its flag by one.
  std::function<void()> OnEdit(std::function<void()> handler);
  // The handler and the flags list keep the address of the caller's flag, not a copy, so the flag
  // must outlive this window. A click stores 1 or 0, while ShowFlags ticks the box for any value
  // other than 0.
  template <class... R>
  QCheckBox* FlagBox(const char* name, const char* caption, int16_t& flag, const R&... rest) {
    QCheckBox* box = platform::Check(name, caption);
    flags.push_back({box, &flag});
    platform::Give(box, OnEdit([box, &flag] { flag = box->isChecked(); }));
    return platform::Named(box, name, rest...);
  }
  // A text box that is satisfied with little room, and fills what its page has.
  template <class... R>
  static QPlainTextEdit* SmallMemo(const char* name, const R&... rest) {
    struct Small : QPlainTextEdit {
      QSize sizeHint() const override { return {90, 60}; }
    };
    auto* memo = new Small;
    // Tab moves on to the next control instead of entering a tab character in the text.
    memo->setTabChangesFocus(true);
    return platform::Named<QPlainTextEdit>(memo, name, rest...);
  }
  void ShowFlags();
  void ReserveRoom();
  QToolButton* HelpButton(int text);
  void ShowEnables();
  void LendKeyboard();
  void ReturnKeyboard();
  void StoreSetupFields();
  // Wraps round at both ends, because count is added before the remainder is taken: from page 0 of
  // 4, one step back gives (0 - 1 + 4) % 4 = 3.
  void TurnPage(int pages);
  // A lone echo only starts the deadline; the next one counts if it comes before that has passed.
  // A mode above TM_SEQUENCER is taken as TM_INERTIAL, and a negative one leaves the type alone.
  void EchoMode(int mode);
  void LayOutAgain(bool force);

  std::vector<std::pair<QCheckBox*, int16_t*>> flags;
  bool isLocked = false, offersUnblock = false;
  // A QPointer, since the widget may be destroyed during the run; it then reads as null and the
  // tab bar gets the focus instead.
  QPointer<QWidget> keyboard;  // that has it again after the lock
  // Numbers the help buttons as they are created, so that each gets its own imgHelp name.
  int helpButtons = 0;
  platform::Deadline modeEchoFollows;  // until then a second echo of the mode counts
  app::Resize resizer;
  platform::Timer tmrResize{this, 1000, [this] { LayOutAgain(false); }};

  // --- Vehicle -------------------------------------------------------------------------------------------------------
  platform::Layout VehiclePage();
  QWidget* DriveModePanel();
  void LoadVehicleLists();
  void LoadDriveModes();
  void MatchDriveMode();
  void WatchNamePart(QLineEdit* box, QString& part);
  void ListModels();
  void StoreTestName();
  void StoreComments();
  void UpdateFolderOption();
  void ChooseEngineType();
  void ChooseDisplacement();
  void StoreTyreSize();
  void TakeTyreDiameter();
  void SwitchAwdLink();
  void ShowAwdLink();
  void MoveWheelBase();
  void ShowWheelBaseDrive();

  QLineEdit *txtTestName, *txtTestNum, *txtCustomer, *txtPlate, *txtYear, *txtEmail, *txtTireSize;
  QComboBox *txtBrand, *txtModel, *cmbEngineType, *cmbDisplacement, *cmbAWDmode;
  NumberField *txtEngInertia, *txtTireDiameter;
  QLabel *lblEngInertia, *lblEngInertiaUnit, *lblAWDmode;
  QPlainTextEdit* txtComentario;
  QCheckBox *chkGenerateTestName, *chkLinkActive;
  QToolButton *picFolder, *cmdWheelBaseGo, *imgLinkHelp;
  QWidget* picDriveMode;

  // --- Engine speed --------------------------------------------------------------------------------------------------
  platform::Layout EngineRpmPage();
  void ChooseRatioMode(int mode);
  void StoreRatio(float ratio);
  void StoreGearsList();
  void TestRatioNow();
  void tmrRatio_Timer();

  NumberField* txtRatio;
  QComboBox* cmbRpmDivide;
  QCheckBox* chkSimulate;
  QPushButton* cmdUpdateRatio;
  QGroupBox* fraGearsList;
  QPlainTextEdit* txtGearsList;
  QLabel *lblCalcRatio, *lblGearVal;
  // Stands still during the lock, so PrepareStart calls tmrRatio_Timer itself where the run needs
  // a fresh ratio.
  platform::Timer tmrRatio{this, 500, [this] { tmrRatio_Timer(); }};
  // Stops itself after its first tick, so it commits a typed ratio once per start.
  platform::Timer tmrTypedRatio{this, 6000, [this] { txtRatio->Commit(), tmrTypedRatio.stop(); }};

  // --- Weather -------------------------------------------------------------------------------------------------------
  platform::Layout WeatherPage();
  void LoadWeatherFields();
  void ShowWeatherValues(int station);
  void ShowWeatherPort();
  void UpdateCorrectionFactor();
  void StoreCorrectionFactor();
  void tmrWeather_Timer();

  NextWeather weather;
  std::array<NumberField*, 2> txtTemp, txtHumedad, txtPresion;
  std::array<QLineEdit*, 2> txtID;
  NumberField *txtAirDensity, *txtTempForCorrection;
  QLineEdit* txtCorrFact;
  QComboBox *cmbWSCorrection, *cmbAirIntake;
  QLabel *lblCelsius, *lblmbar;
  QPushButton* lblCOM;
  QGroupBox* fraWS2;
  platform::Timer tmrWeather{this, 500, [this] { tmrWeather_Timer(); }};

  // --- Test type -----------------------------------------------------------------------------------------------------
  platform::Layout TestTypePage();
  QWidget* TestTypePanel();
  QWidget* RangeFrame();
  QWidget* RampFrame();
  QWidget* RampAdvancedFrame();
  QWidget* StartStopFrame();
  QWidget* StopFrame();
  QWidget* SteadyFrame();
  QWidget* StepFrame();
  QWidget* AfterRunPanel();
  NumberField* LimitBox(const char* name, Limit limit, bool isSpeed);
  void MarkTestType(int type);  // marks the type and chooses it, also when it is marked already
  void MarkStoredTestType();    // marks only: whoever has the bench keeps his type
  void optTestType_Click(int type);
  bool StepTestType(int key);  // false unless it is an arrow key on one of them
  void LoadTestTypeFields();
  void ShowTestTypeFrames();
  void RefreshRampUnitFields();
  void StoreLimit(Limit limit, bool isSpeed, float value);
  void StoreRamp();
  void HoldTarget(float rpm);
  std::function<void()> AdvancedSettings();  // of the chosen type, behind cmdAdvanced; none for most
  void StoreStepList(const QString& lines);

  QWidget *picTestTypes, *picAfterRun;
  QGroupBox *fraRPMrange, *fraRamp, *fraRampAdvanced, *fraInertia, *fraStop, *fraSteady, *fraStep, *fraBrakeTorque,
      *fraSequencer;
  // KeyPress searches both arrays for the focus to decide whether the ramp limits are given as
  // engine or road speeds, so every entry must be created before a key can arrive.
  std::array<NumberField*, 3> rpmBoxes, speedBoxes;  // by Limit
  std::array<QLabel*, 3> lblKmh;
  QLabel* lblRampCourse;
  std::array<QToolButton*, 3> imgStop;
  NumberField *txtRampTime, *txtRampRate, *txtSteadyRPM2, *txtTorqueDemand, *txtDecelBrake, *txtDecelRamp;
  QCheckBox *chkSteadyInertia, *chkBrakeDecayControl, *chkBrake;
  QLineEdit* txtCoastingData;
  QPlainTextEdit* txtStepList;
  QComboBox* cmbTHR;
  QPushButton *cmdAdvanced, *cmdSetMode, *cmdGo;
  QLabel *lblSequencer, *lblSequencerFile, *lblSequencerStatus;
  // StoreSetupFields clears it before it shows the frames again, so an edit there closes the
  // advanced ramp settings.
  bool showsRampAdvanced = false;

  // --- Throttle, brake, fan and Start --------------------------------------------------------------------------------
  struct Presets {
    const char *name, *key, *prompt, *title;
    // A plain function pointer, so that a constexpr table can hold it; only a lambda without
    // captures fits.
    Plausible (*range)();
    std::array<int, 10> standard;
  };
  platform::Item PresetButtons(const Presets& presets, int first, int count, std::function<void(float)> use);
  QWidget* ThrottleFrame();
  QWidget* SliderPanel();
  QWidget* RecordFrame();
  void MoveBrake();
  void ShowBrakeValue(float percent);
  void ShowBrake();  // that which is on in the unit
  void ShowAirSpeedValue(float percent);
  void ShowSlider(QSlider* slider, QLabel* label, float percent);
  void ShowStart(const QString& caption, int colour);

  QGroupBox* fraThrottle;
  QWidget *picSliders, *picRunOptions, *picThrottleOptions, *picEGA;
  QSlider *vThrottle, *vBrake, *vAir;
  QLabel *lblTHR, *lblBRK, *lblAIR, *lblEGAStatus, *lblNoRatio;
  QPushButton *cmdEmpezar, *cmdStartStopEGA;
  QCheckBox* chkEngineOff;
  bool EgaRunning = false;
};

}  // namespace app
