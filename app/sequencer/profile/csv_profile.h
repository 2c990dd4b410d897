#pragma once

#include <QString>
#include <array>
#include <functional>
#include <vector>

namespace app {

// A drive to be played back, as its CSV file has it.
struct CsvProfile {
  // The engine's replay expects the columns in this order.
  enum Column { Place, Target, Throttle, Latitude, Longitude, Relays, Gear, ColumnCount };

  std::vector<std::array<float, ColumnCount>> rows;
  int columns = Relays;  // relays and gear exist only when the file has them
  bool byDistance = false, hasGps = false;
  float length = 1;     // seconds or metres
  float frequency = 1;  // rows in one of these
  QString error;        // why the file was refused; then there are no rows
};

// `progress` hears of every 500th row, and of how many lines there are.
CsvProfile ReadCsvProfile(const QByteArray& file, const std::function<void(int row, int lines)>& progress = {});

}  // namespace app
