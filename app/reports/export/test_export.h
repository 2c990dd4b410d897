#pragma once

#include <QString>
#include <vector>

namespace app {

constexpr int timeColumnKey = 0;

struct ExportOptions {
  std::vector<int> canales;  // keys of the columns
  bool include_file_header = false;
  char separator = ';', decimals = '.';
  bool ch_scales = true;  // in the operator's units; else as stored
  bool all_tests = false;
};

// Every sample, one line each. Throws Error; a file that was there is then unchanged.
void ExportTestText(int test, const ExportOptions& options, const QString& path);

}  // namespace app
