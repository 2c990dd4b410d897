#include "app/testfiles/test_records.h"

#include <QScopedValueRollback>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/hooks.h"
#include "app/testfiles/test_editing.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_processing.h"
#include "platform/forms/form.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

QString DateTimeText(const QDateTime& moment) {
  return moment.toString("yyyy-MM-dd HH:mm:ss");
}

// --- What a new test takes over --------------------------------------------------------------------------------------

static void Set(int column, const QString& text) {
  Tests.Text(0, column, text);
}
static void Set(int column, const char* text) {
  Tests.Text(0, column, text);
}
static void Set(int column, int32_t number) {
  Tests.Number(0, column, number);
}
static void SetSpaced(int column, float number) {
  Tests.Number(0, column, number, SpacedNumber(number));
}

static void TakeVehicle() {
  const NextTest& next = Config.CurrentTestHeader;
  SetSpaced(column::FirstRatio, Bench.GearRatio);
  SetSpaced(column::Ratio, Bench.GearRatio);
  const int ratioMode = RecCtrlInt(CTRL_RatioMode);
  Set(column::RatioMode, ratioMode);
  EngineControl->Test(0, TD_histo_ch, ratioMode == RM_OBDII_KLN ? CH_OBD_ENGINE : CH_ENGINE);
  Set(column::GearsList, next.gears_list);
  Set(column::EngineType, next.engine_type);
  Set(column::Displacement, next.displacement);
  Set(column::EngineCorrected, Config.engine_corr_enable);
  SetSpaced(column::EngineInertia, next.vehicle_engine_inertia);
  Set(column::DrivetrainCorrected, Config.drivetrain_corr_enable);
  SetSpaced(column::DrivetrainInertia, next.drivetrain_inertia);
  Tests.Number(0, column::Weight, QString());  // until a file tells it, or FillTestIdentification
}

static void TakeCorrections() {
  const NextTest& next = Config.CurrentTestHeader;
  SetSpaced(column::Temperature, next.temperature);
  SetSpaced(column::Humidity, next.humidity);
  SetSpaced(column::Pressure, next.pressure);
  Set(column::CorrectionStandard, StandardName(Config.correction));
  if (Config.correction.isEmpty()) Set(column::CorrectionFactor, "1");
  SetSpaced(column::TransmissionCorrection, Config.transmission_correction);
  Set(column::CompensationTable, Config.use_comp_table ? Config.table_compensation_str : "-");
  EngineControl->Test(0, TD_Compensation_Unit, MeasurementUnits.powerFactor);
  Set(column::UpdateLosses, Config.update_losses_by_compesation);
  Tests.Number(0, column::AirDensity, FormatDecimals(CorrectionOfWeather(0).density, 3));
  Set(column::Comments, next.comment);
  Set(column::SlipCompensation, "1");
  Set(column::SlipTable, FormatSlipTable(TEST_GRD));
}

static void TakeRoller(int roller) {
  const auto from = size_t(MeasuredRoller(roller));
  SetSpaced(column::Diameter1 + roller, RollerDiameterAt(roller));
  SetSpaced(column::Teeth1 + roller, float(Bench.RollerTeeth[from]));
  SetSpaced(column::Inertia1 + roller, Config.RollerInertia[from]);
}

static void TakeUnit() {
  const int model = UnitModel();
  Set(column::Firmware, UnitVersionText);
  EngineControl->Test(0, TD_MAC, UnitMacText);
  Set(column::LegacyMode, Options2Bit0Clear() ? "Y" : "N");
  if (model != 0) {
    QString configuration;
    for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
      configuration += EngineControl->GetConfigName(key) + ':' + PlainNumber(GetUnitParameter(key)) + '|';
    }
    Set(column::UnitConfiguration, configuration);
  }
  if (model == DEVICE_QV1 && RecCtrl(CTRL_vFW) >= 5) EngineControl->Test(0, TD_QVx_device, int(DEVICE_QV1_PLUS));
  Set(column::UnitModel, EngineControl->Test(0, TD_QVx_device).toInt());
  Set(column::UnitClock, PlainNumber(float(UnitClockFrequency)));

  const int driveMode = ToLong(UnitParameterOr(CMD_DRIVE_MODE, WD_FRONT));  // some units have none
  Set(column::AwdMode, DriveModeToAwdMode(driveMode));
  Set(column::DriveMode, driveMode);
  for (int roller = 0; roller < 4; ++roller) TakeRoller(roller);
}

static void TakeRun() {
  // A steady phase before an inertial run brakes the rollers.
  const bool isBraked =
      Config.ActiveTestType == TM_INERTIAL && Config.mark_steady_inertia_as_ramp && Config.steady_inertia_on;
  const int type = isBraked ? int(TM_RAMP) : Config.ActiveTestType;
  Set(column::TestMode, type);
  Set(column::InertiaDetails, FormatInertiaDetails());
  Set(column::RampDetails, FormatRampDetails());
}

static void TakeFilters() {
  Tests.Number(0, column::ClutchFilter, Config.ClutchFilter, FormatDecimals(Config.ClutchFilter, 1));
  Set(column::EnhancedFilter, Config.EnhancedFilter);
  if (Config.KeepLastCoastingData && TellsLosses(Config.LastCoastingData)) {
    QString losses = Config.LastCoastingData;
    if (!losses.startsWith('K')) losses.prepend(losses.startsWith(' ') ? "K" : "K ");
    ParseLossesData(0, losses);
  }
  Set(column::PolynomCoasting, Config.UsePolynomCoast);
  if (Config.KeepLastCoastingData) Set(column::PolynomCoasting, "1");  // in the list alone
  Set(column::PolynomPower, Config.UsePolynomHP);
  SetSpaced(column::RollerFilter, float(EngineControl->RollerFilter()));
  SetSpaced(column::HighFilter, float(EngineControl->HFfilter()));
  SetSpaced(column::LowPassFilter, float(EngineControl->LPfilter()));

  SetSpaced(column::CellCoasting, float(RecCtrlInt(CTRL_disable_cell_coasting)));
  Set(column::BrakedCoasting, RecCtrlInt(CTRL_braked_coasting_val));
  const int addLosses = Config.show_only_whp ? 0 : 1;
  RecCtrl(CTRL_Add_Losses_Test, float(addLosses));
  Set(column::AddLosses, addLosses);
}

// Where a recording goes that has only a name.
static QString PathOf(const QString& name) {
  if (Config.ManageFolders || name.contains('/') || name.contains('\\')) return name;
  if (!Config.save_path.endsWith('/')) Config.save_path += '/';
  return Config.save_path + name;
}

static void LockCells() {
  using namespace column;
  static constexpr std::pair<int, int> locked[] = {{OnChart, OnChart},        {AverageWheelPower, AverageTorque},
                                                   {MaxSpeed, FirstRatio},    {Channels, Diameter1 + 3},
                                                   {Teeth1, Prescaler},       {Length, Duration},
                                                   {Path, UnitConfiguration}, {InertiaDetails, RampDetails},
                                                   {AwdMode, UnitClock},      {Mark, Mark}};
  for (const auto& [first, last] : locked) {
    for (int column = first; column <= last; ++column) Tests.Colours(0, column, lockedCell);
  }
}

void LockCorrections(int test) {
  using namespace column;
  for (const int column : {EngineCorrected,
                           column::EngineInertia,
                           DrivetrainCorrected,
                           DrivetrainInertia,
                           TransmissionCorrection,
                           CompensationTable,
                           AwdLinkCorrection,
                           Temperature,
                           column::ShownTemperature,
                           Humidity,
                           Pressure,
                           ShownPressure,
                           CorrectionStandard,
                           column::CorrectionFactor,
                           AirDensity,
                           UpdateLosses,
                           column::ClutchFilter,
                           column::EnhancedFilter,
                           PolynomCoasting,
                           PolynomPower,
                           column::RollerFilter,
                           HighFilter,
                           LowPassFilter}) {
    Tests.Colours(test, column, lockedCell);
  }
}

void UpdateTestColours() {
  constexpr int white = 0xFFFFFF, almostBlack = 1;
  for (const auto& [column, key] :
       {std::pair(column::PeakPower, CH_POWER), {column::PeakTorque, CH_TORQUE}, {column::PeakAuxTorque, CH_AUX_TQ}}) {
    for (int test = 0; test < Tests.Count(); ++test) {
      const int colour = int(ChannelColour(Tests.Count() - 1 - test, key));
      Tests.Colours(test, column, colour, ColourBrightness(colour) < 128 ? white : almostBlack);
    }
  }
}

void AddTestToList(const QString& name) {
  QString file = name, folder;
  SplitFolderAndFile(file, folder);
  const QString extension = GetTestExtension(file), shortName = StripTestExtension(file);

  const QScopedValueRollback loading(MainWindowLoading(), true);
  EngineControl->AddTest(0);
  Tests.Insert();
  EngineControl->Test(0, TD_Full_Path, name);
  EngineControl->Test(0, TD_Version, TextValue(ProgramVersion));
  EngineControl->Test(0, TD_rollers_array, EngineControl->Test(TEST_GRD, TD_rollers_array));
  EngineControl->Test(0, TD_dyno_type, Config.DynoType);
  NameTest(0, shortName);
  Set(column::Path, PathOf(name) + (extension == ".qvx" || extension == ".qv1" ? "" : ".qvx"));
  Set(column::DateTime, DateTimeText(QDateTime::currentDateTime()));
  EngineControl->Test(0, TD_Recorded, Tests.Text(0, column::DateTime));
  for (const int column : {column::TimeOffset, column::Length, column::Duration}) Set(column, "0");
  Set(column::Kind, RecCtrl(CTRL_vehicle) != 0 ? "vehicle" : "engine");
  Set(column::ProgramDate, ProgramDate);
  Set(column::ProgramVersion, ProgramVersion);
  Set(column::DynoName, Config.DynoName);
  SetSpaced(column::Prescaler, Bench.Prescaler);
  Set(column::Channels, platform::FromBytes(Config.AvailableChannelKeys));

  TakeVehicle();
  TakeCorrections();
  TakeRun();
  TakeUnit();
  TakeFilters();
  ApplyAwdLinkCorrection(0, Config.AwdLinkActive);
  SetSpaced(column::AwdLinkCorrection, EngineControl->Test(0, TD_AWDLinkCorr).toFloat());
  Set(column::Mark, "n");

  LockCells();
  UpdateTestColours();
  if (MainWindow.estado) {
    MainWindow.estado->Text("tests", QString::number(EngineControl->TestCount()) + ' ' + LangText(texts::DynoRuns));
  }
}

// --- The list --------------------------------------------------------------------------------------------------------

static QString VehicleLinkText(const VehicleElectronics& vehicle) {
  static constexpr const char* makes[] = {"KLN.Suzuki. ", "KLN.Honda. ", "KLN.Kawasaki. ", "KLN.API. ", "KLN.Yamaha. "};
  constexpr int longest = 100;
  if (vehicle.link != VehicleElectronics::Ecu) return vehicle.text.left(longest);
  const QString make = vehicle.make >= 0 && vehicle.make < int(std::size(makes)) ? makes[vehicle.make] : "";
  return (make + "ECM ID: " + vehicle.text).left(longest);
}

void FillTestIdentification() {
  const NextTest& next = Config.CurrentTestHeader;
  Tests.Set(0, TestList::Recorded, true);
  Set(column::Customer, next.customer);
  Set(column::Brand, next.brand);
  Set(column::Model, next.model);
  Set(column::Plate, next.plate);
  Set(column::Year, next.year);
  SetSpaced(column::Weight, next.weight);
  SetSpaced(column::WheelBase, Config.WheelBaseTarget);
  Set(column::TyreSize, next.tyre_size);
  Tests.Number(0, column::TyreDiameter, next.tyre_diameter);
  SetSpaced(column::EngineType, float(next.engine_type));
  Set(column::Displacement, next.displacement);
  SetSpaced(column::EngineInertia, next.vehicle_engine_inertia);
  Set(column::Email, next.vehicle_customer_email);

  const VehicleElectronics vehicle = hooks::IdentifyVehicle();
  if (vehicle.link == VehicleElectronics::Ecu || vehicle.text.size() > 1) {
    Set(column::VehicleLink, VehicleLinkText(vehicle));
  }
}

void RemoveTestFromList(int test) {
  if (test < 0 || test >= EngineControl->TestCount()) return;
  hooks::CloseCommentWindow();
  EngineControl->RemoveTest(test);
  Tests.Remove(test);
  UpdateTestColours();
  if (test >= EngineControl->TestCount()) EngineControl->TestSelCUR(EngineControl->TestCount() - 1);
}

void RemoveAllTests() {
  hooks::CloseCommentWindow();
  EngineControl->RemoveTest(-1);
  while (Tests.Count() > 0) Tests.Remove(Tests.Count() - 1);
}

void SelectFirstTest() {
  EngineControl->TestSelCUR(0);
  if (EngineControl->TestCount() > 0) EngineControl->TestSelCUR2(1);
  EngineControl->SelKey(CH_POWER);
  SelectNextVisibleChannel(0);
  hooks::UpdateAll(HPC_NONE, -1);
}

void ApplyFiltersToTests(bool replacesLowPass) {
  for (int test = 0; test < Tests.Count(); ++test) {
    if (TestValue(test, TD_Recalculable) == 0) continue;  // its samples are filtered already
    const auto spaced = [test](int column, float value) { Tests.Number(test, column, value, SpacedNumber(value)); };
    spaced(column::RollerFilter, float(EngineControl->RollerFilter()));
    spaced(column::HighFilter, float(EngineControl->HFfilter()));
    if (replacesLowPass) spaced(column::LowPassFilter, float(EngineControl->LPfilter()));
    spaced(column::ClutchFilter, Config.ClutchFilter);
    Tests.Number(test, column::EnhancedFilter, Config.EnhancedFilter);
    Tests.Number(test, column::PolynomCoasting, Config.UsePolynomCoast);
    Tests.Number(test, column::PolynomPower, Config.UsePolynomHP);
    EngineControl->Test(test, TD_Glitch_Filter, EngineControl->GlitchFilter());
    EngineControl->HPcalculate(test, HPC_ALL);
    MarkTestEdited(test);
  }
}

}  // namespace app
