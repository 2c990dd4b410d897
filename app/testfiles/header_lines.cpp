/*
 * Describes each header line of a test file by one row of a table, so that writing and reading
 * share their keys. A row names the cell or the engine's item for the value, and can add a
 * function that builds the text or one that runs after the value is stored. The reading functions
 * fill test 0 and leave what later lines need, such as the last diameter, in HeaderReading. Rows
 * stand in the order of writing, and some functions count on an earlier line having been read.
 * FindHeaderLine leads from a key or an alias to its row.
 */
#include "app/testfiles/header_lines.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_records.h"
#include "app/testfiles/test_results.h"
#include "platform/named_list.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using enum Form;

// The upper limit for the slip and for its compensation alike: a file with 1.2 is read as 1.05.
static constexpr float greatestSlip = 1.05f;

// Every line ends in a carriage return and a line feed. A function that returns several lines
// simply joins such pieces, as RecalculableLines does.
static QString Line(const char* key, const QString& value) {
  return QString(key) + '=' + value + "\r\n";
}

// For rows whose key is still understood in a file but gets no line of its own when a test is
// written.
static QString NoLine(int) {
  return {};
}

// The rows of the first two rollers come here, and the later one read wins. ReadOldRatio then
// works with that diameter, so a ratio that came before its diameter would be worked out with the
// 0 that HeaderReading starts with.
static void ReadDiameter(HeaderReading& reading, const QString& value) {
  reading.lastDiameter = TextValue(value);
}

// Without a value the bench's own inertia counts.
template <int roller>
static void ReadInertia(HeaderReading&, const QString& value) {
  // The template's number counts from 0, so inertia1 is roller 0, and it picks both the bench's
  // value and the column. ReadValue has already put the text of the file into the cell; this
  // replaces it with the number written in one form, also where the line was empty.
  const double inertia = TextValue(value.isEmpty() ? PlainNumber(Config.RollerInertia[roller]) : value);
  Tests.Text(0, column::Inertia1 + roller, SpacedNumber(inertia, 15));
}

static void ReadVersion(HeaderReading& reading, const QString& value) {
  const double version = TextValue(value);
  // A file with an old name counts as 3.8 at most, whatever it says: 4.1 becomes 3.8, while 3.5
  // stays. The item must be set before the slip is read, because ReadSlip decides by it.
  if (reading.isOldFile && version >= 4) EngineControl->Test(0, TD_Version, 3.8);
}

static void ReadSlip(HeaderReading& reading, const QString& value) {
  const auto slip = float(TextValue(value));
  // Below 1, which includes a 0, the slip of the configuration takes over; above the limit it is
  // cut. So 0.9 gives Config.slip, 1.02 stays and 1.2 gives 1.05. The result waits in the reading,
  // and ReadTestHeader puts it into the cell after the last line.
  reading.slip = slip < 1 ? Config.slip : std::min(slip, greatestSlip);
  // Versions before 3.8 have their slip taken as the compensation too. A file without a version
  // line belongs to them, since SetDefaults starts with version 1; one that ReadVersion has set to
  // 3.8 does not.
  if (TestValue(0, TD_Version) < 3.8f) EngineControl->Test(0, TD_Slip_Comp, reading.slip);
}

static void ReadSlipCompensation(HeaderReading& reading, const QString& value) {
  // Unlike the slip, a value below 1 does not fall back on the configuration but becomes 1, which
  // is no compensation: 0 gives 1, and 1.2 gives 1.05.
  reading.slipCompensation = std::clamp(float(TextValue(value)), 1.f, greatestSlip);
  Tests.Number(0, column::SlipCompensation, reading.slipCompensation, SpacedNumber(reading.slipCompensation));
}

// Older programs kept the speed of the vehicle for each turn of the engine.
static void ReadOldRatio(HeaderReading& reading, const QString& value) {
  // The value as it stands in the file has gone to the cell of the first ratio; what is worked out
  // here goes to the current one. The cell shows three decimals, while its number and Xratio take
  // the unrounded float.
  const auto ratio = float(TextValue(value) * KmhPerRollerRpm(float(reading.lastDiameter)));
  Tests.Number(0, column::Ratio, ratio, FormatDecimals(ratio, 3));
  EngineControl->Xratio(0, ratio);
}

static void ReadRatio(HeaderReading&, const QString&) {
  // ReadValue has stored the number before this runs, so it is fetched back from the engine's item
  // instead of being read from the text again. This row is written after the old ratio, so in a
  // file with both lines ratio2 replaces what ReadOldRatio worked out.
  EngineControl->Xratio(0, TestValue(0, TD_Ratio));
}

static void ReadStandard(HeaderReading&, const QString& value) {
  // The cell already holds the text of the file. It is replaced by the name that StandardName
  // gives for it, so that the rest of the program meets one spelling.
  Tests.Text(0, column::CorrectionStandard, StandardName(value));
}

static void ReadRecalculable(HeaderReading&, const QString&) {
  // The item has its value from ReadValue by now. Anything but 0 leaves the test open to
  // correction; with 0 the factor becomes 1 and the corrections are locked. A corr_fact line
  // further down can still set another factor, which is what RecalculableLines relies on.
  if (TestValue(0, TD_Recalculable) != 0) return;
  Tests.Number(0, column::CorrectionFactor, 1);
  LockCorrections(0);
}

// An average whose samples lack its correction tells that once more: every reader sets it to 1 at the first line.
static QString RecalculableLines(int test) {
  if (TestValue(test, TD_Recalculable) != 0) return Line("recalculable", "1");
  const double correction = Tests.Number(test, column::CorrectionFactor);
  // A factor of 0 or 1 needs no second mention, as the reader's 1 does no harm there. A test with
  // 1.03 gets "recalculable=0" and then "corr_fact=1.03". The order matters: the other way round
  // the 1 would overwrite the 1.03.
  const bool isInSamples = correction == 0 || correction == 1;
  return Line("recalculable", "0") + (isInSamples ? QString() : Line("corr_fact", PlainNumber(float(correction))));
}

static void ReadAwdMode(HeaderReading&, const QString& value) {
  // Mode 1 also sets the drive mode to 2; other modes leave that cell alone. The transmission line
  // is written after this one, so where a file has it, its value replaces the 2.
  if (TextValue(value) != 1) return;
  Tests.Number(0, column::DriveMode, 2);
}

static void ReadChannelInfo(HeaderReading& reading, const QString& value) {
  // The line comes once for each channel, and the sizes gather in a set. Entries of 500, 500 and
  // 500 leave one size, while 500 and 480 leave two, by which channels of unequal length can be
  // told. A result of 0 or less adds nothing.
  if (const int size = ParseChannelInfoEntry(0, value); size > 0) reading.channelSizes += size;
}

static void ReadLength(HeaderReading& reading, const QString& value) {
  // A negative length counts as 0. The number in the reading is the one from the file, before any
  // samples have been looked at.
  reading.length = std::max(ToLong(TextValue(value)), 0);
  Tests.Text(0, column::Length, QString::number(reading.length));
  // The samples before the start do not count as time: with 250 more than those, at 100 a second,
  // the test lasted 2.5 seconds. What FrequencyOfTest needs of the header must have been read by
  // now, which holds because the length is written near the end.
  Tests.Text(0, column::Duration, FormatDecimals((reading.length - samplesBeforeStart) / FrequencyOfTest(0), 2));
}

static QString SpeedLine(int test) {
  const QString unit = !IsOfVehicle(test) ? MeasurementUnits.RpmAxisText
                       : Bench.unit_speed ? "MPH"
                                          : LangText(texts::Kmh);
  // The key follows the unit, in small letters and without the slash, so "MPH" gives "max_mph".
  // The value is the text of the cell, in whatever unit it is shown.
  const QString key = "max_" + unit.toLower().remove('/');  // "max_kmh"
  return Line(key.toUtf8(), Tests.Text(test, column::MaxSpeed));
}

static QString CompensationUnitLine(int test) {
  // A semicolon is the sign of a table with entries. The "-" that SetDefaults puts there has none,
  // so a test without a table gets no line for the unit.
  const bool hasTable = Tests.Text(test, column::CompensationTable).contains(';');
  return hasTable ? Line("variable_corr_unit", PlainNumber(TestValue(test, TD_Compensation_Unit))) : QString();
}

// Whatever else has changed, this tells one recording from another.
static void ReadRecorded(HeaderReading&, const QString& value) {
  // The datetime row comes here as well, so a file without a recorded line takes its date and time
  // for this. Where there is one, it stands after datetime and replaces that.
  EngineControl->Test(0, TD_Recorded, value);
}

static QString RecordedLine(int test) {
  const QString recorded = EngineControl->Test(test, TD_Recorded).toString();
  // Left out while both are equal, because reading the datetime line then sets the same value.
  // Once the date and time of a test have been changed, the line is written and keeps the first
  // one.
  return recorded == Tests.Text(test, column::DateTime) ? QString() : Line("recorded", recorded);
}

// Where no formula has one, the next formula takes those of its day.
static QString ConstantsLine(int test) {
  const int channels = EngineControl->Test(test, TD_Channels).toInt();
  for (int channel = 0; channel < channels; ++channel) {
    const QString formula = EngineControl->Info(test, channel, ch_formula).toString();
    // Any k in a formula counts, large or small, even inside a longer word. At worst the constants
    // are written without need. One line serves the whole test, so the first hit ends the search.
    if (formula.contains('K', Qt::CaseInsensitive)) return Line("constants", FormatConstants(test));
  }
  return {};
}

static QString ThicknessLine(int test) {
  // The first channel speaks for all of them. A thickness of 1 or less is not written, and the
  // reading then keeps its 0, which tells that the file had no such line.
  const int thickness = EngineControl->Info(test, 0, ch_linethickness).toInt();
  return thickness > 1 ? Line("LineThickness", QString::number(thickness)) : QString();
}

// In the order in which they are written. Some readers rely on it: a ratio needs the diameter before it, the slip the
// version.
static const HeaderLine headerLines[] = {
    {.key = "FW_ver", .column = column::Firmware},
    {.key = "version", .item = TD_Version, .written = Spaced, .read = ReadVersion},
    {.key = "dyno_name", .column = column::DynoName},
    {.key = "original_power", .column = column::OriginalPower, .aliases = "original_hp"},
    {.key = "original_tq", .column = column::OriginalTorque},
    {.key = "f0", .lines = [](int) { return Line("f0", PlainNumber(float(FrameRate))); }},
    {.key = "temp", .column = column::Temperature, .aliases = "temperatura"},
    {.key = "humidity", .column = column::Humidity, .aliases = "humedad"},
    {.key = "pressure", .column = column::Pressure, .inCell = OneDecimal, .aliases = "presion"},
    {.key = "temp_farenheit",
     .lines =
         [](int test) {
           // An extra beside temp, for benches set to the other unit. The row has no cell, no item
           // and no reading function, so this line changes nothing when the file is read: the
           // value comes back from temp.
           return Bench.unit_temp ? Line("temp_farenheit", Tests.Text(test, column::ShownTemperature)) : QString();
         }},
    {.key = "pressure_inhg",
     .lines =
         [](int test) {
           // As with the temperature: pressure carries the value, and this line is passed over in
           // reading.
           return Bench.unit_pressure ? Line("pressure_inhg", Tests.Text(test, column::ShownPressure)) : QString();
         }},
    {.key = "corr_fact", .column = column::CorrectionFactor},
    {.key = "corr_type", .column = column::CorrectionStandard, .read = ReadStandard},
    {.key = "air_density", .column = column::AirDensity},
    {.key = "transmission_corr", .column = column::TransmissionCorrection},
    {.key = "variable_corr", .column = column::CompensationTable},
    {.key = "variable_corr_unit", .item = TD_Compensation_Unit, .lines = CompensationUnitLine},
    {.key = "update_losses_by_comp", .column = column::UpdateLosses},
    {.key = "prescaler", .column = column::Prescaler, .inCell = Spaced},
    {.key = "diameter1",
     .column = column::Diameter1,
     .inCell = Spaced,
     .aliases = "diameter diametro",
     .read = ReadDiameter},
    {.key = "teeth1", .column = column::Teeth1, .inCell = Spaced, .aliases = "teeth"},
    {.key = "inertia1", .column = column::Inertia1, .aliases = "inertia inercia", .read = ReadInertia<0>},
    {.key = "diameter2", .column = column::Diameter1 + 1, .inCell = Spaced, .read = ReadDiameter},
    {.key = "teeth2", .column = column::Teeth1 + 1, .inCell = Spaced},
    {.key = "inertia2", .column = column::Inertia1 + 1, .read = ReadInertia<1>},
    {.key = "diameter3", .column = column::Diameter1 + 2, .inCell = Spaced},
    {.key = "teeth3", .column = column::Teeth1 + 2, .inCell = Spaced},
    {.key = "inertia3", .column = column::Inertia1 + 2, .read = ReadInertia<2>},
    {.key = "diameter4", .column = column::Diameter1 + 3, .inCell = Spaced},
    {.key = "teeth4", .column = column::Teeth1 + 3, .inCell = Spaced},
    {.key = "inertia4", .column = column::Inertia1 + 3, .read = ReadInertia<3>},
    {.key = "dis", .column = column::Slip, .aliases = "des slip", .read = ReadSlip},
    {.key = "slip_comp", .column = column::SlipCompensation, .read = ReadSlipCompensation},
    {.key = "slip_table",
     .column = column::SlipTable,
     .read = [](HeaderReading&, const QString& value) { ParseSlipTable(0, value); }},
    {.key = "max_kmh", .column = column::MaxSpeed, .lines = SpeedLine},
    {.key = "max_rpm", .column = column::MaxRollerRpm},
    {.key = "max_rpm_engine", .column = column::MaxEngineRpm, .aliases = "max_rpm_motor"},
    {.key = "ratio", .column = column::FirstRatio, .aliases = "relacion ratio_old", .read = ReadOldRatio},
    {.key = "ratio2", .column = column::Ratio, .read = ReadRatio},
    {.key = "ratio_mode", .column = column::RatioMode},
    {.key = "gears_list", .column = column::GearsList},
    {.key = "comments", .column = column::Comments, .aliases = "comentarios"},
    {.key = "datetime", .column = column::DateTime, .read = ReadRecorded},
    {.key = "recorded", .lines = RecordedLine, .read = ReadRecorded},
    {.key = "dyno_type", .item = TD_dyno_type, .written = Plain},
    {.key = "channels",
     .column = column::Channels,
     .aliases = "canales",
     .lines = [](int test) { return Line("channels", platform::FromBytes(GetTestChannelString(test))); },
     .read = [](HeaderReading& reading, const QString& value) { reading.channels = value; }},
    {.key = "timeoffset", .column = column::TimeOffset, .inCell = Plain},
    {.key = "LP_filter", .column = column::LowPassFilter, .inCell = Plain, .written = Plain},
    {.key = "HF_filter", .column = column::HighFilter, .inCell = Plain, .written = Plain},
    {.key = "roller_filter", .column = column::RollerFilter, .written = Plain},
    {.key = "disable_cell_coasting", .column = column::CellCoasting, .written = Plain},
    {.key = "braked_coasting", .column = column::BrakedCoasting, .written = Plain},
    {.key = "clutch_filter", .column = column::ClutchFilter, .inCell = OneDecimal, .written = Spaced},
    {.key = "enhanced_filter", .column = column::EnhancedFilter, .inCell = Plain, .written = Spaced},
    {.key = "pre_count", .item = TD_PreCount, .written = Plain},
    {.key = "post_count", .item = TD_PostCount, .written = Plain},
    {.key = "pos_negative", .item = TD_pos_negative, .written = Plain},
    {.key = "errors", .column = column::Errors},
    {.key = "recalculable", .item = TD_Recalculable, .lines = RecalculableLines, .read = ReadRecalculable},
    {.key = "backup_done", .item = TD_backup_done, .written = Flag},
    {.key = "wd_mode",
     .column = column::AwdMode,
     .inCell = Plain,
     .written = Spaced,
     .aliases = "4x4_mode",
     .read = ReadAwdMode},
    {.key = "transmission", .column = column::DriveMode, .inCell = Plain},
    {.key = "rollers_array", .item = TD_rollers_array, .written = Plain},
    {.key = "awd_link_corr", .column = column::AwdLinkCorrection, .inCell = Spaced, .written = Spaced},
    {.key = "hp_recorded", .item = TD_HP_recorded, .written = Plain},
    {.key = "QVx_config", .column = column::UnitConfiguration, .aliases = "qv4_config"},
    {.key = "qvx_mac",
     .lines = [](int test) { return Line("qvx_mac", EngineControl->Test(test, TD_MAC).toString()); },
     .read = [](HeaderReading&, const QString& value) { EngineControl->Test(0, TD_MAC, value); }},
    {.key = "qvx_mode", .column = column::UnitModel, .written = Plain, .aliases = "qvx_device"},
    {.key = "test_mode", .column = column::TestMode, .inCell = Plain},
    {.key = "pic_clk", .column = column::UnitClock},
    {.key = "inertia_details", .column = column::InertiaDetails},
    {.key = "ramp_details", .column = column::RampDetails},
    {.key = "road_details", .column = column::RoadDetails},
    {.key = "LineThickness",
     .lines = ThicknessLine,
     .read = [](HeaderReading& reading, const QString& value) { reading.lineThickness = ToInteger(TextValue(value)); }},
    {.key = "edited", .item = TD_Edited, .written = Plain},
    {.key = "has_corrected_channels", .item = TD_has_corr_channels, .written = Plain},
    {.key = "customer", .column = column::Customer},
    {.key = "brand", .column = column::Brand},
    {.key = "model", .column = column::Model},
    {.key = "plate", .column = column::Plate},
    {.key = "year", .column = column::Year},
    {.key = "customer_email", .column = column::Email},
    {.key = "displacement", .column = column::Displacement, .aliases = "cm3"},
    {.key = "drivetrain_corr", .column = column::DrivetrainCorrected, .aliases = "disp_correction"},
    {.key = "engine_corr_enable",
     .column = column::EngineCorrected,
     .aliases = "grd_engine_corr_enable",
     .read = [](HeaderReading&,
                const QString& value) { Tests.Number(0, column::EngineCorrected, value == "Y" || value == "1"); }},
    {.key = "engine_inertia", .column = column::EngineInertia},
    {.key = "drivetrain_inertia", .column = column::DrivetrainInertia, .aliases = "inerciaeq eqinertia"},
    {.key = "weight", .column = column::Weight},
    {.key = "wheel_base", .column = column::WheelBase},
    {.key = "tyre_size", .column = column::TyreSize},
    {.key = "tyre_diameter", .column = column::TyreDiameter, .inCell = Plain},
    {.key = "channel_info", .lines = BuildChannelInfoHeader, .read = ReadChannelInfo},
    {.key = "static_losses_info",
     .lines = FormatStaticLosses,
     .read = [](HeaderReading&, const QString& value) { ParseStaticLosses(0, value); }},
    {.key = "static_losses_enabled", .item = TD_Static_Loss_Enabled, .lines = NoLine},  // comes with the line before
    {.key = "OBDII_protocol", .column = column::VehicleLink},
    {.key = "GPS_data", .item = TD_GPS_valid_data, .written = Plain},
    {.key = "use_polynom_coast", .column = column::PolynomCoasting, .inCell = Plain, .written = Plain},
    {.key = "use_polynom_hp", .column = column::PolynomPower, .inCell = Plain, .written = Plain},
    {.key = "Losses_data",
     .lines = [](int test) { return Line("Losses_data", FormatLossesData(test)); },
     .read =
         [](HeaderReading&, const QString& value) {
           KeepLossesData(value);
           ParseLossesData(0, value);
         }},
    {.key = "QV5_legacy_mode", .column = column::LegacyMode, .aliases = "qv5_comp_mode"},
    {.key = "add_losses_test", .column = column::AddLosses, .inCell = Plain},
    {.key = "engine_type", .column = column::EngineType, .usual = "0"},
    {.key = "record_accel", .item = TD_record_accel, .written = Plain, .usual = "1"},
    {.key = "add_load_cell", .item = TD_Adds_Cell, .written = Plain, .usual = "1"},
    {.key = "steady_only_cell", .item = TD_Steady_Only_Cell, .written = Plain, .usual = "1"},
    {.key = "short_holds",
     .lines = [](int test) { return CountsShortHolds(test) ? Line("short_holds", "1") : QString(); },
     .read = [](HeaderReading&, const QString& value) { CountsShortHolds(0) = TextValue(value) != 0; }},
    {.key = "sequence",
     .lines = [](int test) { return IsOfSequence(test) ? Line("sequence", "1") : QString(); },
     .read = [](HeaderReading&, const QString& value) { IsOfSequence(0) = TextValue(value) != 0; }},
    {.key = "glitch_filter", .item = TD_Glitch_Filter, .written = Plain, .usual = "1"},
    {.key = "algorithm_compatibility", .item = TD_Algorithm, .written = Plain},  // older files: as the bench has it
    {.key = "constants",
     .lines = ConstantsLine,
     .read = [](HeaderReading&, const QString& value) { ParseConstants(0, value); }},
    {.key = "length",
     .aliases = "longitud lenght",
     .lines = [](int test) { return Line("length", QString::number(EngineControl->testsize(test))); },
     .read = ReadLength},
    {.key = "losses_array",
     .lines = NoLine,
     .read = [](HeaderReading&, const QString&) { EngineControl->Test(0, TD_RecalculateCoast, 1); }},
};

// Flag makes every number but 0 a "1", so -1 gives "1" too. Text has no case of its own and would
// come out like Plain; ReadValue does not ask for it, since a text stays as the file has it.
QString FormattedAs(Form form, double number) {
  switch (form) {
    case Spaced:
      return SpacedNumber(number);
    case OneDecimal:
      return FormatDecimals(number, 1);
    case Flag:
      return number != 0 ? "1" : "0";
    default:
      return PlainNumber(number, 15);
  }
}

// The table lives as long as the program, so the span and pointers to its rows may be kept.
std::span<const HeaderLine> HeaderLines() {
  return headerLines;
}

// The index is built at the first call and then stays. A key and its aliases lead to the same row:
// "diameter" and "diametro" both find diameter1. A key given to two rows would lead to the later
// one, so a new alias must not be in use elsewhere.
const HeaderLine* FindHeaderLine(const QString& key) {
  static const auto byKey = [] {
    platform::NamedList<const HeaderLine*> found;
    for (const HeaderLine& line : headerLines) {
      found[line.key] = &line;
      // The aliases of a row are parted by spaces. Empty parts are skipped, or rows without
      // aliases would enter a blank key.
      for (const QString& alias : QString(line.aliases).split(' ', Qt::SkipEmptyParts)) found[alias] = &line;
    }
    return found;
  }();
  // Find gives the place of the stored pointer, not the row itself, hence the two steps; an
  // unknown key has no such place and ends as null.
  const HeaderLine* const* line = byKey.Find(key);
  return line ? *line : nullptr;
}

}  // namespace app
