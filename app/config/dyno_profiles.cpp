/*
 * Keeps the bench profiles in the settings sections "dyno1", "dyno2" and so on, and brings
 * profile, engine and unit into line. One table of settings drives both loading and saving; each
 * entry reads and writes its value where it lives, in Config, Bench, the engine or the cached unit
 * parameters. Loading fills these and ApplyProfile works out what follows, but nothing goes to the
 * unit until SendDynoProfileToUnit or MatchUnitWithProfile. Maps and losses lie in the same
 * sections, outside the table.
 */
#include "app/config/dyno_profiles.h"

#include <QHash>

#include "app/config/config_values.h"
#include "app/config/drive_mode.h"
#include "app/config/hooks.h"
#include "app/config/link/bench_in_use.h"
#include "app/config/link/borrowed.h"
#include "app/config/link/config_exchange.h"
#include "app/config/link/connection.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/number_text.h"
#include "app/config/profile_tuning.h"
#include "app/config/settings_catalogue.h"
#include "app/services/services.h"
#include "shared/bench.h"
#include "shared/chart_options.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

constexpr int rollers = 4;
// These also tell CellParameters that a load cell has not been calibrated, so a change here
// changes which cells count as such.
constexpr float usualCellScale = 5000, usualCellZero = 32767;

static QString SectionName(int number) {
  return "dyno" + QString::number(number);
}
// SelectedDyno is 0 when none is selected; profile 1 stands in for it.
static int SelectedProfile() {
  return std::max<int>(Config.SelectedDyno, 1);
}

// The section of a profile's maps and losses. -1, and in a settings file 0 too, is the only profile of such a file.
static QString SectionOf(int profile) {
  // With profile 3 selected, 0 leads to "dyno3" and -1 to "dyno0". While the settings are
  // redirected to a file, 0 leads to "dyno0" as well.
  if (profile < 1 && profile != -1 && !SettingsRedirected) profile = SelectedProfile();
  return SectionName(std::max(profile, 0));
}

// Until a unit has been there, profiles hold the usual value.
static Place CachedOr(int key, const QString& usual) {
  Place place = Spaced(Cached(key));
  // The capture copies the old text function before the new one takes its place, so the new one
  // can still call it.
  place.text = [key, usual, text = place.text] { return HasUnitParameter(key) ? text() : usual; };
  return place;
}

// Gains between left and right: a profile sets them only for a unit with four hubs, or once such a unit has been here.
static Place CachedForFourHubs(int key, const QString& usual) {
  Place place = CachedOr(key, usual);
  place.setNumber = [key, set = place.setNumber](double number) {
    if (FourHubUnit || HasUnitParameter(key)) set(number);
  };
  return place;
}

// A profile keeps the model of the unit last seen. Loading it does not change the model of a unit that is connected.
static Place ModelOfUnit() {
  Place place = Spaced(Item(CTRL_qvx_device));
  // Only the setter is replaced: saving still writes the model that the engine holds.
  place.setNumber = [set = place.setNumber](double number) {
    if (ConnectionState == LINK_DOWN && !UnitConnected) set(number);
  };
  return place;
}

// The unit has two counts for four rollers: 0 and 2 share the first, 1 and 3 the second.
static int TeethKey(int roller) {
  return roller % 2 ? CMD_TEETH2 : CMD_TEETH;
}

// Stored as 0 until the operator or a unit has told the count: the program reckons with 1 then, which no unit may get.
static Place TeethOf(int roller) {
  int32_t& teeth = Bench.RollerTeeth[size_t(roller)];
  Place place(teeth);
  place.text = [&teeth, roller] {
    return QString::number(teeth > 1 || HasUnitParameter(TeethKey(roller)) ? teeth : 0);
  };
  return place;
}

// In the order in which they are saved.
static std::vector<Setting> ProfileSettings() {
  // The entries refer to the values in Config and Bench and copy none of them, so the table can be
  // built once and stays valid.
  ConfigValues& c = Config;
  std::vector<Setting> settings = {{"name", "TV325", c.DynoName}};
  for (int i = 0; i < rollers; ++i) {
    const QString n = QString::number(i);
    const Setting ofOne[] = {{"load_cell_scale" + n, PlainNumber(usualCellScale), Spaced(c.LoadCellScale[i])},
                             {"load_cell_scale_new" + n, "", Spaced(c.LoadCellScaleNew[i])},
                             {"load_cell_zero" + n, PlainNumber(usualCellZero), Spaced(c.LoadCellZero[i])},
                             {"teeth" + n, "", TeethOf(i), KeptWhenMissing, 0, 65535},
                             {"diameter" + n, "", Spaced(Bench.RollerDiameter[i]), KeptWhenMissing},
                             {"inertia" + n, "", Spaced(c.RollerInertia[i]), KeptWhenMissing}};
    settings.insert(settings.end(), std::begin(ofOne), std::end(ofOne));
  }
  // CTRL_vehicle is marked NotLoaded because ApplyProfile derives it from dyno_type. For
  // Brake_Panic the least value is 30, which LearnTuningFromUnit heeds too.
  const Setting others[] = {
      {"load_cell_lever", "500", Spaced(c.LoadCellLever)},
      {"load_cell_weight", "20", Spaced(c.LoadCellWeight)},
      {"prescaler", "1", Bench.Prescaler},
      {"auto_prescaler", "1", c.AutoPrescaler},
      {"dyno_type", "3", c.DynoType},
      {"vehicle_dyno", "", Item(CTRL_vehicle), NotLoaded},
      {"dyno_linked_type", "0", c.DynoLinkedType},
      {"awd_link_active", "0", c.AwdLinkActive},
      {"auto_qvx", "1", Spaced(c.AutoQvx)},
      {"qvx_device", "1", ModelOfUnit()},
      {"store_all_rollers", "0", Item(CTRL_Record_all_rollers)},
      {"torque_mode", "3", Item(CTRL_aux_torque_mode)},
      {"add_aux_torque", "1", c.AddAuxTorque},
      {"PID_KP", "1", Spaced(Cached(CMD_KP))},
      {"PID_TI", "1", Spaced(Cached(CMD_TI))},
      {"PID_TD", "0", Spaced(Cached(CMD_TD))},
      {"PID_AWD_KP", "1", Spaced(Cached(CMD_AWD_KP))},
      {"PID_AWD_TI", "0", Spaced(Cached(CMD_AWD_TI))},
      {"PID_AWD_TD", "0", Spaced(Cached(CMD_AWD_TD))},
      {"PID_AWD_KP_LR", "1", CachedForFourHubs(CMD_AWD_KP_LR, " 1")},
      {"PID_AWD_TI_LR", "0", CachedForFourHubs(CMD_AWD_TI_LR, " 0")},
      {"PID_RDS_KP", "", Spaced(Cached(CMD_RDS_KP)), KeptWhenMissing},
      {"PID_RDS_TI", "", Spaced(Cached(CMD_RDS_TI)), KeptWhenMissing},
      {"PID_RDS_TD", "", Spaced(Cached(CMD_RDS_TD)), KeptWhenMissing},
      {"road_A", "", Spaced(Item(CTRL_road_A))},
      {"road_B", "", Spaced(Item(CTRL_road_B))},
      {"road_C", "", Spaced(Item(CTRL_road_C))},
      {"simulated_mass", "", Spaced(Item(CTRL_road_Inertia))},
      {"max_accel", "", Spaced(Item(CTRL_road_max_accel))},
      {"TQ_KP", "", Spaced(Cached(CMD_TQ_KP)), KeptWhenMissing},
      {"TQ_TI", "", Spaced(Cached(CMD_TQ_TI)), KeptWhenMissing},
      {"TQ_Brake", "", Spaced(Cached(CMD_BRAKE_TORQUE)), KeptWhenMissing},
      {"AIR_SPEED_MIN", "0", Spaced(Cached(CMD_AIR_SPEED_MIN))},
      {"AIR_SPEED_MAX", "0", Spaced(Cached(CMD_AIR_SPEED_MAX))},
      {"ABS_MIN_ROLLER", "200", Spaced(Cached(CMD_ABS_MIN_ROLLER))},
      {"ABS_MAX_ROLLER", "0", Spaced(Cached(CMD_ABS_MAX_ROLLER))},
      {"AWD_MODE", "-1", Spaced(c.DriveMode)},
      {"Brake_Offset", "0", Spaced(Cached(CMD_BRAKE_OFFSET))},
      {"Brake_Panic", "60", Spaced(Cached(CMD_BRAKE_PANIC)), 0, 30},
      {"RPM_Filter", "18000", CachedOr(CMD_RPM_FILTER, "18000")},
      {"AWD_Rol_Threshold", "200", CachedOr(CMD_AWD_ROL_THRES, "200")},
      {"TD_enable_adv_td", "0", Spaced(Item(CTRL_TD_ENABLE_ADV_TD))},
      {"TD_max_TD", "1", Spaced(Item(CTRL_TD_MAX_TD))},
      {"TD_min_TD", "0.05", Spaced(Item(CTRL_TD_MIN_TD))},
      {"TD_threshold", "100", Spaced(Item(CTRL_TD_THRESHOLD))},
      {"TD_attenuation", "0.02", Spaced(Item(CTRL_TD_ATTENUATION))},
      {"Cell_FF_Enable", "0", Spaced(Item(CTRL_CELL_FF_ENABLE))},
      {"Cell_Min_KP", "3", Spaced(Item(CTRL_CELL_MIN_KP))},
      {"Cell_MAX_KP", "5", Spaced(Item(CTRL_CELL_MAX_KP))},
      {"Cell_MIN_TQ", "1000", Spaced(Item(CTRL_CELL_MIN_TQ))},
      {"Cell_MAX_TQ", "3000", Spaced(Item(CTRL_CELL_MAX_TQ))},
  };
  settings.insert(settings.end(), std::begin(others), std::end(others));
  return settings;
}

// The gear ratio belongs to the profile only while it is fixed: any other is that of the vehicle, whatever the bench.
static const Setting& FixedRatio() {
  static const Setting setting = [] {
    Place place = Ratio(0);
    place.text = [] { return SpacedNumber(OwnRatio()); };
    return Setting{"ratio", "1", place};
  }();
  return setting;
}
static bool IsRatioFixed() {
  return RecCtrlInt(CTRL_RatioMode) == RM_FIXED_RATIO;
}

static const std::vector<Setting>& Profile() {
  // Built at the first call, not at program start: Config is constructed in another source file,
  // and the order between files is not fixed.
  static const std::vector<Setting> settings = ProfileSettings();
  return settings;
}

// DynoCount must be known before. A stored number beyond it becomes 0, which leaves the list
// without a selection. Without a list, only SelectedDyno is read.
void FillDynoProfileCombo(QComboBox* combo) {
  platform::SettingsStore& store = platform::Settings();
  Config.SelectedDyno = ToInteger(TextValue(store.Get(settingsOwner, "main", "sel_dyno", "1")));
  if (Config.SelectedDyno > Config.DynoCount) Config.SelectedDyno = 0;
  if (!combo) return;
  combo->clear();
  for (int i = 1; i <= Config.DynoCount; ++i) combo->addItem(store.Get(settingsOwner, SectionName(i), "name"));
  combo->setCurrentIndex(Config.SelectedDyno - 1);
}

// What follows from the profile in the engine and among the unit's parameters.
static void ApplyProfile() {
  auto& teeth = Bench.RollerTeeth;
  // A count of 1 stands for one that nobody has told, so the second roller takes that of the
  // first: 60 and 1 become 60 and 60.
  if (teeth[0] > 1 && teeth[1] == 1) teeth[1] = teeth[0];
  // A count in the profile goes to the cached unit parameter; where the profile has none, the
  // cached one fills it, or 0 when there is none either.
  for (const int roller : {0, 1}) {
    if (teeth[roller] > 0) SetUnitParameter(TeethKey(roller), float(teeth[roller]));
    if (teeth[roller] < 1) teeth[roller] = ToLong(UnitParameterOr(TeethKey(roller), 0));
  }
  // Comes after the teeth are settled, since the prescaler is worked out from the first count.
  Bench.Prescaler = ToInteger(EffectivePrescaler(teeth[0]));
  RecCtrl(CTRL_roller_teeth, float(teeth[0]));
  RecCtrl(CTRL_roller_prescaler, Bench.Prescaler);

  EngineControl->Test(TEST_GRD, TD_dyno_type, Config.DynoType);
  RecCtrl(CTRL_vehicle, Config.DynoType > 0);
  // Without a stored drive mode the cached parameter is left alone, so that MatchUnitWithProfile
  // can take over the unit's.
  if (Config.DriveMode >= 0) SetUnitParameter(CMD_DRIVE_MODE, float(Config.DriveMode));
  ApplyLiveTestInertias();
  ApplyLiveTestDiameters();
  // Last: the engine works the run's limits out anew, with these diameters.
  RecCtrl(CTRL_fixed_ratio, RecCtrl(CTRL_fixed_ratio));
}

// A number from 1 on is selected and remembered as sel_dyno; 0 loads the selected profile again.
// -1 reads "dyno0", the profile of a settings file, and leaves the selection as it is. Answers the
// number that was loaded.
int LoadDynoProfile(int profile) {
  if (profile != -1) {
    Config.SelectedDyno = ToInteger(profile < 1 ? SelectedProfile() : profile);
    profile = Config.SelectedDyno;
    platform::Settings().Set(settingsOwner, "main", "sel_dyno", QString::number(profile));
  }
  const QString section = SectionName(std::max(profile, 0));
  // Inertia and diameter are marked KeptWhenMissing, so a profile may leave them as they are. They
  // must not be 0 then, because live power and the mass of the rollers are reckoned with them.
  for (int i = 0; i < rollers; ++i) {
    if (Config.RollerInertia[i] == 0) Config.RollerInertia[i] = 4.7f;
    if (Bench.RollerDiameter[i] == 0) Bench.RollerDiameter[i] = 325;
  }
  for (const Setting& setting : Profile()) LoadSetting(section, setting);
  if (IsRatioFixed()) LoadSetting(section, FixedRatio());
  // Needs the values loaded above, and must run before the windows are told.
  ApplyProfile();
  hooks::UpdateQVxEnables();

  LoadLossesSettings(TEST_GRD, profile);
  // Must follow the profile's settings: without a stored base gain, LoadMap takes CMD_KP, which
  // PID_KP has just set.
  LoadMap(profile, "PID_map", MAP_PID_RPM, MAP_PID_KP);
  LoadMap(profile, "Brake_map", MAP_BRK_RPM, MAP_BRK_VAL);
  LoadMap(profile, "Brake_time", MAP_BRK_TIME, MAP_BRK_TVAL);
  LoadMap(profile, "Airspeed_map", MAP_AIRSPEED_RPM, MAP_AIRSPEED_PCT);
  hooks::UpdateProfile();
  return profile;
}

// Any number below 1 means the selected profile, or "dyno0" while the settings are redirected.
// Maps are not saved here; SaveMap does that.
void SaveDynoProfile(int profile) {
  if (profile < 1) profile = SettingsRedirected ? 0 : SelectedProfile();
  // The left and the right roller of an axle are built alike.
  for (int i = 0; i < 2; ++i) {
    // Roller 2 takes the values of 0, and 3 those of 1, whatever they held before.
    Bench.RollerTeeth[i + 2] = Bench.RollerTeeth[i];
    Bench.RollerDiameter[i + 2] = Bench.RollerDiameter[i];
  }
  for (const Setting& setting : Profile()) SaveSetting(SectionName(profile), setting);
  // An unknown ratio is not written, so the one that is stored survives.
  if (IsRatioFixed() && OwnRatio() > unknownRatio) SaveSetting(SectionName(profile), FixedRatio());
  SaveLossesSettings(profile);
}

// Takes tuning from the unit into the selected profile, but only where the profile has none of its
// own. The names must match those in ProfileSettings: a setting that is not found here gives key 0
// and is passed over.
void LearnTuningFromUnit() {
  static const QHash<QString, int> tuning = {{"PID_KP", CMD_KP},
                                             {"PID_TI", CMD_TI},
                                             {"PID_TD", CMD_TD},
                                             {"PID_AWD_KP", CMD_AWD_KP},
                                             {"PID_AWD_TI", CMD_AWD_TI},
                                             {"PID_AWD_TD", CMD_AWD_TD},
                                             {"PID_AWD_KP_LR", CMD_AWD_KP_LR},
                                             {"PID_AWD_TI_LR", CMD_AWD_TI_LR},
                                             {"AIR_SPEED_MIN", CMD_AIR_SPEED_MIN},
                                             {"AIR_SPEED_MAX", CMD_AIR_SPEED_MAX},
                                             {"ABS_MIN_ROLLER", CMD_ABS_MIN_ROLLER},
                                             {"ABS_MAX_ROLLER", CMD_ABS_MAX_ROLLER},
                                             {"Brake_Offset", CMD_BRAKE_OFFSET},
                                             {"Brake_Panic", CMD_BRAKE_PANIC},
                                             {"RPM_Filter", CMD_RPM_FILTER},
                                             {"AWD_Rol_Threshold", CMD_AWD_ROL_THRES}};
  const QString section = SectionName(SelectedProfile());
  for (const Setting& setting : Profile()) {
    const int key = tuning.value(setting.key);
    if (key == 0 || EngineControl->ReadConfig(CFG_GET_IS_AVAIL, key) == 0) continue;
    const QString stored = platform::Settings().Get(settingsOwner, section, setting.key, setting.fallback);
    const auto usual = float(TextValue(setting.fallback));
    // Both the stored and the cached value must still be the default. With a PID_KP of 1 in both
    // places, a 2.5 from the unit is taken over; a stored 1.2 stays. Comparing as float keeps a
    // default such as 0.05 equal to itself.
    if (float(TextValue(stored)) != usual || UnitParameterOr(key, usual) != usual) continue;
    // A value below the setting's least is raised to it: a Brake_Panic of 20 is kept as 30.
    float value = std::max(EngineControl->ReadConfig(CFG_TEMP_VALUE, key), float(setting.least));
    SetUnitParameter(key, value);
    SaveSettingValue(settingsOwner, section, setting.key, SpacedNumber(value));
  }
  LoadMap(SelectedProfile(), "PID_map", MAP_PID_RPM, MAP_PID_KP);  // its base is the gain, which may be new
}

// The value is a reference into Config: who assigns to it changes the calibration that the program
// uses.
struct CellParameter {
  int key;
  QString setting;
  float& value;
  bool isCalibrated;  // the profile holds more than the defaults, which every saving stores
};

// Zero and factor of each load cell that the unit has.
static std::vector<CellParameter> CellParameters() {
  const int model = UnitModel();
  std::vector<CellParameter> parameters;
  // Four cells from DEVICE_QV6 on, two for DEVICE_QV5, else one.
  for (int cell = 0; cell < (model >= DEVICE_QV6 ? 4 : model == DEVICE_QV5 ? 2 : 1); ++cell) {
    const float zero = Config.LoadCellZero[cell], scale = Config.LoadCellScale[cell];
    // Zero and scale both 0, or both at their defaults, mean that nothing was calibrated. One that
    // differs is enough: 32767 with a scale of 4800 counts as calibrated.
    const bool isCalibrated = (zero != 0 || scale != 0) && (zero != usualCellZero || scale != usualCellScale);
    const QString n = QString::number(cell);
    parameters.push_back({loadCellZeros[cell], "load_cell_zero" + n, Config.LoadCellZero[cell], isCalibrated});
    parameters.push_back({loadCellScales[cell], "load_cell_scale" + n, Config.LoadCellScale[cell], isCalibrated});
  }
  return parameters;
}

// True when the unit still has the calibration of another profile: this one was chosen while no unit was connected.
static bool HasUnitThatOfAnotherProfile(const CellParameter& cell) {
  for (int profile = 1; profile <= Config.DynoCount; ++profile) {
    const QString stored = platform::Settings().Get(settingsOwner, SectionName(profile), cell.setting);
    const double difference = TextValue(stored) - GetUnitParameter(cell.key);
    const float accuracy = EngineControl->ReadConfig(CFG_GET_ACCURACY, cell.key);
    // An empty entry is no calibration and must not match a parameter near 0. Equal means closer
    // than the accuracy that the engine states for the parameter.
    if (profile != SelectedProfile() && !stored.isEmpty() && std::abs(difference) < accuracy) return true;
  }
  return false;
}

// Run for a unit that may hold other values than the profile: sends just what differs. First the
// wanted values are gathered, then they are sent, because sending can take time. False means that
// a value which moves the brake was held back for the driver's sake, so the match has to be tried
// again later.
bool MatchUnitWithProfile() {
  std::vector<std::pair<int, float>> wanted;
  for (const CellParameter& cell : CellParameters()) {
    if (cell.isCalibrated || HasUnitThatOfAnotherProfile(cell)) {
      wanted.emplace_back(cell.key, cell.value);
    } else {
      // Neither this profile nor another one accounts for the unit's calibration, so the program
      // adopts it. Only Config changes here; the profile is not saved.
      cell.value = UnitParameterOr(cell.key, cell.value);
    }
  }
  if (Bench.GearRatio > unknownRatio) wanted.emplace_back(CMD_RATIO, Bench.GearRatio);
  if (UnitModel() >= DEVICE_QV5) {
    // A profile without a drive mode takes and keeps the unit's: else it would always get that of the profile before.
    if (Config.DriveMode < 0) {
      Config.DriveMode = ToInteger(UnitParameterOr(CMD_DRIVE_MODE, -1));
      SaveSettingValue(settingsOwner, SectionName(SelectedProfile()), "AWD_MODE", SpacedNumber(Config.DriveMode));
    }
    // Still below 0 when the unit has told no mode either; nothing is sent then.
    if (Config.DriveMode >= 0) wanted.emplace_back(CMD_DRIVE_MODE, Config.DriveMode);
  }
  Bench.Prescaler = ToInteger(EffectivePrescaler(Bench.RollerTeeth[0]));
  if (RecCtrlInt(CTRL_has_prescaler) != 0) {
    wanted.emplace_back(CMD_PRESCALER, Bench.Prescaler);
    RecCtrl(CTRL_roller_prescaler, Bench.Prescaler);  // the engine knows only what was sent
  }
  bool isMatched = true;
  for (const auto& [key, value] : wanted) {
    // The program may be closed while a value is being sent, and there is nothing left to match.
    if (!EngineControl) return true;
    // What the unit already has, within the accuracy of the parameter, is not sent again.
    if (std::abs(GetUnitParameter(key) - value) < EngineControl->ReadConfig(CFG_GET_ACCURACY, key)) continue;
    if (MovesBrake(key) && hooks::HoldsDriver()) {
      // HoldByRatio stands before isMatched on purpose: the other way round, an earlier failure
      // would keep it from being called. Other parameters that move the brake are not sent at all
      // here and make the answer false.
      isMatched = (key == CMD_RATIO && hooks::HoldByRatio(value)) && isMatched;
      continue;
    }
    SendByProgram(key, value);
    LetSlowUnitFollow();
  }
  return isMatched;
}

static void SendTeeth(int roller) {
  // Asks for the text, not the number: "0" there means that nobody has told the count, while the
  // program itself may hold a 1.
  if (TeethOf(roller).text() != "0") SendUnitParameter(TeethKey(roller), float(Bench.RollerTeeth[size_t(roller)]));
}

// Sends the whole profile without comparing, unlike MatchUnitWithProfile. The profile must have
// been loaded before, because the values come from Config, Bench and the cached parameters. A unit
// without commands gets the roller settings at most.
void SendDynoProfileToUnit() {
  if (RecCtrl(CTRL_has_commands) == 0) {
    if (UnitConnected && Bench.RollerTeeth[0] > 1) SendRollerSettingsToUnit();  // it has the last profile's prescaler
    return;
  }
  const int model = UnitModel();
  for (const CellParameter& cell : CellParameters()) SendUnitParameter(cell.key, float(cell.value));
  hooks::ApplyLoadCellCalibration();
  SendTeeth(0);
  SendUnitParameter(CMD_RATIO, float(Bench.GearRatio));
  SendUnitParameter(CMD_PRESCALER, float(Bench.Prescaler));

  // As the profile was loaded: its defaults and limits stand there alone.
  const auto sendLoaded = [](std::initializer_list<int> keys) {
    for (const int key : keys) {
      // A parameter that has no cached value is left out, so the unit keeps its own.
      if (HasUnitParameter(key)) SendUnitParameter(key, GetUnitParameter(key));
    }
  };
  sendLoaded({CMD_KP, CMD_TI, CMD_TD, CMD_AWD_KP, CMD_AWD_TI, CMD_AWD_TD});
  if (FourHubUnit) sendLoaded({CMD_AWD_KP_LR, CMD_AWD_TI_LR});
  sendLoaded({CMD_AIR_SPEED_MIN, CMD_AIR_SPEED_MAX, CMD_ABS_MIN_ROLLER, CMD_ABS_MAX_ROLLER});
  if (Config.DriveMode >= 0) SendUnitParameter(CMD_DRIVE_MODE, float(Config.DriveMode));
  sendLoaded({CMD_BRAKE_OFFSET, CMD_BRAKE_PANIC});
  if (model >= DEVICE_QV5) SendTeeth(1);
  for (const int key : {CMD_RDS_KP, CMD_RDS_TI, CMD_RDS_TD, CMD_TQ_KP, CMD_TQ_TI, CMD_BRAKE_TORQUE, CMD_RPM_FILTER,
                        CMD_AWD_ROL_THRES}) {
    // The engine names a model for each of these parameters; a unit below that model does not get
    // it.
    if (EngineControl->ReadConfig(CFG_GET_IS_CONFIG, key) <= float(model)) sendLoaded({key});
  }
}

// False when the bench is taken, and then neither the selection nor the unit has changed. Loading
// comes first, since sending reads what it has filled.
bool ChooseDynoProfile(int profile) {
  if (!IsBenchFreeFor("another profile")) return false;
  LoadDynoProfile(profile);
  SendDynoProfileToUnit();
  return true;
}

// Appends a profile and selects it: with three profiles the new one is 4. A copyOf below 1 leaves
// its section empty. The values in use do not change until LoadDynoProfile is called.
int AddDynoProfile(int copyOf) {
  Config.SelectedDyno = ++Config.DynoCount;
  const QString section = SectionName(Config.SelectedDyno), original = SectionName(copyOf);
  DeleteSettingsSection(section);  // maps of a deleted bench would come back
  platform::SettingsStore& store = platform::Settings();
  for (const QString& key : copyOf > 0 ? store.Keys(settingsOwner, original) : QStringList()) {
    store.Set(settingsOwner, section, key, store.Get(settingsOwner, original, key));
  }
  return Config.SelectedDyno;
}

// Closes the gap, since profiles are numbered without holes: of four, deleting 2 moves 3 to 2 and
// 4 to 3. A number outside the range changes nothing.
void DeleteDynoProfile(int profile) {
  if (profile < 1 || profile > Config.DynoCount) return;
  for (int i = profile; i < Config.DynoCount; ++i) {
    DeleteSettingsSection(SectionName(i));  // else what only the old profile had would stay
    MoveSettingsSection(SectionName(i + 1), SectionName(i));
  }
  --Config.DynoCount;
  // The selection follows its profile: a selected 4 becomes 3 when 2 is deleted. If the selected
  // one itself goes, the next takes its number, or the one before when it was the last.
  if (Config.SelectedDyno > profile || Config.SelectedDyno > Config.DynoCount) --Config.SelectedDyno;
  LoadDynoProfile();
}

// Points in each map and in the table of losses. Loading writes this many and must not go beyond
// what the engine holds.
constexpr int mapPoints = 20;

static QString Stored(const QString& section, const QString& key, const QString& fallback) {
  return GetSettingValue(settingsOwner, section, key, fallback);
}

// Reads the switch, the base value where the map has one, and then the points, stored as X and Y
// in turn. Which defaults apply is told by xMap, while key names the entry in the section.
void LoadMap(int profile, const QString& key, int xMap, int yMap) {
  const QString section = SectionOf(profile);
  const auto loadItem = [&](int item, const QString& name, const QString& fallback) {
    RecCtrl(item, float(TextValue(Stored(section, name, fallback))));
  };
  QString points;
  if (xMap == MAP_PID_RPM) {
    points = " 1000; 2; 5000; 1";
    loadItem(CTRL_enable_mapped_PID, key + "_enable", "0");
    // Without a stored base the gain in use is taken, so CMD_KP must be up to date before this
    // call.
    loadItem(CTRL_base_Kp, "PID_map_base_kp", PlainNumber(GetUnitParameter(CMD_KP)));
  } else if (xMap == MAP_BRK_RPM) {
    points = " 1000; 20; 5000; 50";
    loadItem(CTRL_enable_brake_map, key + "_enable", "0");
    loadItem(CTRL_base_Brk, "brk_map_base", "100");
  } else if (xMap == MAP_BRK_TIME) {
    points = " 0; 0; 10; 100";
    loadItem(CTRL_enable_brake_time, key + "_enable", "0");
  } else if (xMap == MAP_AIRSPEED_RPM) {
    // The stored name does not follow the pattern key + "_enable" of the others, and has to stay
    // so for existing profiles to be read.
    loadItem(CTRL_enable_airspeed_map, "Brake_airspeed_enable", "0");
  }
  points = Stored(section, key, points);
  // Writes all the points, even when the text is shorter: " 1000; 2; 5000; 1" fills points 0 and
  // 1, and the rest must not keep those of the profile before.
  for (int i = 0; i < mapPoints; ++i) {
    EngineControl->Map(xMap, i, 0, float(TextValue(PopToken(points, ';'))));
    EngineControl->Map(yMap, i, 0, float(TextValue(PopToken(points, ';'))));
  }
}

// A map ends before the first point, except point 0, that has no place on the X axis.
void SaveMap(const QString& key, int xMap, int yMap) {
  QString points;
  for (int i = 0; i < mapPoints; ++i) {
    const float x = EngineControl->Map(xMap, i);
    // Point 0 may stand at X = 0, as in the default brake times that begin at 0 s. Written this
    // way, the condition also ends the map at an X that is not a number.
    if (i > 0 && !(x > 0)) break;
    points += SpacedNumber(x) + ';' + SpacedNumber(EngineControl->Map(yMap, i)) + ';';
  }
  SaveSettingValue(settingsOwner, SectionName(SelectedProfile()), key, points);
}

// The points go into the given test, but the switch for static losses and the formula are shared:
// loading them for one test changes them for the whole program.
void LoadLossesSettings(int test, int profile) {
  const QString section = SectionOf(profile);
  EngineControl->AddStaticLosses(ToInteger(TextValue(Stored(section, "losses_add_static_losses", "0"))));
  Config.LossesFormula = Stored(section, "losses_formula", "");
  for (int i = 0; i < mapPoints; ++i) {
    QString point = Stored(section, "losses_Value" + QString::number(i + 1), "");
    // A point is stored as "rpm,value" under names that count from 1. PopToken takes the rpm off
    // the front, and the rest is the value: "3000,2.5" gives 3000 and 2.5.
    EngineControl->LossesRpmArray(test, i, float(TextValue(PopToken(point, ','))));
    EngineControl->LossesValueArray(test, i, float(TextValue(point)));
  }
}

// Takes the points from TEST_GRD, where LoadDynoProfile puts them, not from a recorded test. Every
// point is written, so none of an older table remains.
void SaveLossesSettings(int profile) {
  const QString section = SectionOf(profile);
  SaveSettingValue(settingsOwner, section, "losses_add_static_losses", EngineControl->AddStaticLosses());
  SaveSettingValue(settingsOwner, section, "losses_formula", Config.LossesFormula);
  for (int i = 0; i < mapPoints; ++i) {
    SaveSettingValue(settingsOwner, section, "losses_Value" + QString::number(i + 1),
                     SpacedNumber(EngineControl->LossesRpmArray(TEST_GRD, i)) + ',' +
                         SpacedNumber(EngineControl->LossesValueArray(TEST_GRD, i)));
  }
}

// Concerns DEVICE_QV5 on a single axle with two sensors; elsewhere nothing happens. The lowest bit
// of CMD_QVX_OPTIONS2 decides: clear, the unit runs in WD_AWD_MODE with its AWD gains KP and TI at
// 0; set, in WD_FRONT.
void ApplyTwoSensorAxleMode(QWidget* window) {
  if (UnitModel() != DEVICE_QV5 || Config.DynoType != DT_CAR_SINGLE_AXLE_2_SENSOR) return;
  const bool bothSensors = Options2Bit0Clear();
  int mode = bothSensors ? WD_AWD_MODE : WD_FRONT;
  // Needs a variable, since SetDriveMode may correct the mode in place.
  SetDriveMode(window, mode);
  if (bothSensors) {
    SendUnitParameter(CMD_AWD_KP, 0);
    SendUnitParameter(CMD_AWD_TI, 0);
  }
  // The second load cell no longer counts. With its zero at the usual 32767, a scale of 0 still
  // passes for calibrated in CellParameters, so MatchUnitWithProfile sends it and does not take
  // the unit's scale back.
  Config.LoadCellScale[1] = 0;
  hooks::ApplyLoadCellCalibration();
}

}  // namespace app
