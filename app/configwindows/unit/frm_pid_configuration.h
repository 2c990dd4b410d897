#pragma once

#include <array>
#include <map>

#include "app/config/config.h"

namespace app {

// All parameters of the unit in one table, with its relays and its two option words.
class frmPIDConfiguration : public ProgramWindow, public UnitWindow {
 public:
  frmPIDConfiguration();
  void Load() override;
  void Activate() override;
  void Unload() override;
  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::ParameterTable; }

  platform::FlexGrid* grd;
  grid oGrd;

 private:
  platform::Layout OptionWords();
  void ShowParameter(int key, double value);
  void ShowParameters();
  void Edit(QString& text);
  QString Send(int key, float value);
  void SetOptionBits(int key, int mask, int bits);
  void Recall();
  void ReleaseOutputs(bool forGood);

  struct OptionBits {
    int key, mask;
    QCheckBox* box;  // or
    QComboBox* list;
  };
  std::vector<OptionBits> options;
  std::array<QLabel*, 8> lblRelay{};
  QLabel* lblHint;
  std::map<int, int> switchedOn;  // outputs that were set here; of the relays, which ones
  platform::Timer tmrShow{this, 500, [this] { ShowParameters(); }};  // the unit's whole set comes without an echo
};

}  // namespace app
