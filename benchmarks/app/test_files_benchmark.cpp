/*
 * Times the loading of 500 test files against merely reading the same files. Season sets up
 * application, engine and settings, records one synthetic run, saves it and writes its bytes out
 * under 500 names. TheSeason builds it at the first call, and both benchmarks then share it, so
 * neither counts the preparation. OpenFolder empties the list after each pass with the clock
 * stopped.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QDir>
#include <QTemporaryDir>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/testfiles/testfiles.h"
#include "platform/files.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace app;
using namespace shared;

namespace {

// A season of runs of half a minute with 24 channels.
class Season {
 public:
  static constexpr int files = 500;

  Season() {
    // Both variables have to be set first: Qt reads its platform when the application is
    // constructed, and the settings are loaded further down.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("TORVANE_HOME", folder.path().toUtf8());
    // Static, because QApplication keeps referring to the count and the arguments for as long as
    // it lives.
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = {name, nullptr};
    static QApplication application(count, arguments);
    engine = new engine::QVView41;  // until the process ends
    EngineControl = engine;
    LoadAllSettings();
    LoadChannelSettings();
    ApplyUnits();
    Config.AddAuxTorque = Config.backup_files = 0;
    Config.RollerInertia.fill(15);
    TestFolder = Config.save_path = DefaultFolder = folder.path() + '/';
    Record();
    // Read before the list is emptied, as the path is asked of test 0.
    const QByteArray file = platform::ReadFile(TestFilePath(0));
    RemoveAllTests();
    for (int i = 0; i < files; ++i) {
      names += folder.filePath(QString("run%1.qvx").arg(i));
      QFile copy(names.back());
      if (copy.open(QIODevice::WriteOnly)) copy.write(file);
    }
  }

  QStringList names;

 private:
  void Record() {
    const SyntheticRun run;
    const int length = int(run.rpm.size());
    AddTestToList("run");
    engine->testsize(0, length);
    engine->Test(0, TD_PreCount, 50);
    for (int key = CH_TERMO1; key < CH_TERMO1 + 20; ++key) engine->AddCh(0, key, length);
    for (const int key : {CH_ROLLER_M, CH_ENGINE}) engine->AddCh(0, key, length);
    // The 20 + 2 channels added above, addressed by their position from 0 to 21; a channel more up
    // there needs a higher bound here.
    for (int channel = 0; channel < 22; ++channel) {
      for (int i = 0; i < length; ++i) engine->DataMatrix(0, i, channel, float(run.rpm[size_t(i)]));
    }
    ApplyTestGridValues(0);
    engine->HPcalculate(0, HPC_ALL);
    if (!SaveTest(0)) std::abort();
  }

  QTemporaryDir folder;
  // The same object as EngineControl. The name hides the namespace only where no :: follows, so
  // engine::QVView41 still means the type.
  engine::QVView41* engine;
};

const Season& TheSeason() {
  static const Season season;
  return season;
}

// Target: several hundred files a second.
void OpenFolder(benchmark::State& state) {
  const Season& season = TheSeason();
  for (auto _ : state) {
    for (const QString& name : season.names) {
      if (!LoadTestFile(name)) state.SkipWithError("not loaded");
    }
    // Still inside the timing, as part of what opening a folder costs.
    SelectFirstTest();
    state.PauseTiming();
    RemoveAllTests();
    state.ResumeTiming();
  }
  // Files, not passes, are the items: 3 passes count as 1500, and the rate reads as files per
  // second.
  state.SetItemsProcessed(state.iterations() * Season::files);
}
BENCHMARK(OpenFolder)->Unit(benchmark::kMillisecond)->UseRealTime();

// What to hold it against: the same files, only read.
void ReadFolder(benchmark::State& state) {
  const Season& season = TheSeason();
  for (auto _ : state) {
    for (const QString& name : season.names) benchmark::DoNotOptimize(platform::ReadFile(name));
  }
  state.SetItemsProcessed(state.iterations() * Season::files);
}
BENCHMARK(ReadFolder)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
