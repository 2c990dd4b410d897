/*
 * Fills test 0 from the header of a test file. Defaults come first, then the usual values of lines
 * that may be missing, then the lines of the file in their order, so that each step can overwrite
 * the one before. Each line goes through ReadValue, which finds its row in the header table, and
 * through ReadTitle. What the caller still needs comes back in the HeaderReading.
 */
#include "app/testfiles/header_reader.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/test_editing.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static void SetDefaults() {
  const auto cell = [](int column, const char* text) { Tests.Text(0, column, text); };
  const auto item = [](int item, const QVariant& value) { EngineControl->Test(0, item, value); };
  for (const int column : {column::UnitModel, column::InertiaDetails, column::RampDetails, column::RoadDetails,
                           column::UnitClock, column::DynoName}) {
    cell(column, "");
  }
  // The number is 0 but the cell stays blank.
  for (const int column : {column::AwdMode, column::DriveMode}) Tests.Number(0, column, 0, "");
  for (const int column : {column::TransmissionCorrection, column::EngineInertia, column::ClutchFilter,
                           column::EnhancedFilter, column::PolynomCoasting, column::PolynomPower, column::CellCoasting,
                           column::DrivetrainInertia, column::AwdLinkCorrection, column::EngineCorrected}) {
    Tests.Number(0, column, 0);
  }
  const bool hasBrakes = UnitModel() != DEVICE_QV1;
  Tests.Number(0, column::TestMode, hasBrakes ? TM_RAMP : TM_INERTIAL);
  cell(column::CompensationTable, "-");
  cell(column::Losses, "0;0");
  item(TD_Losses_A, 0);
  item(TD_Losses_B, 0);
  item(TD_RecalculateCoast, 1);
  item(TD_Static_Loss_Enabled, EngineControl->AddStaticLosses());
  if (!Config.correction.startsWith("ISO")) cell(column::CorrectionStandard, "");
  ClearEditedMark(0);
  // Without a version line a file so counts as older than 3.8, and ReadSlip takes its slip as the
  // compensation too.
  item(TD_Version, 1);
  item(TD_Slip_Comp, 1);
  ParseSlipTable(0, {});
  SetTestRollersArray(0);
}

static void ReadValue(HeaderReading& reading, const QString& key, const QString& value) {
  const HeaderLine* line = FindHeaderLine(key);
  // Keys that no row knows are passed over without a message.
  if (!line) return;
  const double number = TextValue(value);
  if (line->column >= 0) {
    Tests.Number(0, line->column, number, line->inCell == Form::Text ? value : FormattedAs(line->inCell, number));
  }
  if (line->item >= 0) EngineControl->Test(0, line->item, number);
  // Last, because these functions read back or replace what was just stored.
  if (line->read) line->read(reading, value);
}

// "TORVANE-V4.1 date 9-NOV-2026 (4.1.85)"
static void ReadTitle(QString line) {
  line = line.toLower();
  if (!line.startsWith("torvane")) return;
  qsizetype start = line.indexOf("date");
  if (start < 0) return;
  start = line.indexOf(' ', start);
  line.remove(0, start < 0 ? line.size() : start + 1);
  // In the example the line is now "9-nov-2026 (4.1.85)". The date is taken off up to the bracket,
  // which leaves "4.1.85)" for the version.
  const QString date = PopToken(line, '(').trimmed();
  Tests.Text(0, column::ProgramDate, Config.CurrentTestHeader.use_upper_case ? date.toUpper() : date);
  Tests.Text(0, column::ProgramVersion, line.remove(')'));
}

HeaderReading ReadTestHeader(const QByteArray& header, const QString& path) {
  SetDefaults();
  HeaderReading reading;
  for (const HeaderLine& line : HeaderLines()) {
    if (line.usual) ReadValue(reading, line.key, line.usual);
  }
  // Needed before the first line, as ReadVersion asks for it.
  reading.isOldFile = GetTestExtension(path).startsWith(".qv1");
  reading.slip = Config.slip;

  // "#" ends the header, so its place is taken by byte 255. A line feed alone ends no line.
  const QString text = platform::FromBytes(header).replace(QChar(0xFF), '#').replace("\r\n", "\r");
  for (QString value : text.split('\r')) {
    // PopToken shortens the value, so the whole line is kept for ReadTitle.
    const QString line = value, key = PopToken(value, '=');
    if (!key.isEmpty()) ReadValue(reading, key, value);
    // Asked after every line, because the three values come from different lines and the last of
    // them may be any.
    if (EngineControl->Test(0, TD_QVx_device).toInt() == DEVICE_QV1 &&
        EngineControl->Test(0, TD_AWD_mode).toInt() == AWD_2_AWD &&
        EngineControl->Test(0, TD_rollers_array).toInt() == 1) {
      EngineControl->Test(0, TD_AWD_mode, int(AWD_NO));
    }
    ReadTitle(line);
  }
  // Replaces the file's text with the slip that really counts, after limits and fallback.
  Tests.Text(0, column::Slip, SpacedNumber(reading.slip));
  const QString displacement = Tests.Text(0, column::Displacement);  // an average of tests without one has none
  // A "0.00" becomes "0", while an empty cell stays empty.
  if (!displacement.isEmpty() && TextValue(displacement) == 0) Tests.Text(0, column::Displacement, "0");
  return reading;
}

}  // namespace app
