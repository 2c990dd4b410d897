#pragma once

#include <array>

namespace gauge {

// Rows of six values that wait to be shown. Columns 1 to 5 of a row come before column 0, which completes it; a column
// that does not come keeps its last value.
class ValueFifo {
 public:
  // False when the queue is full.
  bool Push(int column, float value) {
    const int next = (write + 1) % kRows;
    if (next == read) return false;
    rows[write][column] = value;
    if (column == 0) {
      rows[next] = rows[write];
      write = next;
    }
    return true;
  }

  // Column 0 is taken last and ends the row. False when the queue is empty.
  bool Pop(int column, float& value) {
    if (read == write) return false;
    value = rows[read][column];
    if (column == 0) read = (read + 1) % kRows;
    return true;
  }

  void Reset() { *this = {}; }

 private:
  static constexpr int kRows = 256;  // one stays empty
  std::array<std::array<float, 6>, kRows> rows{};
  int write = 0;
  int read = 0;
};

}  // namespace gauge
