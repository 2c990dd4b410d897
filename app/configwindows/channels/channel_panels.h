#pragma once

#include <array>

#include "app/configwindows/channels/channel_table.h"
#include "platform/forms/plot.h"

namespace app {

// The frames beside the channel table: live value, conversion, formula, CAN definition and points of the selected
// channel. Every edit goes to the engine at once.
class ChannelPanels {
 public:
  ChannelPanels(platform::Form* window, std::function<void()> edited) : window(window), edited(std::move(edited)) {}
  platform::Layout Controls();  // makes them

  void Select(int index);  // -1 hides all but the live value
  int SelectedChannel() const { return channel; }
  void ShowLiveValue(bool isFresh);
  void ShowCanFrames();             // whatever the channel is
  bool HoldsFaultyFormula() const;  // typed and not stored
  void HideEditor() { oGrd2.OcultarCajas(); }
  void RestoreColumns() { oGrd2.CargarColWidths(); }

 private:
  QGroupBox* MiscFrame();
  QGroupBox* CanFrame();
  QGroupBox* PointsFrame();
  bool IsTyping() const { return !window->cargando && channel >= 0; }

  void FillMiscPanel();
  void FillUserTypeList();
  void ChooseUserType();
  void StoreFormula();
  void AddToNewTests();

  void ShowCanChannel();
  int CanChannel() const;  // -1 when the selected channel is none
  void StoreCan(int field, int value);
  void StoreCanAddress();

  void ShowPoints();
  void StorePoint(int col, QString& text);
  void TakePointsOfTable();
  void DrawInterpolationCurve();

  platform::Form* const window;
  const std::function<void()> edited;  // what the channel's row shows
  int channel = -1;

  QLabel *lblRealTimeName = nullptr, *lblRealTimeUnit = nullptr, *lblRealTimeValue = nullptr, *lblRealTimeHEX = nullptr;
  QGroupBox *fraMisc = nullptr, *fraCalculated = nullptr, *fraInterpolation = nullptr, *fraCAN = nullptr,
            *fraCAN_baud = nullptr;
  QLineEdit *txtChType = nullptr, *txtRawScale = nullptr, *txtFormula = nullptr, *txtCAN_channel = nullptr,
            *txtCAN_address = nullptr;
  NumberField *txtUsrScale = nullptr, *txtOffset = nullptr;
  QLabel *lblUserScale = nullptr, *lblOffset = nullptr, *lblFormulaFault = nullptr;
  QComboBox *cmbUserType = nullptr, *cmbCAN_position = nullptr, *cmbCAN_size = nullptr, *cmbCAN_scale = nullptr;
  std::array<QComboBox*, 2> cmbCANkbaud{};
  QCheckBox *chkSigned = nullptr, *chkInterpolacion = nullptr, *chkAddToNewTests = nullptr, *chkCAN_enabled = nullptr,
            *chkCAN_big_endian = nullptr;
  platform::OptionGroup optCAN_shift;
  platform::Plot* picCurva = nullptr;
  platform::FlexGrid* grd2 = nullptr;
  grid oGrd2;
};

}  // namespace app
