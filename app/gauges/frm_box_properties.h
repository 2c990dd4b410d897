#pragma once

#include "app/gauges/box_settings.h"

namespace app {

// Edits one gauge in place: there is no Cancel. While it is open it can be handed another one.
class frmBoxProperties final : public ProgramWindow, public ColourPicker {
 public:
  frmBoxProperties();

  void ShowFor(gauge::Dialix41* box);  // above the window of that box
  void UpdateProp(gauge::Dialix41* box);
  void ShowLimits();
  void OfferOnlyChannel();  // channels, decimals and warning limits, until it closes

  void Load() override;
  void Activate() override;
  void Deactivate() override { platform::CommitField(); }
  void Unload() override;
  void KeyDown(int& key, int shift) override;

 private:
  // Channels and limits.
  platform::Layout ChannelFields();
  platform::Layout LimitFields();
  bool IsEditing() const { return edit_ctl && !cargando && EngineControl; }
  void FillChannelLists();
  void SelectChannelRows();
  void LayoutChannelRows();
  void ChooseChannel(int row);
  void TakeChannelDefaults();
  void UpdateOptionList(int key);
  void ChooseOption();
  void KeepMainWindowGauge();
  void ApplyRangeToSharedMaxima();
  void StoreDecimals(float decimals);
  float PerChannelUnit() const;
  void StoreWarning(int item, float limit);
  void UpdateChannels();

  // Style and colours: box_looks.cpp.
  platform::Layout LooksFields();
  void ShowLooks();
  void SelectSlot(int slot);
  void ApplyPickedColour(int colour) override;
  void ChooseStyle();
  void ChooseMask();
  void ShiftAllColours();
  void SpreadSoon();
  void Spread();

  QPointer<gauge::Dialix41> edit_ctl;
  bool only_channel = false;
  int channel_index = -1;
  int size_step = 60;
  int sel_colour = gauge::IDC_NUMBER;
  bool all_colours_changed = false;

  QLabel* lblBox = nullptr;
  QComboBox *cmbType = nullptr, *cmbSize = nullptr, *cmbOptions = nullptr, *cmbStyle = nullptr;
  std::array<QComboBox*, boxValues> cmbChannel{};
  std::array<QLabel*, boxValues> lblAssignedChannel{};
  QCheckBox* chkShowAllCh = nullptr;
  QLineEdit *txtUppB = nullptr, *txtLowB = nullptr, *txtDecimals = nullptr;
  QLineEdit *txtWarningMax = nullptr, *txtWarningMin = nullptr, *txtWarningTime = nullptr;
  std::array<QCheckBox*, 4> chkMask{};  // by the bits of GMASK_ENUM
  platform::OptionGroup optColor;
  std::array<platform::PictureBox*, boxColours> picColor{};
  platform::Timer Timer1{this, 1000, [this] { Spread(); }};
  platform::Timer Timer2{this, 2000, [this] { ApplyHexText(); }};
};

}  // namespace app
