// How long the operator waits: for the first window, and at most between two reactions of the program while it works.
// The unit and its bench run beside it, in real time.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QDir>
#include <QProcess>
#include <QThread>
#include <fstream>
#include <thread>

#include "app/brakecontrol/brakecontrol.h"
#include "app/config/config.h"
#include "app/gauges/gauges.h"
#include "app/mainwindow/file_commands.h"
#include "app/mainwindow/mainwindow.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "benchmarks/app/offscreen_application.h"
#include "platform/clock.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "shared/unit_commands.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace app;

namespace {

class BenchBeside : public QThread {
 public:
  BenchBeside() {
    start();
    while (!port) usleep(1000);
  }
  ~BenchBeside() override {
    quit();
    wait();
  }
  std::atomic<int> port = 0;
  clockid_t cpuClock = 0;

 private:
  void run() override {
    virtualbench::VirtualBench bench({.ownDriver = true});
    pthread_getcpuclockid(pthread_self(), &cpuClock);
    port = bench.ListenTcp();
    bench.Run();
    exec();
  }
};

// The longest time for which an event had to wait since Start.
class LongestWait : public QObject {
 public:
  ~LongestWait() override { End(); }
  void End() {
    if (!ends.exchange(true)) thread.join();
  }
  void Start() { longest = 0; }
  double Milliseconds() const { return longest * 1000; }

  bool event(QEvent*) override {
    longest = std::max(longest, platform::Now() - sent);
    waits = false;
    return true;
  }

 private:
  double longest = 0;
  std::atomic<double> sent = 0;
  std::atomic<bool> waits = false, ends = false;
  std::thread thread{[this] {
    while (!ends) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      if (waits) continue;
      sent = platform::Now();
      waits = true;
      QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }
  }};
};

void Preset(const QString& section, const QString& key, const QString& value) {
  platform::Settings().Set(settingsOwner, section, key, value);
}

void PresetLink(int port) {
  Preset("menu", "language", "English");
  Preset("COMMS", "Main_COMM", "0");
  Preset("COMMS", "TCP_RemoteHost", "127.0.0.1");
  Preset("COMMS", "TCP_port", QString::number(port));
}

// For which the main thread of a process was ready to run, and others had the processors.
double SecondsInQueue(qint64 process) {
  double running = 0, queued = 0;
  std::ifstream("/proc/" + std::to_string(process) + "/schedstat") >> running >> queued;
  return queued * 1e-9;
}

// The real program, until it answers what the unit has said: its event loop then runs, and has painted the window.
void StartToUsableWindow(benchmark::State& state) {
  constexpr double promised = 0.5;
  const OffscreenApplication application;
  double longest = 0;
  for (auto _ : state) {
    virtualbench::VirtualBench bench;
    bench.Run();
    PresetLink(bench.ListenTcp());
    platform::Settings().Save();
    QProcess program;
    const double start = platform::Now();
    program.start(QCoreApplication::applicationDirPath() + "/Torvane41", {});
    const bool speaks = platform::WaitUntil([&bench] { return bench.Log().size() > 2; }, 20);
    const double seconds = platform::Now() - start - SecondsInQueue(program.processId());
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
    program.terminate();
    platform::WaitUntil([&program] { return program.state() == QProcess::NotRunning; }, 20);
    if (!speaks) return state.SkipWithError("the program has not come up");
  }
  state.counters["longest, ms"] = longest * 1000;
  if (longest > promised) state.SkipWithError(qPrintable(QString("a start took %1 s").arg(longest)));
}
BENCHMARK(StartToUsableWindow)->Iterations(5)->Unit(benchmark::kMillisecond)->UseManualTime();

// A run with the dashboard's 20 gauges in sight.
void MeasureDashboard(benchmark::State& state, const BenchBeside& bench) {
  const auto used = [&bench] { return CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - CpuSeconds(bench.cpuClock); };
  CloseGaugeFrame();  // in case the last press found the run over, and armed the next
  Config.keep_gauges_open = 1;
  platform::Wait(1);
  NextRunState(0);
  platform::Wait(0.6);
  for (int press = 0; press < 3 && !IsRecording(); ++press) {
    NextRunState(0);
    platform::Wait(1);
  }
  constexpr double seconds = 15;
  const double before = used();
  platform::Wait(seconds);
  state.counters["recording with 20 gauges, % of a core"] = (used() - before) / seconds * 100;
  if (!IsRecording() || !IsGaugeFrameOpen()) state.SkipWithError("no run with the dashboard");
  NextRunState(0);
  platform::Wait(1);
}

// The PID monitor with its four graphs, refreshed with every frame, while the brake holds a speed.
void MeasureMonitor(benchmark::State& state, const BenchBeside& bench) {
  const auto used = [&bench] { return CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - CpuSeconds(bench.cpuClock); };
  CloseGaugeFrame();
  Preset("frmPIDMonitor", "split_pid_monitor", "1");
  Preset("frmPIDMonitor", "scroller_speed", "0");
  ShowPIDMonitor();
  SendUnitParameter(shared::CMD_PID_TARGET, 3000);
  SendUnitParameter(shared::CMD_MODE, 1);
  platform::Wait(2);
  constexpr double seconds = 10;
  const double before = used();
  platform::Wait(seconds);
  state.counters["PID monitor, % of a core"] = (used() - before) / seconds * 100;
  if (ConnectionState != LINK_RUNNING) state.SkipWithError("the monitor got no values");
  CloseBrakeWindows();
}

void InRealTime(benchmark::State& state) {
  for (auto _ : state) {
    const OffscreenApplication application;
    const BenchBeside bench;
    PresetLink(bench.port);
    Preset("TestData", "test_name", "Benchmark");
    Preset("dyno1", "teeth0", "60");

    frmMain window;
    window.resize(1920, 1040);
    window.show();
    platform::RunEvents();

    LongestWait wait;
    const auto measure = [&](const char* what, const std::function<void()>& work) {
      platform::Wait(0.1);
      wait.Start();
      work();
      platform::Wait(0.5);
      state.counters[std::string(what) + ", ms"] = wait.Milliseconds();
    };
    measure("connecting", [] { platform::WaitUntil([] { return ConnectionState >= LINK_STOPPED; }, 20); });
    // Known to be over the 50 ms. Here building and painting are one wait; the working day judges each by itself.
    measure("first opening of dashboard and set-up", [&state] {
      const double before = CpuSeconds();
      NextRunState(0);
      platform::RunEvents();
      state.counters["first opening of dashboard and set-up, CPU ms"] = (CpuSeconds() - before) * 1000;
    });
    measure("start of a run", [] { NextRunState(0); });
    measure("recording", [] { platform::Wait(15); });
    measure("end of a run", [] { NextRunState(0); });

    if (Tests.Count() != 1 || Tests.Number(0, column::PeakPower) < 20) return state.SkipWithError("no run");
    const QString path = Tests.Text(0, column::Path);
    QString paths = QFileInfo(path).path();
    for (int i = 0; i < 10; ++i) {
      const QString copy = QString("Copy_%1.qvx").arg(i);
      QFile::copy(path, QFileInfo(path).path() + '/' + copy);
      paths += QChar(0) + copy;
    }
    measure("opening ten tests", [&paths] { OpenTestFiles(paths); });
    if (Tests.Count() != 11) return state.SkipWithError("not all tests were opened");
    wait.End();
    while (Tests.Count() > 0) RemoveTestFromList(0);
    MeasureDashboard(state, bench);
    MeasureMonitor(state, bench);
    while (Tests.Count() > 0) RemoveTestFromList(0);
    window.close();
  }
}
BENCHMARK(InRealTime)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
