// A full chart, 8 tests with 3 curves of 5000 samples at 1600 x 900, beside Qt Charts drawing the same curves.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QGraphicsScene>
#include <QLineSeries>
#include <QMouseEvent>
#include <QPainter>
#include <QtCharts/QChart>
#include <cmath>
#include <ctime>

#include "engine/control/qview41.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

using namespace shared;

namespace {

constexpr int tests = 8, samples = 5000, width = 1600, height = 900;
constexpr int keys[] = {CH_TERMO1, CH_ANA3, CH_ANA4};

// Needs no screen; lives as long as the program.
void NeedApplication() {
  // QApplication keeps references to the count and the arguments, so both are static and outlive
  // this call. The platform is set first because Qt reads it while the application is constructed.
  static int count = 1;
  static char name[] = "benchmark", *arguments[] = {name, nullptr};
  qputenv("QT_QPA_PLATFORM", "offscreen");
  if (!qApp) new QApplication(count, arguments);
}

// Curves of runs as they are measured: smooth, with a little noise.
float Sample(int test, int curve, int position) {
  const double part = static_cast<double>(position) / samples;
  // Repeatable noise, so both charts get equal curves: the remainder runs from 0 to 100, which
  // gives -0.5 to 0.49, and a fifth of that is added. Position 1 leaves 41, thus about -0.09.
  const double noise = (position * 7919 % 101) / 101.0 - 0.5;
  return static_cast<float>(100 + (60 + 4 * test) * std::sin(part * (2.2 + curve)) + 5 * std::sin(part * 40 + test) +
                            0.2 * noise);
}

void FillChart(engine::QVView41& view, int lineWidth) {
  view.resize(width, height);
  view.offsetY(1);
  view.AutoScale(1);
  view.SetViewOptions(VI_MAIN, VO_LINE_THICKNESS, lineWidth);
  // Hides every channel in the list, up to the first index without a valid key, so that just the
  // three of keys are drawn.
  for (int i = 0; view.Gch(i, ch_key).isValid(); ++i) view.Gch(i, ch_visible, 0);
  for (const int key : keys) view.GchKey(key, ch_visible, 1);
  for (int test = 0; test < tests; ++test) {
    view.AddTest(samples);
    // Each round writes to test 0, which relies on AddTest putting the new test there. The roller
    // channel simply holds the sample number, a value that rises steadily.
    const int roller = view.AddCh(0, CH_ROLLER_M, samples);
    for (int i = 0; i < samples; ++i) view.DataMatrix(0, i, roller, static_cast<float>(i));
    for (int curve = 0; curve < 3; ++curve) {
      const int channel = view.AddCh(0, keys[curve], samples);
      for (int i = 0; i < samples; ++i) view.DataMatrix(0, i, channel, Sample(test, curve, i));
    }
  }
}

// The scene owns the chart and the chart owns its series, so nothing is deleted here.
void FillQtChart(QGraphicsScene& scene, int lineWidth) {
  auto* chart = new QChart;
  scene.addItem(chart);
  chart->resize(width, height);
  chart->legend()->hide();
  for (int test = 0; test < tests; ++test) {
    for (int curve = 0; curve < 3; ++curve) {
      QList<QPointF> points;
      for (int i = 0; i < samples; ++i) points.append({i / 50.0, Sample(test, curve, i)});
      auto* series = new QLineSeries;
      series->replace(points);
      // One hue for each test, shared by its three curves: 0 for the first, 280 for the eighth,
      // within the 359 that fromHsv accepts.
      series->setPen(QPen(QColor::fromHsv(test * 40, 255, 200), lineWidth));
      chart->addSeries(series);
    }
  }
  // Has to follow the last addSeries, as the axes are made from the series that the chart has by
  // then.
  chart->createDefaultAxes();
}

// In turns, so that the machine's load falls on both alike.
void ChartAgainstQtCharts(benchmark::State& state) {
  NeedApplication();
  const int lineWidth = static_cast<int>(state.range(0));
  engine::QVView41 view;
  FillChart(view, lineWidth);
  QGraphicsScene scene(0, 0, width, height);
  FillQtChart(scene, lineWidth);
  QImage image(width, height, QImage::Format_RGB32);
  double ours = 0, theirs = 0;
  for (auto _ : state) {
    // std::clock counts the processor time of this process, so time spent waiting for other
    // programs is not charged to either chart.
    const std::clock_t start = std::clock();
    view.render(&image);
    const std::clock_t between = std::clock();
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    scene.render(&painter);
    ours += 1000.0 * double(between - start) / CLOCKS_PER_SEC;
    theirs += 1000.0 * double(std::clock() - between) / CLOCKS_PER_SEC;
  }
  state.counters["ours, ms"] = {ours, benchmark::Counter::kAvgIterations};
  state.counters["Qt Charts, ms"] = {theirs, benchmark::Counter::kAvgIterations};
  // A ratio of the two sums, so it needs no division by the iterations. With 400 ms against 560 ms
  // the lead is 1.4, and the benchmark fails.
  state.counters["lead"] = theirs / ours;
  if (theirs < 1.5 * ours) state.SkipWithError("the chart has lost its lead");
}

// The pointer moves: only what lies over the chart is drawn again.
void Cursor(benchmark::State& state) {
  NeedApplication();
  engine::QVView41 view;
  FillChart(view, 1);
  view.LabelType(1);
  view.show();
  // Lets the first showing and drawing of the whole window happen before the timing starts.
  QApplication::processEvents();
  int x = 0;
  for (auto _ : state) {
    // Runs from 201 to 1399, then starts again at 200, so no move repeats the position before it.
    const QPointF point(200 + ++x % 1200, 400);
    QMouseEvent move(QEvent::MouseMove, point, view.mapToGlobal(point), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(&view, &move);
    // Delivers a repaint that the move has posted within the same iteration; otherwise it would be
    // left out of the measured time.
    QApplication::sendPostedEvents();
  }
}

}  // namespace

BENCHMARK(ChartAgainstQtCharts)->Arg(1)->Arg(2)->Iterations(40)->Unit(benchmark::kMillisecond);
BENCHMARK(Cursor)->Unit(benchmark::kMillisecond);
