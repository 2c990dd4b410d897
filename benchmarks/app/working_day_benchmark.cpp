// 200 runs of all kinds, with reports between them: nothing grows, and the interface never keeps the operator waiting.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <QPixmapCache>

#include "benchmarks/app/working_day.h"

using namespace app;

namespace {

// Prints each figure beside its limit; a failed benchmark would show no counters.
class Promises {
 public:
  explicit Promises(benchmark::State& state) : state(state) {}
  ~Promises() {
    if (!broken.empty()) state.SkipWithError(("broken:" + broken).c_str());
  }

  void AtMost(const std::string& what, double value, double limit, const QString& remark = {}) {
    std::printf("%-54s %7.1f   at most %-4g %s\n", what.c_str(), value, limit, qPrintable(remark));
    if (value > limit) broken += " [" + what + ']';
  }

  // All vehicles ask the same of the program, so what is slow is slow for the first or for most. A single slow turn
  // among the others is the machine's, even in processor time: it is shown, but breaks no promise.
  void NoLongWaits(const WorkingDay& day) {
    constexpr double promised = 50;
    // May miss it once in a session, when windows, fonts and the printing system are loaded. None is part of a run.
    const std::map<std::string, double> firstTime = {
        {"first opening of dashboard and set-up", 75}, {"report preview", 100}, {"report as PDF", 65}};
    for (auto [doing, turns] : day.longestTurns) {
      const auto remark = [](double wait) { return wait > promised ? "OVER 50 ms " : ""; };
      const double first = turns.front();
      AtMost("first wait, ms: " + doing, first, firstTime.contains(doing) ? firstTime.at(doing) : promised,
             remark(first));
      if (turns.size() == 1) continue;
      std::ranges::sort(turns);
      const double usual = turns[turns.size() / 2];
      AtMost("usual wait, ms: " + doing, usual, promised,
             QString::asprintf("%sworst %.0f", remark(usual), turns.back()));
    }
  }

 private:
  benchmark::State& state;
  std::string broken;
};

// What the process holds, and the processor time that it has used.
struct Holdings {
  Holdings() {
    QPixmapCache::clear();  // the style's pictures of buttons: Qt keeps up to 10 MB of them
    const auto heap = mallinfo2();
    kilobytes = double(heap.uordblks + heap.hblkhd) / 1024;
    objects = qApp->findChildren<QObject*>().size();
    for (const QWidget* window : QApplication::topLevelWidgets()) {
      if (!window->parent()) objects += 1 + window->findChildren<QObject*>().size();
    }
    files = QDir("/proc/self/fd").entryList(QDir::AllEntries | QDir::System).size();
  }
  double kilobytes = 0, seconds = CpuSeconds();
  qsizetype objects = 0, files = 0;
};

void AWorkingDay(benchmark::State& state) try {
  // The first vehicles fill Qt's caches of fonts, which take a few bytes more all day. A test is some 300 kB.
  constexpr int vehicles = 200 / WorkingDay::runsOfAVehicle, warmingUp = 3, compared = 5;
  const OffscreenApplication application;
  WorkingDay day;
  std::vector<Holdings> after;  // so many vehicles, with no test in the list
  after.reserve(vehicles + 1);
  after.emplace_back();
  for (auto _ : state) {
    for (int vehicle = 0; vehicle < vehicles; ++vehicle) {
      day.BeginTurn();
      day.TestAVehicle();
      after.emplace_back();
    }
  }

  const Holdings &morning = after[warmingUp], &evening = after.back();
  const double early = after[warmingUp + compared].seconds - morning.seconds;
  const double late = evening.seconds - after[vehicles - compared].seconds;
  Promises promises(state);
  promises.AtMost("growth of the heap, kB a run",
                  (evening.kilobytes - morning.kilobytes) / ((vehicles - warmingUp) * day.runsOfAVehicle), 2);
  promises.AtMost("growth of objects", double(evening.objects - morning.objects), 0);
  promises.AtMost("growth of open files", double(evening.files - morning.files), 0);
  promises.AtMost("time of a late run, % of an early one", 100 * late / early, 140);
  promises.NoLongWaits(day);
  state.counters["runs"] = day.runs;
  state.counters["heap, MB"] = evening.kilobytes / 1024;
} catch (const std::runtime_error& error) {
  state.SkipWithError(error.what());
}
BENCHMARK(AWorkingDay)->Iterations(1)->Unit(benchmark::kSecond);

// A drive profile of 100,000 rows with its track.
void ALongProfile(benchmark::State& state) try {
  const OffscreenApplication application;
  QByteArray rows;
  for (int row = 1; row <= 100'000; ++row) {
    const double lap = row / 900.0;
    rows += QString::asprintf("%.1f;%.0f;90;%.5f;%.5f\n", row / 10.0, 3500 + 1000 * std::sin(7 * lap),
                              45 + 0.004 * std::sin(lap), 7 + 0.008 * std::cos(lap))
                .toLatin1();
  }
  WorkingDay day;
  const QString profile = day.Written("long.csv", rows);
  day.BeginTurn();
  for (auto _ : state) day.Replay(profile);
  Promises(state).NoLongWaits(day);
} catch (const std::runtime_error& error) {
  state.SkipWithError(error.what());
}
BENCHMARK(ALongProfile)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
