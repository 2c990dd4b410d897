/*
 * Loads and saves the configuration as a whole: the blocks of the catalogue in their order, then
 * what is kept beside them. Two flags mark the time of loading, and the one of the main window
 * also stops SaveAllSettings. Single settings are reached by "section/key" through an index of the
 * same catalogue. The other functions fill in missing folders, convert stored values to other
 * units and keep a few values and a button in line with Config.
 */
#include "app/config/whole_configuration.h"

#include <QDir>
#include <QScopedValueRollback>

#include "app/config/config_values.h"
#include "app/config/drive_mode.h"
#include "app/config/first_run.h"
#include "app/config/hooks.h"
#include "app/config/link/config_exchange.h"
#include "app/config/link/connection.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/main_window_layout.h"
#include "app/config/number_text.h"
#include "app/config/settings_catalogue.h"
#include "app/config/stepper_settings.h"
#include "app/services/services.h"
#include "platform/forms/colours.h"
#include "platform/forms/form.h"
#include "platform/named_list.h"
#include "platform/places.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

void StartConfiguration() {
  // Bench gets its functions before the settings are loaded, so that code which the loading runs
  // finds them in place.
  Bench.TyreOnHubs = TyreOnHubs;
  Bench.GetUnitParameter = GetUnitParameter;
  Bench.EffectivePrescaler = [](int32_t teeth) { return ToInteger(EffectivePrescaler(teeth)); };
  OpenConfigTrace();
  LoadAllSettings();
  hooks::LoadRelaySettings();
  UpdateRecentFilesMenu();
  hooks::LoadAlarms();
}

bool& MainWindowLoading() {
  static bool withoutWindow = false;
  // Without a window the cast gives null and the flag kept here is used, so settings can be loaded
  // before there is a window. Ask for the reference anew each time, as it depends on the window of
  // the moment.
  auto* form = qobject_cast<platform::Form*>(MainWindow.window.data());
  return form ? form->cargando : withoutWindow;
}

bool& SettingsLoading() {
  static bool areLoading = false;
  return areLoading;
}

void LoadAllSettings() {
  if (!SettingsRedirected) ReadInstallationPreset();
  // The destructor clears the flag on every way out, also when loading throws; a flag left set
  // would stop all later saving.
  struct Loading {
    Loading() { MainWindowLoading() = true; }
    ~Loading() { MainWindowLoading() = false; }
  } const loading;

  {
    // Ends with the inner block: the hooks below run with SettingsLoading as it was before, but
    // still with MainWindowLoading set.
    const QScopedValueRollback reading(SettingsLoading(), true);
    for (const SettingsBlock& block : SettingsCatalogue()) LoadBlock(block);
    LoadGridColumnWidths();
    LoadStepperSettings();
    if (!SettingsRedirected) LoadUnitParameterCache();  // those in a settings file belong to its bench
  }
  hooks::ApplyChartViewOptions();
  UpdateManualScaleButton();
  hooks::FollowConfiguration();
}

void LoadAverageSettings() {
  LoadBlock(AveragePowerSettings());
}

static const Setting& Catalogued(const QString& name) {
  static const auto settings = [] {
    platform::NamedList<const Setting*> found;
    for (const SettingsBlock& block : SettingsCatalogue()) {
      // The index keeps pointers into the catalogue, so its blocks must not be changed or moved
      // after the first lookup.
      for (const Setting& setting : block.settings) found[block.section + '/' + setting.key] = &setting;
    }
    return found;
  }();
  const Setting* const* setting = settings.Find(name);
  // Ends the program: a wrong name is a mistake in the code, not in the settings.
  if (!setting) qFatal("%s is no setting", qPrintable(name));
  return **setting;
}

void StoreSetting(const QString& name) {
  const Setting& setting = Catalogued(name);
  const QString section = name.section('/', 0, 0), text = setting.place.text();
  // The bit alone decides here, so the value goes to where LoadSetting will read it. NotSaved is
  // not asked, as the caller wants this one stored.
  if (setting.traits & NotImported) {
    platform::Settings().Set(settingsOwner, section, setting.key, text);
  } else {
    SaveSettingValue(settingsOwner, section, setting.key, text);
  }
}

NumberBinding BoundToCatalogue(const QString& name) {
  // For settings whose place takes numbers; with a text place setNumber is empty and calling it
  // throws. Typed values get the same limits as loaded ones.
  const Setting* setting = &Catalogued(name);
  return {[setting] { return TextValue(setting->place.text()); },
          [setting](double value) { setting->place.setNumber(std::clamp(value, setting->least, setting->most)); }};
}

void SaveAllSettings() {
  // Values that are only partly loaded would otherwise overwrite the stored ones.
  if (MainWindowLoading()) return;
  for (const SettingsBlock& block : SettingsCatalogue()) SaveBlock(block);
  SaveUnitParameterCache();
  hooks::SaveAlarms();
  SaveStepperSettings();
}

void CreateDefaultFolders() {
  // Comes first, as the loop below copies it into the folders that are empty.
  if (DefaultFolder.isEmpty()) DefaultFolder = platform::HomeFolder() + "DynoTests/";
  for (QString* folder : {&TestFolder, &Config.save_path}) {
    if (folder->isEmpty()) *folder = DefaultFolder;
  }
  QDir().mkdir(DefaultFolder);
}

void ConvertSettings(const UnitChange& units) {
  const auto speed = [&](int item) { RecCtrl(item, units.Speed(RecCtrl(item))); };
  if (RecCtrlInt(CTRL_ramp_rpm_mode) == RAM_SPEED) {
    for (const int item : {CTRL_auto_speed_ini, CTRL_auto_speed_end, CTRL_steady_speed_set}) speed(item);
  } else {
    RecCtrl(CTRL_auto_rol_ini, RecCtrl(CTRL_auto_rol_ini));  // the engine works the speeds out anew
  }
  if (RecCtrlInt(CTRL_vehicle) != 0) {
    Config.max_speed = units.Speed(Config.max_speed);
    for (const int item : {SI_MINRPM1, SI_MAXRPM1}) {
      EngineControl->ScaleInfo(item, units.Speed(EngineControl->ScaleInfo(item)));
    }
  }
  // Entries are parted by '|', and only the part before the first ';' is a power: in "100;2|200;3"
  // the numbers 100 and 200 are converted, 2 and 3 stay. An empty table is one empty entry, which
  // is skipped and joined to an empty text again.
  QStringList table = Config.table_compensation_str.split('|');
  for (QString& entry : table) {
    const QString power = entry.section(';', 0, 0);
    if (!power.isEmpty())
      entry.replace(0, power.size(), PlainNumber(units.Limit(CH_POWER, float(ParseDecimal(power)))));
  }
  Config.table_compensation_str = table.join('|');
}

void UpdatePowerUnitButton() {
  if (MainWindow.hp) MainWindow.hp->setIcon(platform::Icon(ChosenPowerUnit().icon));
}

void ClampAwdLinkCorrection() {
  Config.AwdLinkCorrection = std::clamp(Config.AwdLinkCorrection, 0.1f, 20.f);
}

bool IsAutoSaveOrManagedFolders() {
  return Config.ManageFolders == 1 || Config.autosave == 1;
}

}  // namespace app
