#include "app/configwindows/setup/frm_configuration.h"

#include <QDir>
#include <QFontDatabase>

#include "app/channels/channels.h"
#include "app/configwindows/hooks.h"
#include "app/configwindows/setup/config_file.h"
#include "app/configwindows/setup/frm_password.h"
#include "app/devices/devices.h"
#include "app/testfiles/testfiles.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

enum ConfigurationPage {
  PAGE_BENCH,
  PAGE_UNIT,
  PAGE_RECORDING,
  PAGE_FILTERS,
  PAGE_UNITS,
  PAGE_DISPLAY,
  PAGE_OPTIONS,
  PAGE_ACCESS,
  PAGE_ABOUT
};

static const char configFiles[] = "Configuration Files (*.cfg)|*.cfg";

frmConfiguration::frmConfiguration()
    : ProgramWindow("frmConfiguration", "Configuration", 47, Translated | Placed | BenchKeys | EscCloses) {
  // clang-format off
  Menus({Menu("mnFile", "File", 22, {
      Entry("mnOpen", "&Open Configuration...", [this] { Import(); }),
      Entry("mnSaveAll", "&Save with All Profiles...", [this] { Export(true); }),
      Entry("mnSaveSelected", "Save with the Selected &Profile...", [this] { Export(false); }),
      Separator,
      Entry("mnResetForms", "Reset &Window Positions", [] { DeleteSettingsSection("forms"); }),
      Entry("mnResetAll", "&Reset ALL", [this] { ResetAll(); }),
  })});
  Content(Column{
      stab = Tabs("stab", {{"&Bench", {}, BenchPage()},
                           {"&Unit and Link", {}, UnitPage()},
                           {"&Recording", {}, RecordingPage()},
                           {"F&ilters", {}, FiltersPage()},
                           {"Units and &Language", {}, UnitsPage()},
                           {"&Display", {}, DisplayPage()},
                           {"&Options", {}, OptionsPage()},
                           {"&Access", {}, AccessPage()},
                           {"Abou&t the Unit", {}, AboutPage()}}),
      ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { if (!fields.HasJustRefused() && Apply()) close(); }),
                Button("cmdCancel", "Cancel", Cancels, [this] { close(); })},
  });
  // clang-format on
  for (QGroupBox* frame : findChildren<QGroupBox*>())
    frame->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void frmConfiguration::Load() {
  ClampAwdLinkCorrection();
  picLogo->Picture(Icon("pictures/logo").pixmap(picLogo->minimumSize(), devicePixelRatioF()));
  LoadBrandLogo(*picLogo);
  ApplyAllUnitParameters(false);
  ShowAll();
  RestoreTab(this, stab);
  if (!stab->isTabEnabled(stab->currentIndex()) || !OpensEverything(level)) stab->setCurrentIndex(PAGE_UNITS);
  tmrUnit.start();
}

void frmConfiguration::Unload() {
  SaveTab(this, stab);
}

void frmConfiguration::KeyDown(int& key, int shift) {
  if (key != keys::F9 || !(shift & keys::WithCtrl)) return;
  ToggleTranslatorMode(this, std::exchange(key, 0), shift);
}

// --- Showing ---------------------------------------------------------------------------------------------------------

void frmConfiguration::ShowAll() {
  const Loading loading(this);
  fields.Show();
  txtRemoteHost->setText(Config.TcpRemoteHost);
  txtFolder->setText(DefaultFolder);
  cmbLanguage->clear();
  cmbLanguage->addItems(LanguageNames());
  cmbLanguage->setCurrentIndex(cmbLanguage->findText(LanguageSettings.name, Qt::MatchFixedString));
  ShowFonts();
  ShowPasswordState();
  ShowProfile();
}

void frmConfiguration::ShowProfile() {
  const Loading loading(this);
  FillDynoProfileCombo(cmbProfiles);
  cmbProfiles->setItemText(cmbProfiles->currentIndex(), Config.DynoName);  // the first one is not stored yet
  txtDynoName->setText(Config.DynoName);
  ShowUnit();
}

static QString UnitInformation() {
  const auto ofUnit = [](const QString& text) { return UnitConnected && !text.isEmpty() ? text : "---"; };
  const QStringList ovTypes = {"1 setting", "2 settings", "New Accel"};
  return QStringList{"Firmware   : " + ofUnit(UnitVersionText),
                     "MAC        : " + ofUnit(UnitMacText),
                     "PID Type   : " + ofUnit(UnitPidTypeText),
                     "OV  Type   : " + ofUnit(ovTypes.value(UnitOvType)),
                     "AWD        : " + ofUnit(UnitAwdText),
                     "HUB4-Enable: " + ofUnit(FourHubUnit ? "YES" : "NO"),
                     "Relays Type: " + ofUnit(ConsoleRelayMode != 0 ? "Vehicle Dyno" : "Custom Mode")}
      .join('\n');
}

void frmConfiguration::ShowUnit() {
  if (!EngineControl) return;
  const Loading loading(this);
  shownConnected = UnitConnected;
  fields.ShowImmediate();
  optQVx.Index(UnitModel());
  FillDriveModeCombo(cmbDriveMode, lblDriveMode);
  SelectComboByCode(cmbDriveMode, QString::number(int(UnitParameterOr(CMD_DRIVE_MODE, Config.DriveMode))));
  lblUnitInfo->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));  // its colons stand in line
  lblUnitInfo->setText(UnitInformation());
  lblTests->setText(QString::number(Usage.tests));
  lblHours->setText(FormatDecimals(Usage.hours, 2));
  Find<QPushButton>("cmdMaintenance")->setText(QString::number(Usage.maintenance));
  UpdateEnables();
}

void frmConfiguration::UnitModelReported(int) {
  Bench.Prescaler = int16_t(EffectivePrescaler(Bench.RollerTeeth[0]));
  ShowUnit();
}

void frmConfiguration::UpdateSettings(int& key, float& value) {
  const Loading loading(this);
  if (key == CMD_TEETH || key == CMD_TEETH2) fields.ShowImmediate();
  if (key == CMD_PRESCALER) txtPrescaler->Echo(value);
  if (key == CMD_DRIVE_MODE) SelectComboByCode(cmbDriveMode, QString::number(int(value)));
}

void frmConfiguration::UpdateEnables() {
  const bool isOpen = OpensEverything(level);
  for (const int page : {PAGE_BENCH, PAGE_UNIT, PAGE_RECORDING, PAGE_FILTERS, PAGE_OPTIONS, PAGE_ACCESS}) {
    stab->setTabEnabled(page, isOpen);
  }
  for (const char* entry : {"mnOpen", "mnSaveAll", "mnSaveSelected", "mnResetAll"}) {
    Find<QAction>(entry)->setEnabled(isOpen);
  }
  // Another bench or unit under a vehicle that drives would take its brake.
  isBenchShownTaken = IsBenchTaken();
  for (const int page : {PAGE_BENCH, PAGE_UNIT}) stab->widget(page)->setEnabled(isOpen && !isBenchShownTaken);
  Find<QLabel>("lblAtOnce")
      ->setText(isBenchShownTaken ? "The bench is in use: it stays as it is until then."
                                  : "Changes on this page are stored at once.");
  Find("cmdMaintenance")->setEnabled(isOpen);

  Find("cmdDeleteProfile")->setEnabled(Config.DynoCount > 1);
  Find("cmdSendTeeth")->setEnabled(UnitConnected);
  cmbDriveMode->setEnabled(UnitConnected);
  txtPrescaler->setEnabled(!Config.AutoPrescaler);
  for (int model = DEVICE_QV1; model <= DEVICE_QV6; ++model) optQVx[model]->setEnabled(!Config.AutoQvx);

  // Units up to the QV4 have one input, which measures the rollers, whichever axle drives them. The two of a QV5 are
  // either the front and the rear axle, or the two sensors of one axle.
  const int known = UnitConnected || !Config.AutoQvx ? UnitModel() : 0;
  const bool hasOneInput = known > 0 && known < DEVICE_QV5;
  const bool hasTwoSensors = UnitModel() == DEVICE_QV5 && Config.DynoType == DT_CAR_SINGLE_AXLE_2_SENSOR;
  Find<QLabel>("lblRollers", 0)->setText(hasOneInput ? "Rollers" : hasTwoSensors ? "First sensor" : "Front");
  Find<QLabel>("lblRollers", 1)->setText(hasTwoSensors ? "Second sensor" : "Rear");
  for (const char* ofRear : {"lblRollers", "txtDiameter", "txtTeeth", "txtInertia"})
    Find(ofRear, 1)->setEnabled(!hasOneInput);
  for (const int further : {2, 3}) Find("txtInertia", further)->setEnabled(!hasOneInput && !hasTwoSensors);
}

void frmConfiguration::ShowFonts() {
  const Loading loading(this);
  EnumerateFonts(cmbFont, true, {}, LanguageSettings.currentCharset);
  if (cmbFont->findText(LanguageSettings.font) < 0) cmbFont->insertItem(0, LanguageSettings.font);
  cmbFont->setCurrentIndex(cmbFont->findText(LanguageSettings.font));
}

void frmConfiguration::ShowPasswordState() {
  const bool isSet = !Config.ConfigurationPassword.isEmpty();
  password.remove->setEnabled(isSet);
  serviceCode.remove->setEnabled(!ServiceCode().isEmpty());
  const bool willBeSet = !password.remove->isChecked() && (isSet || !password.typed->text().isEmpty());
  const bool asks = Find<QComboBox>("PasswordLevel")->currentData().toInt() < ACCESS_TECHNICIAN;
  lblPasswordState->setText(!willBeSet ? "Not guarded: there is no password."
                            : asks     ? "Guarded: the password is asked for."
                                       : "Not guarded: a technician is never asked. Choose a lower level.");
  ForeColour(lblPasswordState, willBeSet && asks ? colours::ready : colours::waiting);
}

// --- OK --------------------------------------------------------------------------------------------------------------

bool frmConfiguration::ApplyPasswords() {
  for (const NewPassword& entry : {password, serviceCode}) {
    if (entry.remove->isChecked() || entry.typed->text() == entry.repeated->text()) continue;
    stab->setCurrentIndex(PAGE_ACCESS);
    ShowMessage("The two entries differ. Please type the password again.", MessageIcon::Warning);
    entry.typed->clear();
    entry.repeated->clear();
    entry.typed->setFocus();
    return false;
  }
  const auto record = [](const NewPassword& entry, const QString& former) {
    const QString typed = entry.typed->text();
    const bool isRemoved = entry.remove->isChecked();
    entry.typed->clear();
    entry.repeated->clear();
    entry.remove->setChecked(false);
    return isRemoved ? QString() : typed.isEmpty() ? former : ProtectPassword(typed);
  };
  // Who sets the first password goes on as he came in.
  if (OpensEverything(level)) level = std::max<int>(level, ACCESS_TECHNICIAN);
  Config.ConfigurationPassword = record(password, Config.ConfigurationPassword);
  ServiceCode(record(serviceCode, ServiceCode()));
  ShowPasswordState();
  return true;
}

bool frmConfiguration::Apply() {
  const QString folder = QDir::cleanPath(txtFolder->text().trimmed().replace('\\', '/')) + '/';
  if (txtFolder->text() != DefaultFolder && !(QDir::isAbsolutePath(folder) && folder != "/" && QDir().mkpath(folder))) {
    stab->setCurrentIndex(PAGE_RECORDING);
    ShowMessage("The folder '" + txtFolder->text() + "' cannot be created.", MessageIcon::Warning);
    return false;
  }
  if (!ApplyPasswords()) return false;
  if (txtFolder->text() != DefaultFolder) txtFolder->setText(DefaultFolder = folder);

  const auto filters = [] {
    return std::tuple(EngineControl->RollerFilter(), EngineControl->GlitchFilter(), Config.ClutchFilter);
  };
  const auto filtersBefore = filters();
  fields.Apply();
  Config.UserLevel = std::min<int>(Config.UserLevel, ACCESS_TECHNICIAN);
  LanguageSettings.font = cmbFont->currentText();
  SetTcpRemoteHost(txtRemoteHost->text().trimmed());
  RefreshAvailableChannels();
  if (filters() != filtersBefore) ApplyFiltersToTests(!Config.Auto_LP_Filter);
  return true;
}

// --- The bench profile -----------------------------------------------------------------------------------------------

void frmConfiguration::ChooseProfile() {
  if (cargando) return;
  const int type = Config.DynoType;
  if (!ChooseDynoProfile(cmbProfiles->currentIndex() + 1)) return ShowProfile();
  SetUnitModel(UnitModel());
  if (Config.DynoType != type) DynoTypeChanged = true;
  ShowProfile();
}

void frmConfiguration::AddProfile() {
  SaveDynoProfile();
  const int profile = AddDynoProfile(Config.SelectedDyno);
  Config.DynoName = "Dyno " + QString::number(profile);
  SaveDynoProfile(profile);
  StoreSetting("main/number_dynos");
  LoadDynoProfile(profile);
  ShowProfile();
  txtDynoName->setFocus();
}

void frmConfiguration::DeleteProfile() {
  const Message question{QString(LangText(texts::AskToDeleteProfile)).replace("%s", Config.DynoName),
                         MessageIcon::Question,
                         {},
                         Buttons::OkCancel,
                         true};
  if (Config.DynoCount < 2 || Ask(question) != Answer::Ok || !EngineControl) return;
  DeleteDynoProfile(Config.SelectedDyno);
  StoreSetting("main/number_dynos");
  SendDynoProfileToUnit();
  DynoTypeChanged = true;
  ShowProfile();
}

void frmConfiguration::RenameProfile() {
  const QString name = txtDynoName->text().trimmed();
  if (!name.isEmpty() && name != Config.DynoName) {
    Config.DynoName = name;
    SaveDynoProfile();
  }
  txtDynoName->setText(Config.DynoName);
  cmbProfiles->setItemText(cmbProfiles->currentIndex(), Config.DynoName);
}

// Loading it again carries what follows from it into the engine.
void frmConfiguration::StoreProfile() {
  SaveDynoProfile();
  LoadDynoProfile();
  RefreshAvailableChannels();
  ShowUnit();
}

// Both sides reckon with teeth and prescaler: were they to differ, every speed would be wrong.
void frmConfiguration::StoreRollers() {
  AllowDifferentTeeth(Bench.RollerTeeth[1]);
  StoreProfile();
  if (UnitConnected) SendRollers();
}

void frmConfiguration::SendRollers() {
  SendRollerSettingsToUnit();
  if (UnitModel() >= DEVICE_QV5) SendUnitParameter(CMD_TEETH2, float(Bench.RollerTeeth[1]));
}

void frmConfiguration::ChangeDynoType() {
  DynoTypeChanged = true;
  StoreProfile();
  // The list has fallen back to its first mode when the new type lacks the one in use.
  const bool hasModes = UnitModel() > DEVICE_QV4;
  if (hasModes && TextValue(cmbDriveMode->currentText()) != UnitParameterOr(CMD_DRIVE_MODE, 0)) ChooseDriveMode();
  if (!EngineControl) return;
  ApplyTwoSensorAxleMode(this);
  if (EngineControl) SaveDynoProfile();
}

void frmConfiguration::ChooseDriveMode() {
  if (cargando) return;
  int mode = cmbDriveMode->currentText().section('-', 0, 0).toInt();
  SetDriveMode(this, mode);
  ShowUnit();
}

void frmConfiguration::ChooseModel(int model) {
  if (cargando) return;
  RecCtrl(CTRL_qvx_device, float(model));
  SetUnitModel(model);
  StoreProfile();
}

void frmConfiguration::SwitchModelDetection() {
  SaveDynoProfile();
  const bool wasConnected = UnitConnected;
  if (wasConnected) TellWayOut(WayOut::LinkLost);
  SetConnectionState(LINK_DOWN);
  if (wasConnected) {  // it tells what it is only when it connects
    EngineControl->PortClose();
    UpdateConnectionStatus(false);
    hooks::OpenMainCom(Config.MainPort);
  }
  ShowUnit();
}

// --- Language, folder, counters, files -------------------------------------------------------------------------------

void frmConfiguration::ChooseLanguage() {
  if (cargando) return;
  LanguageSettings.name = cmbLanguage->currentText();
  LanguageSettings.font.clear();
  TakeLanguage();
  ShowFonts();
  ShowUnit();
}

void frmConfiguration::TakeLanguage() {
  // The channels are loaded with the language.
  SaveAllSettings();
  SaveChangedChannels(this);
  LoadLanguage();
  RegisterExternalChannels();
  ApplyUnits();
  EngineControl->Refresh();  // it was last drawn with the units of the language file
  TranslateForm(this);
}

void frmConfiguration::ChooseFolder() {
  const QString folder = BrowseForFolder(LangText(texts::ChooseTestFolder), txtFolder->text());
  if (!folder.isEmpty()) txtFolder->setText(folder);
}

void frmConfiguration::ResetMaintenance() {
  if (AskBeforeDestroying(LangText(texts::AskToRestartMaintenance))) ResetMaintenanceCounter();
  ShowUnit();
}

void frmConfiguration::Export(bool allProfiles) {
  const QString path = AskSaveFile(LangText(texts::SettingsFile), configFiles, DefaultFolder, "*.cfg");
  if (!path.isEmpty() && EngineControl && Apply()) ExportConfigFile(path, allProfiles);
}

void frmConfiguration::Import() {
  const QString path = AskOpenFile(LangText(texts::SettingsFile), configFiles, DefaultFolder);
  if (path.isEmpty() || !EngineControl || !ImportConfigFile(path) || !EngineControl) return;
  DynoTypeChanged = true;
  TakeLanguage();  // saves it too
  ShowAll();
}

void frmConfiguration::ResetAll() {
  if (!AskBeforeDestroying(LangText(texts::AskToDeleteAllSettings)) || !EngineControl) return;
  if (!IsBenchFreeFor("other settings")) return;
  ResetAllSettings();
  if (!EngineControl) return;
  DynoTypeChanged = true;
  TakeLanguage();
  ShowAll();
}

}  // namespace app
