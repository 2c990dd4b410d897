/*
 * Keeps a text file with one line for each recorded test, its fields separated by ";", and reads
 * it back through filters. AppendTestToDatabase adds a line and remembers in lastTold what it told
 * of the test. UpdateTestInDatabase later compares the test with that memory, and TellDatabase
 * finds its line and takes over just the differences, so that other edits in the file survive.
 * ReadDatabase brings lines of older forms into the present one before it hands them out.
 */
#include "app/reports/database/test_database.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QUrl>
#include <cmath>
#include <map>

#include "app/config/config.h"
#include "app/reports/reports.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

// RecordOf must give its fields in this order, and the numbers below count along it from 0. The
// names matter too: filters and IsNumericField compare with them.
constexpr char databaseHeader[] =
    "#;Filename;Date;Time;Customer;Brand;Model;Plate;Year;Displacement;Temp;Humidity;Pressure;Weather Correction;"
    "Power;Torque;TestMode;E. Inertia;Path;Comments;\r\n";
constexpr int numberField = 0, nameField = 1, dateField = 2, timeField = 3, displacementField = 9, powerField = 14,
              torqueField = 15;

// The database knows 256 letters, and ";" ends a field: a path beyond that is written as in an internet address. Older
// records have a "%" as it is.
QString StoredPath(const QString& path) {
  // Turning the text into bytes and back shows whether a letter gets lost. A "%" forces the
  // encoding too, so that PathOf can tell the two forms apart: "50% a;b" is stored as "50%25
  // a%3Bb".
  const bool fits = platform::FromBytes(platform::ToBytes(path)) == path;
  return fits && !path.contains(';') && !path.contains('%') ? path
                                                            : QString::fromLatin1(QUrl::toPercentEncoding(path, "/ "));
}

QString PathOf(const QString& stored) {
  // A path that exists as it is written wins over decoding; this covers older records with a plain
  // "%".
  if (!stored.contains('%') || QFile::exists(platform::FindPath(stored))) return stored;
  return QUrl::fromPercentEncoding(stored.toUtf8());
}

QStringList RecordOf(int test) {
  QString time = Tests.Text(test, column::DateTime).trimmed();
  // Takes the date off the front and leaves the time. The text was trimmed before, as a leading
  // space would give an empty date.
  const QString date = PopToken(time, ' ');
  QStringList fields = {QString::number(Usage.tests), Tests.Text(test, column::Name), date, time};
  for (const int cell :
       {column::Customer, column::Brand, column::Model, column::Plate, column::Year, column::Displacement,
        column::Temperature, column::Humidity, column::Pressure, column::CorrectionFactor}) {
    const QString& text = Tests.Text(test, cell);
    // A loaded test has another form of the same pressure than a new one.
    fields << (cell == column::Pressure && !text.isEmpty() ? SpacedNumber(Tests.Number(test, cell)) : text);
  }
  // The list may not show them yet. A record tells both powers, also while the operator sees that of the engine alone.
  const auto restore = qScopeGuard([losses = EngineControl->AddLosses()] { EngineControl->AddLosses(losses); });
  EngineControl->AddLosses(AL_NOT_ADD);
  const PeakSummary peaks = GetPeakSummary(test, GM_MODE_RPM);
  fields << peaks.peakPower << peaks.peakTorque;
  for (const int cell : {column::TestMode, column::EngineInertia}) fields << Tests.Text(test, cell);
  // A test without a file is recorded with the path that NextSavePath gives.
  fields << StoredPath(Tests.Is(test, TestList::HasFile) ? TestFilePath(test) : NextSavePath(test));
  fields << Tests.Text(test, column::Comments);
  // A ";" inside a text would shift the fields after it, and a line break would split the record
  // in two. The path has been encoded by now and holds no ";".
  for (QString& field : fields) field.replace(';', ',').replace('\r', ' ').replace('\n', ' ');
  return fields;
}

QByteArray LineOf(const QStringList& record) {
  // The last field ends with ";" as well, so a split gives one more, empty part than there are
  // fields.
  return platform::ToBytes(QString(record.join(';') + ";\r\n"));
}

// What a record tells of a test, and its peaks as no choice of units or axis changes them.
struct Told {
  QStringList record;
  double power, torque;         // watts at the wheels, newton metres
  std::vector<double> figures;  // all that the two peaks are made of
};
// Goes by TestId and not by position, and UpdateTestInDatabase removes those whose test is no
// longer in the list.
std::map<TestId, Told> lastTold;  // of each test when it was last as its file

Told TellOf(int test) {
  Told now{RecordOf(test), 0, 0, {}};
  // Does two things: it adds the maximum and where it lies to the figures, and returns the maximum
  // as shown. Multiplied by the factor of the unit this no longer depends on the unit chosen: 100
  // at 1000 watts each is 100000.
  const auto peak = [&](int key) {
    const int channel = EngineControl->FindCh(test, key);
    for (const int item : {ch_max, ch_maxAT})
      now.figures.push_back(EngineControl->Info(test, channel, item).toDouble());
    return double(UnitOf(test, channel).Shown(EngineControl->Info(test, channel, ch_max).toFloat()));
  };
  now.power = peak(CH_POWER) * MeasurementUnits.powerFactor;
  now.torque = peak(CH_TORQUE) * MeasurementUnits.torqueFactor;
  // Called for the figures alone. A change of engine power has to count as a change of the peaks
  // too.
  peak(CH_ENGINE_HP);
  for (const int cell : {column::CorrectionFactor, column::Ratio, column::SlipCompensation})
    now.figures.push_back(Tests.Number(test, cell));
  return now;
}

// A peak as it is shown now, in the unit in which its record told the one before.
QString InUnitOfDay(const QString& now, float unit, const QString& recorded, double before,
                    const std::vector<float>& units) {
  // A little more than half a step of the last digit when one decimal is shown.
  constexpr double rounding = 0.06;
  const auto isOfDay = [&](float one) { return std::abs(TextValue(recorded) - before / one) < rounding; };
  // Finds the unit of the record by trial. With 73550 W before and "100.0" recorded, 735.5 W fits,
  // as 73550 / 735.5 = 100. A new "80.0" in units of 1000 W then becomes 80 * 1000 / 735.5 =
  // 108.8.
  const auto ofDay = std::ranges::find_if(units, isOfDay);
  // Nothing to convert when the present unit fits the record, and nothing to go by when no unit
  // does.
  if (isOfDay(unit) || ofDay == units.end()) return now;
  static const QRegularExpression number("\\d+\\.\\d+|\\d+");
  // What follows the "/" is copied unchanged. Without one this is -1, for which left() gives the
  // whole text.
  const qsizetype speed = now.indexOf('/');
  QString text;
  qsizetype end = 0;
  for (const auto& found : number.globalMatch(now.left(speed))) {
    const auto decimals = int(found.captured().section('.', 1).size());
    text += now.mid(end, found.capturedStart() - end) +
            FormatDecimals(found.captured().toDouble() * unit / *ofDay, decimals);
    end = found.capturedEnd();
  }
  return text + now.mid(end);
}

void TakeChanges(QStringList& record, const Told& before, const Told& now) {
  for (int field = 0; field < databaseFields; ++field) {
    const bool isKept = field == numberField || field == dateField || field == timeField;  // those of the recording
    if (isKept || field == powerField || field == torqueField || field >= record.size()) continue;
    // Compares what the program told before with what it tells now, not with the file: a field
    // that was edited in the file stays unless the test itself changed there.
    if (now.record[field] != before.record[field]) record[field] = now.record[field];
  }
  // The texts of the peaks also differ after a mere change of unit or axis. The figures do not, so
  // the record is then left as it is.
  if (now.figures == before.figures) return;
  std::vector<float> powerUnits;
  for (const PowerUnit& unit : PowerUnits()) powerUnits.push_back(unit.watts);
  record[powerField] =
      InUnitOfDay(now.record[powerField], MeasurementUnits.powerFactor, record[powerField], before.power, powerUnits);
  record[torqueField] = InUnitOfDay(now.record[torqueField], MeasurementUnits.torqueFactor, record[torqueField],
                                    before.torque, {std::begin(torqueUnits), std::end(torqueUnits)});
}

bool IsNumericField(const QString& name) {
  // In small letters, compared without regard to case. A field that is not named here is searched
  // as text.
  static const QStringList numeric = {"year",  "displacement", "temp",     "humidity",          "pressure",
                                      "power", "torque",       "testmode", "weather correction"};
  return numeric.contains(name, Qt::CaseInsensitive);
}

// One filter, made ready to be tested on many records. For ">100" order is 1 and number 100, for
// "<100" order is -1, and for "100" it is 0.
class FieldCondition {
 public:
  FieldCondition(int field, bool isNumeric, const QString& text)
      : field(field),
        isNumeric(isNumeric),
        text(text),
        order(text.startsWith('>') - text.startsWith('<')),
        number(ParseDecimal(text.mid(order != 0))) {}

  bool Accepts(const QStringList& record) const {
    if (!isNumeric) return record[field].contains(text, Qt::CaseInsensitive);
    const double value = TextValue(record[field]);
    // The left side is 1, 0 or -1 for above, equal or below. With ">100" a value of 120 gives 1
    // and passes, while 100 gives 0 and does not.
    return (value > number) - (value < number) == order;
  }

 private:
  int field;
  bool isNumeric;
  QString text;
  // Must stay declared before number, whose initializer uses it to skip the sign.
  int order;
  double number;
};

// Always as many fields as a record has, whatever the line holds.
QStringList ReadDatabaseLine(QFile& file) {
  QByteArray line = file.readLine();
  while (line.endsWith('\n') || line.endsWith('\r')) line.chop(1);
  // An empty list stands for a blank line or the end of the file; ReadDatabase passes over it.
  if (line.isEmpty()) return {};
  QStringList fields = platform::FromBytes(line).split(';');
  // Cuts the empty part after the last ";" and fills up a short line with empty fields, so that
  // callers may index up to databaseFields.
  fields.resize(databaseFields);
  return fields;
}

// Answers the reason when the file could not be written, else nothing.
QString TellDatabase(int test, const Told& before, const Told& now) {
  const QString recorded = EngineControl->Test(test, TD_Recorded).toString().trimmed();
  const QFileInfo saved(TestFilePath(test));
  if (recorded.isEmpty() || saved.suffix().endsWith("_bak")) return {};  // no record leads to a backup
  // Date and time with their separators, searched as bytes, so that just the few lines that match
  // need to be split.
  const QByteArray time = platform::ToBytes(';' + recorded.section(' ', 0, 0) + ';' + recorded.section(' ', 1) + ';');
  // Each line keeps its "\r", and joining with "\n" gives the untouched ones back byte for byte.
  QByteArrayList lines = platform::ReadFile(DatabasePath()).split('\n');
  QByteArray* its = nullptr;
  for (QByteArray& line : lines) {
    if (!line.contains(time)) continue;
    const QStringList record = platform::FromBytes(line).split(';');
    if (record.size() <= databasePathField + 1) continue;  // an older one has its path elsewhere
    const QString path = platform::FindPath(PathOf(record[databasePathField]));
    const bool isSaved = QFileInfo(path) == saved;
    // A record whose file is gone goes along with the test. While its file is there, the test is a copy.
    const bool isGone = RecordingTime(path).trimmed() != recorded;
    // The line with the path of this very file wins and ends the search. Failing that, it is the
    // last one with a lost file and the former name of the test, or else the first one with a lost
    // file.
    if (isSaved || (isGone && (!its || record[nameField] == before.record[nameField]))) its = &line;
    if (isSaved) break;
  }
  if (!its) return {};
  QStringList record = platform::FromBytes(*its).split(';');
  TakeChanges(record, before, now);
  // Set apart from TakeChanges, which sees no difference when the test kept its path but the line
  // still names a lost file.
  record[databasePathField] = now.record[databasePathField];
  const QByteArray text = platform::ToBytes(record.join(';'));
  // Without a change the file is not written at all.
  if (text == *its) return {};
  *its = text;
  QString error;
  platform::WriteFile(DatabasePath(), lines.join('\n'), &error);
  return error;
}

}  // namespace

QString DatabasePath() {
  const QString chosen = GetSettingValue(settingsOwner, "main", "DBfile_path", {});
  return platform::FindPath(chosen.isEmpty() ? platform::DataFolder() + "Torvane_DB.CSV" : chosen);
}

void AppendTestToDatabase(int test) {
  if (ProgramClosing) return;
  // Noted before the file is opened, so that a later update has something to compare with even
  // when writing fails.
  lastTold[Tests.Id(test)] = TellOf(test);
  QFile file(DatabasePath());
  // ReadWrite creates a missing file. Without a buffer a failed write shows at once in the count
  // of bytes and not later on closing.
  if (!file.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) {
    return ShowMessage(file.errorString(), MessageIcon::Warning, "DB file");
  }
  const qint64 size = file.size();
  const bool endsLine = size > 0 && file.seek(size - 1) && file.read(1) == "\n";  // not after a power cut
  // An empty file gets the header first, and a last line that was cut short is ended, or the new
  // record would run on in it.
  const QByteArray text = (size == 0 ? databaseHeader : endsLine ? "" : "\r\n") + LineOf(RecordOf(test));
  if (file.seek(size) && file.write(text) == text.size()) return;
  // Fetched before the calls below, which may change it.
  const QString error = file.errorString();
  // Takes away the part of a record that did get written.
  file.resize(size);
  file.close();
  ShowMessage(error, MessageIcon::Warning, "DB file");
}

void UpdateTestInDatabase(int test, TestId before) {
  const Told now = TellOf(test);
  const auto known = lastTold.find(before);
  const bool isOpened = known == lastTold.end();
  // A test with no memory is compared with itself. No field differs then, and at most the path in
  // its line is corrected.
  const QString error = TellDatabase(test, isOpened ? now : known->second, now);
  // Opening a test does not need a database that can be written.
  if (!isOpened && !error.isEmpty()) return ShowMessage(error, MessageIcon::Warning, "DB file");
  // Reached after the database has been told. When that failed for a known test, the old memory
  // stays and the next update tries the same changes again.
  lastTold[Tests.Id(test)] = now;
  std::erase_if(lastTold, [](const auto& one) { return Tests.IndexOf(one.first) < 0; });
}

bool LeadsToAnotherTest(const QStringList& record) {
  const auto moment = [](const QString& text) { return QDateTime::fromString(text.trimmed(), "yyyy-MM-dd HH:mm:ss"); };
  // Both moments must be readable to differ, so a file without a recording time does not count as
  // another test.
  const QDateTime own = moment(record[dateField] + ' ' + record[timeField]);
  const QDateTime found = moment(RecordingTime(platform::FindPath(record[databasePathField])));
  return own.isValid() && found.isValid() && found != own;  // a spreadsheet may have written the date in another form
}

DatabaseRecords ReadDatabase(const std::vector<FieldFilter>& filters, int most) {
  DatabaseRecords found;
  QFile file(DatabasePath());
  if (!file.open(QIODevice::ReadOnly)) return found;
  while (found.fieldNames.isEmpty() && !file.atEnd() && !file.error()) found.fieldNames = ReadDatabaseLine(file);
  if (found.fieldNames.isEmpty()) return found;
  // An older header ends without a name for this field, and a filter could not refer to it.
  if (found.fieldNames.last().isEmpty()) found.fieldNames.last() = "Comments";

  std::vector<FieldCondition> conditions;
  for (int field = 0; field < databaseFields; ++field) {
    const QString& name = found.fieldNames[field];
    // The first filter for a field counts, and one without text sets no condition. Filters on
    // different fields must all be met.
    const auto filter = std::ranges::find_if(
        filters, [&name](const FieldFilter& one) { return one.field.compare(name, Qt::CaseInsensitive) == 0; });
    if (filter == filters.end() || filter->text.isEmpty()) continue;
    conditions.emplace_back(field, IsNumericField(name), filter->text);
  }
  // Reads from the start of the file and stops at the limit, so the records come in the order in
  // which they were written.
  while (std::ssize(found.records) < most && !file.atEnd() && !file.error()) {
    QStringList record = ReadDatabaseLine(file);
    // Done before the conditions are tested, so that -1 is not compared as a size.
    if (!record.isEmpty() && record[displacementField].trimmed() == "-1") record[displacementField].clear();  // none
    if (record.isEmpty() || !std::ranges::all_of(conditions, [&](const auto& one) { return one.Accepts(record); })) {
      continue;
    }
    // Older records have no engine inertia.
    QString& path = record[databasePathField];
    // In such a line the path stands one field earlier. It is moved to its place, and "0" is left
    // as the inertia.
    if (path.isEmpty()) path = std::exchange(record[databasePathField - 1], "0");
    path = PathOf(path);
    found.records.push_back(std::move(record));
  }
  return found;
}

}  // namespace app
