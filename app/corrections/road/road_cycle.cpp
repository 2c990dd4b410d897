/*
 * Reads drive cycles from text, gives the target speed for a moment of a run, and writes the run's
 * samples as a report. LoadRoadCycleFile passes a file through ParseRoadCycle, converts its speeds
 * and only then replaces LoadedCycle, so a file refused midway changes nothing. The parser lets no
 * negative duration through, and RoadCycle::At relies on that when it adds up the rows.
 */
#include "app/corrections/road/road_cycle.h"

#include <QLocale>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/files.h"
#include "platform/text.h"

namespace app {

RoadCycle LoadedCycle;

// The index must be 0 or more. Behind the table comes a row of zeros, whose duration of 0 stops
// the loop in At.
RoadCycleRow RoadCycle::Row(int index) const {
  return index < int(RoadCycleTable.size()) ? RoadCycleTable[index] : RoadCycleRow();
}

void RoadCycle::ConvertSpeeds(const std::function<float(float)>& convert) {
  for (RoadCycleRow& row : RoadCycleTable) {
    for (float* speed : {&row.StartSpeed, &row.EndSpeed}) *speed = convert(*speed);
  }
  for (float* speed : {&CycleMaxSpeed, &CycleTolerance}) *speed = convert(*speed);
}

// With rows 0;50;10 and 50;30;5, time 12 passes the first row, is 2 of 5 seconds into the second
// and gives 50 - 20 * 0.4 = 42. Time 10 still belongs to the first row and gives its end speed,
// 50.
RoadCycle::Moment RoadCycle::At(double time) const {
  Moment now;
  RoadCycleRow row = Row(0);
  for (; row.Duration > 0 && now.CycleRowStart + row.Duration < time; row = Row(++now.CycleRow)) {
    now.CycleRowStart += row.Duration;
  }
  const double done = row.Duration > 0 ? (time - now.CycleRowStart) / row.Duration : 0;
  now.target = float(row.StartSpeed + (row.EndSpeed - row.StartSpeed) * done);
  return now;
}

RoadCycle ParseRoadCycle(const QByteArray& file) {
  constexpr double largest = 1e6;
  if (file.contains('\0')) throw Error(0, "It is no text file.");
  QString text = platform::FromBytes(file.startsWith("\xEF\xBB\xBF") ? file.mid(3) : file);
  QStringList lines = text.replace("\r\n", "\n").replace('\r', '\n').split('\n');
  // A final line break leaves an empty string that would be parsed as a row.
  if (lines.last().isEmpty()) lines.removeLast();

  RoadCycle cycle;
  std::vector<RoadCycleRow>& rows = cycle.RoadCycleTable;
  bool wasOpen = false;
  for (int number = 1; number <= lines.size(); ++number) {
    const QString& line = lines[number - 1];
    const auto refuse = [number](const QString& why) { throw Error(0, QString("Line %1: %2").arg(number).arg(why)); };
    // The comparison comes first: it fails on an empty line, so line[0] is read only where there
    // is a character.
    if (line.section('=', 0, 0).trimmed().compare("#set_threshold", Qt::CaseInsensitive) == 0 && line[0] == '#') {
      cycle.CycleTolerance = float(std::clamp(ParseDecimal(line.section('=', 1)), 2.0, largest));
    }
    if (line.startsWith('#') || line.startsWith("//")) continue;

    const QStringList fields = line.split(';');
    const auto field = [&](int index) {
      const double value = ParseDecimal(fields.value(index));
      // Written as a negation so that NaN is refused too.
      if (!(std::abs(value) <= largest)) refuse("a number is too large.");
      return float(value);
    };
    const bool isOpen = fields.size() > 1 && fields[1].isEmpty();
    const RoadCycleRow row{field(0), field(isOpen ? 0 : 1), field(2), ToInteger(field(3))};
    if (row.Duration < 0) refuse("the duration is negative.");
    if (rows.empty() && row.Duration == 0) refuse("it is not start speed;end speed;seconds;gear.");
    if (rows.size() == RoadCycle::mostRows) refuse(QString("a cycle has %1 rows at most.").arg(RoadCycle::mostRows));
    // An open row also sets the end of the row before it: 0;40;10;1 followed by 50;;5;2 ends at
    // 50. An open row followed by a closed one of 0 seconds keeps its own start speed as its end.
    if (!rows.empty() && (isOpen || (wasOpen && row.Duration > 0))) rows.back().EndSpeed = row.StartSpeed;
    rows.push_back(row);
    wasOpen = isOpen;
    cycle.CycleTotalTime += row.Duration;
    cycle.CycleMaxSpeed = std::max({cycle.CycleMaxSpeed, row.StartSpeed, row.EndSpeed});
  }
  if (rows.empty()) throw Error(0, "It holds no row of a cycle.");
  return cycle;
}

bool LoadRoadCycleFile(const QString& path, float speedUnit) {
  constexpr qint64 largestFile = 1 << 20;
  if (path.isEmpty()) return false;
  const QString failure = Failure([&] {
    if (QFileInfo(path).size() > largestFile) throw Error(0, "It is too large for a cycle.");
    QString error;
    const QByteArray file = platform::ReadFile(path, &error);
    if (!error.isEmpty()) throw Error(0, error);
    RoadCycle cycle = ParseRoadCycle(file);
    cycle.ConvertSpeeds([speedUnit](float speed) { return speed * speedUnit; });
    LoadedCycle = std::move(cycle);
  });
  if (!failure.isEmpty()) ShowMessage(path + '\n' + failure, MessageIcon::Warning);
  return failure.isEmpty();
}

QString LocalNumber(double value) {
  return PlainNumber(value).replace('.', QLocale().decimalPoint());
}

QByteArray CycleReport(const std::vector<CycleSample>& samples) {
  QString report = "Time;Low Limit (km/h);High Limit (km/h);Actual Speed (km/h);Result\r\n";
  if (Bench.unit_speed) report.replace("km/h", "mph");
  for (const CycleSample& s : samples) {
    // A speed on a limit counts as outside: with limits 48 and 52, 52 gives 0.
    report += FormatDecimals(s.time, 3, true) + ';' + LocalNumber(s.low) + ';' + LocalNumber(s.high) + ';' +
              LocalNumber(s.speed) + (s.low < s.speed && s.speed < s.high ? ";1\r\n" : ";0\r\n");
  }
  return platform::ToBytes(report);
}

}  // namespace app
