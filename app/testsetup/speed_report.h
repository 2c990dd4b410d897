#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <optional>

namespace platform {
class Sheet;
}

namespace app {

// The check of a speedometer: what the rollers measured while it showed each target speed.
struct SpeedReport {
  enum Column { Target, Measured, Difference, LowerLimit, Verdict, Dithered, ColumnCount };
  static QStringList Headings();

  QString brandModel, plate, tires, date;
  QList<QStringList> readings;  // by Column
  QString result;               // "OK" or "NOK"; empty until the run is over
  QString unit;                 // of all speeds; older files do not tell it

  // A speedometer may never show less than the true speed, and more by less than a tenth of it and 4.
  void Record(float target, float measured, float dither);
  void Finish();  // a run without a reading has no result
  QString ResultText() const;

  void Draw(platform::Sheet& sheet, const QString& title) const;  // on an upright page, below the logo

  QString ProposedFileName() const;
  QString FileText(const QString& title) const;
  static std::optional<SpeedReport> FromFileText(const QString& text);  // nothing when it is no such report
};

}  // namespace app
