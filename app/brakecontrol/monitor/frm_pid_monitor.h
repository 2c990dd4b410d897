/*
 * Declares the monitor window, whose methods are spread over several source files by subject, as
 * the groups below show. Traffic runs both ways through the same fields: an edit or a step goes
 * out through SendField, and a value from the unit comes in through UpdateSettings and is shown by
 * ShowField. The maps of fields, modes and option boxes connect keys, modes and bits with their
 * controls and are filled while the pages are built. Qt owns the controls, so the plain pointers
 * here are for access and not for deletion.
 */
#pragma once

#include <QElapsedTimer>
#include <map>

#include "app/brakecontrol/monitor/brake_pulse_test.h"
#include "app/brakecontrol/monitor/controller_fields.h"
#include "app/channels/channels.h"
#include "app/config/config.h"

namespace app {

// The brake controller, live: value boxes and four scrolling graphs beside the tabs on which it is driven and tuned.
class frmPIDMonitor : public ProgramWindow,
                      public UnitWindow,
                      public ShowsChannelColours,
                      public ShowsRatioUpdate,
                      public GaugeWindow {
 public:
  frmPIDMonitor();

  void Load() override;
  void Activate() override;
  void Resize() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void KeyUp(int& key, int shift) override;

  // The way in from the unit: it shows a value that has come back and does not send it out again.
  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::Monitor; }
  void UnitChanged() override;
  void UnitTextsChanged() override;
  void ChannelListChanged() override;
  void FrameReceived() override { UpdateChannels(false); }
  // A received frame asks for an ordinary update; ShowUnit forces one after the gauges have been
  // bound anew.
  void UpdateChannels(bool force);
  void UpdateColors() override;
  void RatioUpdateSwitched(bool on) override;

  // Marks a mode on the buttons and sends nothing; ChooseMode is the one that switches the unit.
  void SelectMode(int mode);
  void ResetControllerFields();
  void UpdatePidMapButton();
  void UpdateTDstatus();
  void StopPulseTest() { pulseTest.Stop(); }
  void mousewheel(int keys, int rotation, int x, int y);

  void ShowSteadyTimer(int seconds);
  // False when the countdown is over.
  bool CountDownSteadyTimer();
  void HideSteadyTimer() { txtSteadyTimer->hide(); }

  // The key must have a field: at() throws for any other. Keys that may have none are to be looked
  // up with ControllerFieldOf first.
  NumberField* Field(int key) const { return fields.at(key); }
  QLineEdit* txtSteadyTimer;

 protected:
  bool eventFilter(QObject* control, QEvent* event) override;

 private:
  using Gauge = gauge::Dialix41;
  // The values are tab positions and must follow the order in which the constructor adds the tabs.
  enum Tab { TestTab, AdvancedTab, SuppliesTab, RoadTab };
  static constexpr int mostSupplies = 8;

  // frm_pid_monitor.cpp: the window, its menu and its keys.
  void BuildPopupMenu();
  void OpenPopupMenu(Gauge* graph);
  void LoadSwitches();
  void ChooseScrollSpeed(int speed);
  void ShowAdvancedOptions();
  void ShowMetrics();
  void ShowUnit();
  void FitToUnit();
  void ScaleControls();
  void LayoutBesideTabs();

  // monitor_graphs.cpp: value boxes and graphs.
  QWidget* BoxRow(const char* rowName, const char* boxName, const char* setting, std::vector<int> keys);
  platform::Layout Graphs();
  Gauge* NewGraph(const char* name);
  void GraphPressed(Gauge* graph, int button, int x);
  bool AskFullScale(Gauge* graph);
  void LoadGaugeSettings();
  void SaveGaugeSettings() const;
  void ConfigureGraphs();
  void ClearGraphs();
  void ApplyFifoSetting();
  void ApplySplit();
  void SupplyDerivedChannels();
  std::array<Gauge*, 4> AllGraphs() const { return {picControl, picRPM, picCell, picAWD}; }

  // monitor_fields.cpp: the controller's parameters and modes.
  platform::Layout TestPage();
  platform::Layout RoadPage();
  NumberField* NewField(int key, int characters = 5);
  platform::Item ModeButton(int mode, const QString& tip);
  void SendField(int key, float value);
  void FinishEdit(const ControllerField& field);
  void EditPrescaler(double value);
  void ShowField(const ControllerField& field, double value);
  void ColourField(int key);
  void ChooseMode(int mode);
  void ChooseDriveMode();
  void ChooseRatioMode();
  void UpdateRampSpeedFields();
  void UpdatePrescalerLock();
  void RearAxleEnable();
  // Null when the control is not one of the number fields, or is null itself.
  const ControllerField* FieldAt(const QWidget* control) const;
  void StepFocusedField(const ControllerField& field, int direction, bool byKey);
  void SendFieldValue(const ControllerField& field, double value);

  // monitor_options.cpp: the unit's option words and the power supplies.
  platform::Layout AdvancedPage();
  platform::Layout SuppliesPage();
  void SetOptionBits(int mask, int bits);
  void ShowOptionWord();
  void ShowOptionWord2();
  void EnableResistance();
  void RefreshVrxTable();

  struct ValueBox {
    Gauge* gauge;
    QString setting;
  };
  struct SupplyRow {
    QLabel *caption, *status, *ohm;
    QLineEdit *current, *resistance;
  };
  // The button switches the mode, and the option beside it merely shows which one is on.
  struct ModeControls {
    QPushButton* button;
    QRadioButton* caption;
  };

  std::vector<ValueBox> boxes;
  Gauge *picControl, *picRPM, *picCell, *picAWD;
  // Guarded, because the menu entry reads it later than the click that set it. It is null when the
  // menu was not opened on a graph.
  QPointer<Gauge> PopupGauge;
  QTabWidget* stab;
  // By the unit's command key. The boxes are made by NewField, once for each key.
  std::map<int, NumberField*> fields;
  std::map<int, ModeControls> modes;
  std::map<int, QCheckBox*> chkOptions;  // by their bit
  std::array<SupplyRow, mostSupplies> supplies;
  platform::OptionGroup optSteps;
  QComboBox *cmdAWDmode, *cmbRatioMode, *cmbPWM, *cmbTC_EH;
  QPushButton *cmdUpdateRatio, *cmdPIDmap;
  QCheckBox *chkMouseWheel, *chkEnableRmeas, *chkLegacyOff;
  QLabel *lblTI, *lblPeriod, *lbTtime, *picMetrics;
  QToolButton* lblFW_ver;
  QMenu* mnPopup;
  QAction *mnDisableAWDgraphs, *mnSplit, *mnEnableFifo, *mnShowAdvanced, *mnProperties;
  // By scroll speed: the index is also the value that is stored.
  std::array<QAction*, 3> mnSpeed;

  int ScrollSpeed = 1, FramesUntilRefresh = 0;
  QElapsedTimer sinceRefresh;
  double MeanRefreshPeriod = 0;  // ms
  int OptionWord = 0, OptionWord2 = 0;
  app::Resize Resizer;
  BrakePulseTest pulseTest;

  // Runs while the readings are on display, switched by Ctrl+F1.
  platform::Timer timer20{this, 17, [this] { ShowMetrics(); }};
  // Started by Resize and stopped by its own action, so it delays one scaling and does not repeat
  // it.
  platform::Timer tmrResize{this, 1000, [this] { ScaleControls(); }};
};

// The backgrounds of its fields and buttons.
namespace monitor_colours {
// The bytes stand in the order blue, green, red: 0x0000FF is red, and 0xFFC0C0 is a pale blue.
constexpr int white = 0xFFFFFF, lightBlue = 0xFFC0C0, lightGrey = 0xF0F0F0, green = 0x00FF00, red = 0x0000FF;
}

}  // namespace app
