// A dashboard of 20 gauges that read their values by address, 50 new ones a second. "core" is the part of one processor
// core that the whole program needs; it should stay below 0.1. An empty window tells what the event loop alone needs.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <cmath>
#include <ctime>

#include "gauge/dialix41.h"
#include "platform/clock.h"
#include "platform/wait.h"

namespace {

using namespace gauge;

void Dashboard(benchmark::State& state, int kind, bool isMoving, int count = 20) {
  static int argc = 1;
  static char name[] = "benchmark", *argv[] = {name, nullptr};
  if (!qApp) {
    if (!qEnvironmentVariableIsSet("DISPLAY")) qputenv("QT_QPA_PLATFORM", "offscreen");
    new QApplication(argc, argv);
  }
  constexpr int kGauges = 20;
  std::array<float, kGauges> values{};
  QWidget window;
  window.resize(1300, 900);
  for (int i = 0; i < count; ++i) {
    auto* gauge = new Dialix41(&window);
    // A dashboard as it is delivered has 4 dials, 2 thermometers and numbers; here is a strip chart too.
    const int type = kind >= 0 ? kind : i < 4 ? E_GAUGE : i < 6 ? E_TERMO : i < 7 ? E_SCROLLER : E_NUMBER;
    const QSize size = type == E_GAUGE      ? QSize(240, 220)
                       : type == E_TERMO    ? QSize(80, 220)
                       : type == E_SCROLLER ? QSize(240, 220)
                                            : QSize(120, 60);
    gauge->DoNotMove(1);
    gauge->setGeometry(QRect(QPoint(i % 5 * 250, i / 5 * 225), size));
    gauge->Type(type);
    gauge->Style(GS_BLUE_SHORT);
    if (i % 2) gauge->Subtype(GMASK_LITTLE_LINES);
    gauge->Key(49);
    gauge->Max(8000);
    gauge->SlowDivider(5);
    gauge->PeekAddr(0, 0, &values[i]);
    gauge->enabled(true);
  }
  window.show();
  platform::Wait(0.3);

  const double start = platform::Now();
  const std::clock_t startCpu = std::clock();
  for (auto _ : state) {
    const double now = platform::Now();
    for (int i = 0; isMoving && i < kGauges; ++i) values[i] = float(4000 + 3500 * std::sin(now * 2 + i));
    platform::Wait(0.02);
  }
  const double cpu = double(std::clock() - startCpu) / CLOCKS_PER_SEC;
  state.counters["core"] = cpu / (platform::Now() - start);
}

BENCHMARK_CAPTURE(Dashboard, empty, -1, true, 0)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, mixed, -1, true)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, dials, E_GAUGE, true)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, numbers, E_NUMBER, true)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, thermometers, E_TERMO, true)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, stripCharts, E_SCROLLER, true)->Iterations(200);
BENCHMARK_CAPTURE(Dashboard, dialsAtRest, E_GAUGE, false)->Iterations(200);

}  // namespace
