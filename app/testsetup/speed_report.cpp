#include "app/testsetup/speed_report.h"

#include <algorithm>
#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

QStringList SpeedReport::Headings() {
  return {LangText(260), LangText(798), LangText(799), LangText(409), LangText(804), LangText(803)};
}

void SpeedReport::Record(float target, float measured, float dither) {
  const float lower = target - (measured / 10 + 4);
  const bool passes = measured > lower && measured < target;
  readings.append({PlainNumber(target), FormatDecimals(measured, 1), FormatDecimals(target - measured, 1),
                   FormatDecimals(std::floor(lower), 0), passes ? "OK" : "NOK",
                   FormatDecimals(std::floor(measured + dither), 0)});
}

void SpeedReport::Finish() {
  if (readings.isEmpty()) return;
  const auto passes = [](const QStringList& reading) { return reading[Verdict] == "OK"; };
  result = std::all_of(readings.begin(), readings.end(), passes) ? "OK" : "NOK";
}

QString SpeedReport::ResultText() const {
  return result.isEmpty() ? QString() : LangText(result == "OK" ? 801 : 802);
}

QString SpeedReport::ProposedFileName() const {
  QString name = QStringList{"Speed_Cal_Report", brandModel, plate, tires, date}.join('_');
  return name.replace('/', '-').replace('\\', '-').replace(' ', '_');
}

QString SpeedReport::FileText(const QString& title) const {
  QStringList lines = {'#' + title,
                       "#-------------------------",
                       "Brand_Model=" + brandModel,
                       "Plate=" + plate,
                       "Tires=" + tires,
                       "Date=" + date,
                       "",
                       '#' + Headings().join('\t') + '\t'};
  for (const QStringList& reading : readings) lines << "Speed=" + reading.join('\t') + '\t';
  lines << "Result=" + result;
  return lines.join("\r\n") + "\r\n";
}

std::optional<SpeedReport> SpeedReport::FromFileText(const QString& text) {
  constexpr qsizetype mostReadings = 1000;
  SpeedReport report;
  bool isReport = false;
  for (QString value : QString(text).remove('\r').split('\n')) {
    const QString key = PopToken(value, '=');
    if (key == "Brand_Model") report.brandModel = value;
    if (key == "Plate") report.plate = value;
    if (key == "Tires") report.tires = value;
    if (key == "Date") report.date = value;
    if (key == "Result") report.result = value;
    if (key == "Speed" && report.readings.size() < mostReadings) {
      report.readings.append(value.split('\t'));
      report.readings.last().resize(ColumnCount);
    }
    isReport = isReport || key == "Speed" || key == "Result";
  }
  return isReport ? std::optional(report) : std::nullopt;
}

}  // namespace app
