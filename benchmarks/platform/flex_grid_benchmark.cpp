// A table of 2000 tests with 98 columns whose values change 20 times a second must leave most of the time to the rest.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTableWidget>

#include "platform/forms/colours.h"
#include "platform/forms/flex_grid.h"

// Row 0 is filled once and then left alone, as a heading would be; the other 2000 are the tests.
static constexpr int rows = 2001, cols = 98;

static void StartQt() {
  static int count = 1;
  static char name[] = "benchmarks", *arguments[] = {name, nullptr};
  qputenv("QT_QPA_PLATFORM", "offscreen");
  // Static, because the library may call a benchmark function several times while it looks for a
  // number of iterations, and a process may have just one application.
  static QApplication application(count, arguments);
  platform::ApplyLooks(application);
}

template <class Table, class Write>
static void Update(benchmark::State& state, Table& table, Write write) {
  table.resize(1900, 1000);
  table.show();
  for (int row = 0; row < rows; ++row) {
    for (int col = 0; col < cols; ++col) write(row, col, QString::number(row * col));
  }
  int round = 0;
  for (auto _ : state) {
    // Makes every text differ from the one before: row 1 gets 2, then 3, so no write repeats what
    // the cell holds.
    ++round;
    for (int row = 1; row < rows; ++row) write(row, 5, QString::number(round + row));
    // Draws the visible part at once into a pixmap, so the drawing is timed along with the writes.
    table.viewport()->grab();
  }
}

static void FlexGrid(benchmark::State& state) {
  StartQt();
  platform::FlexGrid table;
  table.Rows(rows);
  table.Cols(cols);
  Update(state, table, [&](int row, int col, const QString& text) { table.Text(row, col, text); });
}
BENCHMARK(FlexGrid)->Unit(benchmark::kMillisecond);

static void TableOfQt(benchmark::State& state) {
  StartQt();
  QTableWidget table(rows, cols);
  Update(state, table, [&](int row, int col, const QString& text) {
    // An empty cell has no item. All are made during the first filling, so the timed rounds only
    // change texts.
    if (!table.item(row, col)) table.setItem(row, col, new QTableWidgetItem);
    table.item(row, col)->setText(text);
  });
}
BENCHMARK(TableOfQt)->Unit(benchmark::kMillisecond);
