#pragma once

#include <QByteArray>
#include <QString>
#include <optional>
#include <vector>

#include "app/services/services.h"

// A drive cycle: the speed that the driver is to follow. Speeds are in the operator's unit.
namespace app {

struct RoadCycleRow {
  float StartSpeed = 0, EndSpeed = 0;
  float Duration = 0;  // seconds; 0 ends the cycle
  int16_t Gear = 0;
};

struct RoadCycle {
  static constexpr int mostRows = 2000;
  std::vector<RoadCycleRow> RoadCycleTable;
  float CycleTotalTime = 0, CycleMaxSpeed = 0;  // of all rows, also of those behind its end
  float CycleTolerance = 2;                     // half the width of the band

  RoadCycleRow Row(int index) const;  // zeros behind the last
  void ConvertSpeeds(const std::function<float(float)>& convert);

  struct Moment {
    int CycleRow = 0;
    double CycleRowStart = 0;  // seconds
    float target = 0;
  };
  Moment At(double time) const;  // behind the end the target is the start speed of the row that ends it
};

// Lines "start speed;end speed;seconds;gear", "#set_threshold=3" and "// comments". Without an end speed a row ends
// where the next one starts. Throws an Error that says what is wrong.
RoadCycle ParseRoadCycle(const QByteArray& file);

extern RoadCycle LoadedCycle;
// A file that is no cycle is refused in a message, and the loaded one stays. An empty path changes nothing.
// A speed of 1 in the file is `speedUnit` in the operator's unit.
bool LoadRoadCycleFile(const QString& path, float speedUnit = 1);

// One step of a run along a cycle.
struct CycleSample {
  float time = 0, low = 0, high = 0, speed = 0;
};
QByteArray CycleReport(const std::vector<CycleSample>& samples);

QString LocalNumber(double value);  // with the decimal sign of the locale, for files that a spreadsheet opens

}  // namespace app
