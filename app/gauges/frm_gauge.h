#pragma once

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/gauges/box_settings.h"
#include "app/gauges/movable_parts.h"

namespace app {

class MDIgauge;

// The dashboard: boxes that show live channels, wherever the operator puts them.
class frmGauge : public platform::Form,
                 public UnitWindow,
                 public FollowingWindow,
                 public ShowsChannelColours,
                 public DashboardWindow {
 public:
  using Box = gauge::Dialix41;
  static constexpr size_t predefinedBoxCount = 20;

  frmGauge();

  void Load() override;
  void Activate() override;
  void Resize() override;
  bool QueryUnload() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void KeyUp(int& key, int shift) override;

  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::Dashboard; }
  void ChannelListChanged() override;
  void SettingsChanged() override { UpdateGaugesSettings(); }
  void UpdateColors() override;
  void UpdateGaugeValues();
  void ConvertRanges(const UnitChange& units);
  void UpdateGaugesSettings();
  void Interchange_RPM_Controls();

  // Editing: dashboard_editing.cpp.
  Box* AddGaugeBox(int kind);  // null when there are too many
  void Select(Box* box);
  void mnFindHiddenControls_Click();
  void ColourDriveLabel();  // after the boxes

  // Layout and background: dashboard_layout.cpp.
  std::vector<Box*> ShownBoxes() const;  // the topmost first
  void SaveGaugeLayout();
  void LoadBackground();
  bool WasPlaced() const { return wasPlaced; }

  std::vector<Box*> gauge;  // one that was removed is only hidden
  QPointer<Box> sel_ctl;
  DriveModeLabel* lblStatus;
  RelayPanel* picRelays;
  QCheckBox *chkKeepVisible, *chkAlwaysOnTop;
  QComboBox* cmbOptions;
  platform::Timer Timer1{this, 100, [this] { Poll(); }};

 private:
  MDIgauge* Frame() const;  // null while it stands alone
  bool IsSetupMode() const { return mode == "gauges"; }
  void Poll();
  void ShowDriveMode(float driveMode);

  void MakeMenu();
  Box* NewBox();
  void PressBox(Box* box, int button);
  void ShowMenu(bool forBox);
  void ShowBoxOptions();
  bool FillBoxOptions();  // false when the selected box has none
  void ChooseBoxOption(int option);
  void RepeatLastBox();
  void RemoveAll();
  void ChooseStyle(int style);
  void ShowRelays(bool show);
  void BlockGauges();
  void CheckHiddenBoxes();
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

  void MakePredefinedBoxes();
  void ApplyDefaultBoxes();
  void Magnify(int quarters);
  void LayOutFirstDashboard();
  void LoadGaugeLayout(const GaugeLayout& layout);
  GaugeLayout CurrentLayout() const;
  void Export();
  void Import();
  void ReadPicture();
  void ChooseBackgroundColour();
  void ChooseBitmap();

  QString mode;
  bool wasPlaced = false;
  bool offersDefaults = false;  // no box was loaded
  int lastKind = gauge::E_GAUGE;
  QString bitmap, loadedBitmap;
  QPixmap picture;
  QMenu* mnbox = nullptr;
  QAction *mnPlainColour = nullptr, *mnShowPeak = nullptr, *mnShowRelays = nullptr, *mnBlockGauges = nullptr;
  platform::Timer Timer2{this, 1000, [this] { LoadBackground(); }};
  platform::Timer Timer3{this, 2000, [this] { CheckHiddenBoxes(); }};
  platform::Timer tmrKeep{this, 1000, [this] { SaveGaugeLayout(); }};  // the program may be killed at any moment
};

}  // namespace app
