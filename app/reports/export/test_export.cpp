/*
 * Writes tests as separated text for spreadsheets, in two forms. ExportRawData asks for the
 * options and has ExportTestText write the samples of one test, or of each test in turn through
 * ExportAllTests. ExportPowerSummary instead writes rows in steps of engine speed, in a fixed
 * layout. Both build the whole text in memory and pass it to WriteExport at the end, where a
 * failed write becomes an Error.
 */
#include "app/reports/export/test_export.h"

#include <QLocale>
#include <QRegularExpression>
#include <charconv>
#include <cmath>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/reports/export/frm_export.h"
#include "app/reports/page/report_page.h"
#include "app/reports/reports.h"
#include "app/testfiles/testfiles.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static void WriteExport(const QString& path, const QByteArray& content) {
  QString error;
  if (!platform::WriteFile(path, content, &error)) throw Error(0, path + ": " + error);
}

static QString ExportTitle(int test) {
  const QString path = EngineControl->Test(test, TD_Full_Path).toString();
  return "Test Name: " + (path.isEmpty() ? Tests.Text(test, column::Name) : path);
}

// A test file may come from anybody. A spreadsheet would calculate a cell that begins as a formula, and read on behind
// an open quote to the end.
static QString AsPlainCells(QString text) {
  // Finds a cell that starts, after blanks, with =, +, @ or -, unless the whole cell is a plain
  // number. "=A1" becomes "'=A1" and "-3+2" becomes "'-3+2", while "-3.5" stays a number.
  static const QRegularExpression formula(
      R"((^|[,;\t\r\n])( *)(?=[=+@-])(?![+-]?[\d.]+(E[+-]?\d+)? *([,;|\t\r\n]|$)))");
  // Double quotes become single ones, so no quote from a test's name or header can open a quoted
  // cell.
  return text.replace('"', '\'').replace(formula, "\\1\\2'");
}

// Hundreds of thousands of times for one test, so without a QString. What is no number stays empty.
static void AppendSample(QByteArray& text, double value, const ExportOptions& options) {
  // to_chars may use 30 of the 32 characters, which leaves room for the separator.
  char digits[32];
  char* end = digits;
  // Adding 0.0 turns a negative zero into 0. Seven significant digits make 1234.5678 into
  // 1234.568. For NaN or infinity `end` stays at the start, and just the separator is written.
  if (std::isfinite(value)) end = std::to_chars(digits, digits + 30, value + 0.0, std::chars_format::general, 7).ptr;
  // The decimal sign is exchanged here because to_chars writes a point whatever the locale.
  for (char* c = digits; c != end; ++c) *c = *c == '.' ? options.decimals : *c == 'e' ? 'E' : *c;
  *end++ = options.separator;
  text.append(digits, end - digits);
}

void ExportTestText(int test, const ExportOptions& options, const QString& path) {
  const auto isChosen = [&](int key) { return std::ranges::count(options.canales, key) > 0; };
  const QChar separator(options.separator);
  QString names, units;
  // Names and units grow together, one cell each. A separator inside a name would shift the
  // columns behind it, so it becomes a blank.
  const auto addHeading = [&](QString name, QString unit) {
    names += name.replace(separator, ' ') + separator;
    units += unit.replace(separator, ' ') + separator;
  };
  const bool hasTime = isChosen(timeColumnKey);
  if (hasTime) addHeading(LangText(texts::Time), "s");
  struct Column {
    int channel;
    ShownUnit unit;
    int length;
  };
  std::vector<Column> columns;
  for (int channel = 0; channel < EngineControl->Test(test, TD_Channels).toInt(); ++channel) {
    const auto info = [&](int item) { return EngineControl->Info(test, channel, item); };
    if (!isChosen(info(ch_key).toInt())) continue;
    ShownUnit unit = UnitOf(test, channel);
    // A channel that is converted for display gets an empty conversion and the unit "raw". One
    // already shown as stored keeps its own unit.
    if (!options.ch_scales && !unit.IsAsStored()) unit = {.text = "raw"};
    addHeading(info(ch_name).toString(), unit.text);
    // Unit and length are looked up once per channel here rather than for each sample below.
    columns.push_back({channel, unit, SamplesWithValue(test, channel)});
  }

  // With tabs the title is put in quotes. They are added after AsPlainCells, which would replace
  // them.
  const QString quote = separator == '\t' ? "\"" : "";
  const QString header = options.include_file_header ? BuildTestHeader(test) + "\r\n\r\n" : QString();
  QByteArray text = platform::ToBytes(QString(quote + AsPlainCells(ExportTitle(test)) + quote + "\r\n" +
                                              AsPlainCells(header + names + "\r\n" + units) + "\r\n"));
  const engine::QVView41& engine = *EngineControl;
  // One line fewer than the test's size: a size of 100 gives samples 0 to 98.
  const int lines = engine.testsize(test) - 1;
  for (int sample = 0; sample < lines; ++sample) {
    if (hasTime) AppendSample(text, SecondsAt(test, sample), options);
    for (const auto& [channel, unit, length] : columns) {
      // A saved test has the channel's key in the first one.
      const bool isMeasured = sample > 0 && sample < length && engine.HasValue(test, sample, channel);
      // A missing value still writes its separator, so later columns stay under their headings.
      AppendSample(text, isMeasured ? unit.Shown(engine.DataMatrixF(test, sample, channel)) : NAN, options);
    }
    text += "\r\n";
  }
  WriteExport(path, text);
}

static void ExportAllTests(const ExportOptions& options) {
  QStringList written, failures;
  for (int test = 0; test < Tests.Count(); ++test) {
    // Slashes in a test's name would be read as folders, so they become underscores.
    const QString name = DefaultFolder + QString(Tests.Text(test, column::Name)).replace('/', '_').replace('\\', '_');
    QString path = platform::FindPath(name + ".csv");
    // Two tests called "Run" give "Run.csv" and "Run (2).csv". Only paths written in this pass are
    // avoided, not files from an earlier export.
    for (int copy = 2; written.contains(path); ++copy) path = platform::FindPath(name + QString(" (%1).csv").arg(copy));
    // A failure is collected and the loop goes on, so one bad test does not hold up the others.
    const QString error = Failure([&] { ExportTestText(test, options, path); });
    error.isEmpty() ? written << path : failures << error;
  }
  if (!failures.isEmpty()) ShowMessage(failures.join("\r\n"), MessageIcon::Warning);
  if (written.isEmpty()) return;
  ShowMessage("Tests: \r\n\r\n" + written.join("\r\n") + "\r\n\r\nhave been exported succesfully");
}

void ExportRawData() {
  if (!HasTests()) return;
  // The selected test is kept by id, because its index may have changed by the time the dialogs
  // are closed.
  const TestId selected = Tests.Id(EngineControl->TestSelCUR());
  frmExport window;
  window.ShowModal();
  if (window.abort || window.chosen.canales.empty()) return;
  if (window.chosen.all_tests) return ExportAllTests(window.chosen);
  const QString path = AskSaveFile(LangText(texts::ExportRawData), LangText(texts::CsvFileTypes), {}, "*.csv");
  if (path.isEmpty() || Tests.IndexOf(selected) < 0) return;
  const QString error = Failure([&] { ExportTestText(Tests.IndexOf(selected), window.chosen, path); });
  if (!error.isEmpty()) ShowMessage(error, MessageIcon::Warning);
}

void ExportPowerSummary(int test, const QString& path) {
  const auto live = [](int key, int item) { return EngineControl->GchKey(key, item).toString(); };
  // The order here must match the headings below. Additional columns are appended to both in the
  // same loop.
  std::vector<int> keys = {CH_POWER, CH_TORQUE};
  QString text = ExportTitle(test) + "\r\n" + LangText(texts::Time) + ';' + live(CH_ROLLER_M, ch_name) + ';' +
                 live(CH_ENGINE, ch_name) + ';' + live(CH_POWER, ch_name) + '(' + MeasurementUnits.PowerUnitText +
                 ");" + live(CH_TORQUE, ch_name) + '(' + MeasurementUnits.TorqueUnitText + ");";
  for (const int key : AdditionalColumns()) {
    // Keys up to timeKey are left out; the time already has the first column.
    if (key <= timeKey) continue;
    keys.push_back(key);
    text += ChannelItem(test, key, ch_name).toString() + '(' + ChannelItem(test, key, ch_unit).toString() + ");";
  }
  text = AsPlainCells(text) + "\r\n";

  const int roller = EngineControl->FindCh(test, CH_ROLLER_M);
  const float ratio = TestValue(test, TD_Ratio) * TestValue(test, TD_Slip_Comp);
  // Engine speed comes from the roller's speed times this ratio. It sets the steps of the rows and
  // fills the second heading's column.
  const auto rpm = [&](int sample) { return double(EngineControl->DataMatrix(test, sample, roller) * ratio); };
  for (const StepRow& row : StepRows(test, RpmStep(), rpm)) {
    const auto value = [&](int key) {
      const int channel = EngineControl->FindCh(test, key);
      // A sample without a value is passed on as NaN, and a row whose result is not finite gets an
      // empty cell.
      const auto scaled = [&](int sample) {
        return EngineControl->HasValue(test, sample, channel) ? ScaledChannelValue(test, key, sample, false).toDouble()
                                                              : NAN;
      };
      const double number = row.Read(scaled);
      const int decimals = EngineControl->Info(test, channel, ch_decs).toInt();
      return (std::isfinite(number) ? FormatDecimals(number, decimals) : QString()) + ';';
    };
    QString line = SpacedNumber(SecondsAt(test, row.position)) + " ;" + value(CH_ROLLER_M) +
                   SpacedNumber(std::round(row.x)) + " ;";
    for (const int key : keys) line += value(key);
    text += line.replace('.', QLocale().decimalPoint()) + "\r\n";  // as the desktop's spreadsheet reads it
  }
  WriteExport(path, platform::ToBytes(text));
}

}  // namespace app
