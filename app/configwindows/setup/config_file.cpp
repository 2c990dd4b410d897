#include "app/configwindows/setup/config_file.h"

#include <QRegularExpression>
#include <QScopedValueRollback>
#include <map>
#include <optional>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/configwindows/hooks.h"
#include "app/configwindows/refused_file.h"
#include "app/gauges/gauges.h"
#include "platform/files.h"
#include "platform/settings_store.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

namespace {

constexpr int mostProfiles = 100;

// What a file holds, as far as that must be known before anything is taken from it.
class FileSurvey {
 public:
  explicit FileSurvey(const QString& text) : text(text) {
    const QStringList lines = text.split(text.contains('\r') ? '\r' : '\n');
    size_t number = 0;
    for (const SettingsLine& line : SettingsLines(text)) {
      const QString whole = lines.value(qsizetype(number++));
      if (whole.count('|') >= 3 && !line.key.isEmpty()) {
        values.emplace((line.section + '/' + line.key).toLower(), line.value);
      } else if (!whole.trimmed().isEmpty()) {
        unreadable << QString::number(number);
      }
    }
  }

  bool IsSingleProfile() const { return !Value("dyno0/name").isEmpty(); }
  int Profiles() const { return Has("main/number_dynos") ? ToInteger(TextValue(Value("main/number_dynos"))) : 1; }

  // Why the file is of no use; empty when it is.
  QString Fault() const {
    if (!text.contains(settingsOwner) || values.empty()) return "This is no configuration file of this program.";
    if (text.contains(QChar(0))) return "The file is damaged.";
    if (!IsSingleProfile() && (Profiles() < 1 || Profiles() > mostProfiles)) {
      return "The file is damaged: its number of dyno profiles cannot be right.";
    }
    for (const auto& [name, value] : values) {
      if (!CanBe(name, value)) return "The file is damaged: " + name + " cannot be \"" + value.trimmed() + "\".";
    }
    return IsCut() ? "The file is not complete: its end is missing." : QString();
  }

  // Into the settings. False when the file tells nothing about them.
  bool StoreAlarms() const {
    const QString section = "alarms";
    bool holdsAny = false;
    for (const auto& [name, value] : values) {
      if (!name.startsWith(section + '/')) continue;
      holdsAny = true;
      SaveSettingValue(settingsOwner, section, name.mid(section.size() + 1), value);
    }
    return holdsAny;
  }

  QStringList unreadable;  // numbers of lines

 private:
  bool Has(const QString& name) const { return values.contains(name); }
  QString Value(const QString& name) const { return Has(name) ? values.at(name) : QString(); }

  // Every speed, every power and the hold of the brake hang on these. An axle that is not in use may have no diameter,
  // and no teeth yet; a bench that has met no unit has no gains, and one may not know its pressure.
  static bool CanBe(const QString& name, const QString& text) {
    static const struct {
      QRegularExpression name;
      Plausible range;
      bool mayBeUnset = false;
    } limits[] = {{QRegularExpression("^dyno\\d+/diameter0$"), {1, 5000}},
                  {QRegularExpression("^dyno\\d+/diameter\\d$"), {0, 5000}},
                  {QRegularExpression("^dyno\\d+/inertia\\d$"), rollerInertiaLimits},
                  {QRegularExpression("^dyno\\d+/teeth\\d$"), {0, 255}},
                  {QRegularExpression("^dyno\\d+/dyno_type$"), {DT_ENGINE, DT_CAR_HUB4}},
                  {QRegularExpression("^dyno\\d+/awd_mode$"), {-1, WD_HUB4_AWD}},
                  {QRegularExpression("^dyno\\d+/(pid|tq)_.*(kp|ti|td)(_lr)?$"), {0, 127}, true},
                  {QRegularExpression("^(dyno\\d+|testdata)/ratio$"), {0, highestRatio}},
                  {QRegularExpression("^menu/ratio_mode$"), {RM_USE_CLAMP, RM_TEST_RATIO}},
                  {QRegularExpression("^modes/test_type_mode$"), {TM_INERTIAL, TM_END - 1}},
                  {QRegularExpression("^modes/(stopmode|ramp_rpm_mode|ramp_advanced_enable)$"), {0, 2}},
                  {QRegularExpression("^testdata/temperature$"), temperatureLimits},
                  {QRegularExpression("^testdata/humidity$"), humidityLimits},
                  {QRegularExpression("^testdata/pressure$"), {0, pressureLimits.most}}};
    const auto limit = std::ranges::find_if(limits, [&](const auto& one) { return one.name.match(name).hasMatch(); });
    if (limit == std::end(limits)) return name != "menu/correction" || IsCorrectionStandard(text);
    bool isNumber = false;
    const double value = text.trimmed().toDouble(&isNumber);
    return isNumber && (limit->range.Allow(value) || (limit->mayBeUnset && value == unsetParameter));
  }

  // One that was written by hand may leave out what it likes, but a profile that it counts.
  bool IsCut() const {
    if (!text.endsWith('\n') && !text.endsWith('\r')) return true;
    if (!Has("main/number_dynos")) return false;
    const QString last = "dyno" + QString::number(IsSingleProfile() ? 0 : Profiles());
    return !Has(last + (Has("main/sw_ver_date") ? "/losses_value20" : "/name"));
  }

  const QString text;
  std::map<QString, QString> values;
};

// A load takes from the settings what the bench did when they were saved. What it does now stays as it is.
class KeepBenchState {
 public:
  KeepBenchState() {
    for (const int key : UnitOutputs()) outputs[key] = UnitParameterOr(key, 0);
    for (const int key : {CMD_PID_TARGET, CMD_PID_TARGET2}) outputs[key] = UnitParameterOr(key, 0);
  }
  KeepBenchState(const KeepBenchState&) = delete;
  ~KeepBenchState() {
    if (!EngineControl) return;
    for (const auto& [key, value] : outputs) SetUnitParameter(key, float(value));
    if (!UnitConnected) return;
    RecCtrl(CTRL_vFW, firmware);
    RecCtrl(CTRL_qv4_checksum, checksum);
    ConsoleRelayMode = relayMode;
    Config.AvailableChannelKeys = channels;
    RefreshAvailableChannels();  // outside sources may have come or gone
    Config.MainPort = port;
    SetTcpRemoteHost(host);
    EngineControl->TCPport(tcpPort);
  }

 private:
  std::map<int, float> outputs;
  const float firmware = RecCtrl(CTRL_vFW), checksum = RecCtrl(CTRL_qv4_checksum);
  const int relayMode = ConsoleRelayMode, tcpPort = EngineControl->TCPport();
  const QByteArray channels = Config.AvailableChannelKeys;
  const int16_t port = Config.MainPort;
  const QString host = Config.TcpRemoteHost;
};

template <class F>
void WithOwnSettings(F action) {
  const QScopedValueRollback redirection(SettingsRedirected, false);
  action();
}

}  // namespace

bool ExportConfigFile(const QString& path, bool allProfiles) {
  SaveDynoProfile();  // it is loaded again at the end
  const int selected = Config.SelectedDyno;
  OpenSettingsFile(path, 1);
  if (!SettingsRedirected) return false;
  SaveAllSettings();
  if (!allProfiles) SaveDynoProfile(0);
  for (int profile = 1; allProfiles && profile <= Config.DynoCount; ++profile) {
    WithOwnSettings([profile] { LoadDynoProfile(profile); });
    SaveDynoProfile(profile);
  }
  WithOwnSettings([selected] { LoadDynoProfile(selected); });
  return CloseSettingsFile();
}

// None when it is of no use, which is reported.
static std::optional<FileSurvey> CheckConfigFile(const QString& path) {
  if (!path.endsWith(".cfg", Qt::CaseInsensitive)) {
    ShowMessage("Wrong File Format", MessageIcon::Warning);
    return {};
  }
  QString fault;
  const QByteArray bytes = platform::ReadFile(path, &fault);
  std::optional<FileSurvey> file;
  if (fault.isEmpty()) fault = file.emplace(platform::FromBytes(bytes)).Fault();
  if (fault.isEmpty()) return file;
  RefuseFile(path, fault, LangText(texts::SettingsFile));
  return {};
}

static bool MayLoadConfigFile() {
  return EngineControl && IsBenchFreeFor("another configuration");
}

static bool AskToSkipUnreadable(const FileSurvey& file) {
  return file.unreadable.isEmpty() ||
         AskBeforeDestroying("These lines of the file cannot be read: " + file.unreadable.mid(0, 20).join(", ") +
                                 "\nWhat they held stays as it is here. Do you want to go on?",
                             LangText(texts::SettingsFile));
}

// One profile is added to those that are here; several would replace them.
static bool AskToTakeProfiles(const FileSurvey& file) {
  if (file.IsSingleProfile()) ShowMessage(LangText(texts::OneProfileAdded));
  return file.IsSingleProfile() || AskBeforeDestroying(LangText(texts::AskToReplaceProfiles));
}

// None when the file can not be opened: then nothing has changed.
static std::optional<UnitChange> LoadConfigFile(const QString& path, const FileSurvey& file, bool takesProfiles) {
  SaveAllSettings();  // what the file lacks stays as it is now
  SaveDynoProfile();
  bool takesAlarms = false;
  {
    const KeepBenchState kept;
    const int16_t ownProfiles = Config.DynoCount, ownBench = Config.SelectedDyno;
    OpenSettingsFile(path, 0);
    if (!SettingsRedirected) return {};
    LoadAllSettings();
    if (takesProfiles) LoadUnitParameterCache();
    if (file.IsSingleProfile() || !takesProfiles) Config.DynoCount = ownProfiles;
    if (file.IsSingleProfile()) {
      LoadDynoProfile(-1);
      AllowDifferentTeeth(Bench.RollerTeeth[1]);
      WithOwnSettings([] { SaveDynoProfile(AddDynoProfile()); });
    } else if (takesProfiles) {
      for (int profile = 1; profile <= Config.DynoCount; ++profile) {
        LoadDynoProfile(profile);
        AllowDifferentTeeth(Bench.RollerTeeth[1]);
        WithOwnSettings([profile] { SaveDynoProfile(profile); });
      }
    }
    CloseSettingsFile();
    takesAlarms = file.StoreAlarms();
    // The operator stands at the same bench as before, as far as it is still there.
    LoadDynoProfile(file.IsSingleProfile() ? Config.DynoCount : std::min(ownBench, Config.DynoCount));
  }
  // Limits that the file does not hold are in the units that it replaces.
  const UnitChange units = TakeChosenUnits();
  ConvertLimitsOutsideFiles(units);
  if (takesAlarms) {
    hooks::LoadAlarms();
  } else {
    hooks::ConvertAlarms(units);
  }
  return units;
}

static void SendLoadedProfile() {
  SendDynoProfileToUnit();
  if (UnitConnected) SendRollerSettingsToUnit();
  if (RecCtrlInt(CTRL_has_commands) != 0) ResendUnitConfig(false);
}

bool ImportConfigFile(const QString& path) {
  const std::optional<FileSurvey> file = CheckConfigFile(path);
  if (!file || !MayLoadConfigFile() || !AskToSkipUnreadable(*file)) return false;
  // All is asked first: while the file is open, whatever else runs would read its settings there.
  const bool takesProfiles = AskToTakeProfiles(*file);
  if (!MayLoadConfigFile()) return false;
  const std::optional<UnitChange> units = LoadConfigFile(path, *file, takesProfiles);
  if (!units) return false;
  if (takesProfiles) SendLoadedProfile();
  hooks::TellOfScriptUnits(*units);
  return true;
}

void ResetAllSettings() {
  {
    const KeepBenchState kept;
    platform::Settings().DeleteApplication(settingsOwner);
    LoadAllSettings();
    if (!EngineControl) return;  // it asks for the language
    // What a profile lacks would stay as it is. The teeth do: the unit knows them.
    Config.RollerInertia = {};
    Bench.RollerDiameter = {};
    LoadDynoProfile(1);
  }
  hooks::LoadRelaySettings();
  hooks::LoadAlarms();
  ChannelGroups = {};
  ResetChannelSettings();
  if (UnitConnected && RecCtrlInt(CTRL_has_commands) != 0) MatchUnitWithProfile();
  if (EngineControl) ApplyLoadCellCalibration();
}

}  // namespace app
