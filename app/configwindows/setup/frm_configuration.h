#pragma once

#include "app/config/config.h"
#include "app/configwindows/setup/setting_fields.h"

namespace app {

// All settings that no other window edits. The bench profile, language, units and the chart's colours and sides change
// at once; the others with OK.
class frmConfiguration : public ProgramWindow, public UnitWindow {
 public:
  frmConfiguration();
  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;

  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::Configuration; }
  void UnitModelReported(int model) override;
  void UnitTextsChanged() override { ShowUnit(); }
  void UnitItemReceived(int /*item*/, const QString& /*data*/) override { ShowUnit(); }
  void UpdateEnables();

  int level = 0;  // AccessLevel of this opening; set before it is shown

 private:
  // configuration_pages.cpp
  platform::Layout BenchPage();
  platform::Layout RollersTable();
  platform::Layout UnitPage();
  platform::Layout RecordingPage();
  platform::Layout FiltersPage();
  platform::Layout UnitsPage();
  platform::Layout DisplayPage();
  platform::Layout OptionsPage();
  platform::Layout AccessPage();
  platform::Layout AboutPage();

  void ShowAll();
  void ShowProfile();
  void ShowUnit();  // its model, drive modes and texts, and the counters
  void ShowFonts();
  void ShowPasswordState();
  bool Apply();  // false when the operator has to correct something first
  bool ApplyPasswords();

  void ChooseProfile();
  void AddProfile();
  void DeleteProfile();
  void RenameProfile();
  void StoreProfile();
  void StoreRollers();
  void SendRollers();
  void ChangeDynoType();
  void ChooseDriveMode();
  void ChooseModel(int model);
  void SwitchModelDetection();

  void ChooseLanguage();
  void TakeLanguage();
  void ChooseFolder();
  void ResetMaintenance();
  void Export(bool allProfiles);
  void Import();
  void ResetAll();

  SettingFields fields{this};
  QTabWidget* stab;
  QComboBox *cmbProfiles, *cmbDriveMode, *cmbLanguage, *cmbFont;
  QLineEdit *txtDynoName, *txtRemoteHost, *txtFolder;
  NumberField* txtPrescaler;
  platform::OptionGroup optQVx;  // by model
  QLabel *lblDriveMode, *lblPasswordState, *lblUnitInfo, *lblTests, *lblHours;
  platform::PictureBox* picLogo;

  struct NewPassword {
    QLineEdit *typed = nullptr, *repeated = nullptr;
    QCheckBox* remove = nullptr;
  } password, serviceCode;

  bool shownConnected = false, isBenchShownTaken = false;
  platform::Timer tmrUnit{this, 500, [this] {
                            if (shownConnected != UnitConnected || isBenchShownTaken != IsBenchTaken()) ShowUnit();
                          }};
};

}  // namespace app
