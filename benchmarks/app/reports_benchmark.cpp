// How long the operator waits for a page of the report, an export and the database.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/reports/database/frm_database.h"
#include "app/reports/export/test_export.h"
#include "app/reports/preview/frm_printer.h"
#include "app/reports/reports.h"
#include "app/testfiles/testfiles.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace app;
using namespace shared;

namespace {

// Tests of 100 s with 60 channels, beside those that are calculated.
void LoadLongTests(int count) {
  static QTemporaryDir home;
  qputenv("QT_QPA_PLATFORM", "offscreen");
  qputenv("TORVANE_HOME", home.path().toUtf8());
  static int arguments = 1;
  static char name[] = "benchmark", *names[] = {name, nullptr};
  if (qApp) return;
  new QApplication(arguments, names);  // until the process ends
  EngineControl = new engine::QVView41;
  LoadAllSettings();
  LoadLanguage();
  LoadChannelSettings();
  ApplyUnits();
  Config.RollerInertia.fill(15);
  const SyntheticRun run;
  constexpr int length = 5000;
  for (int test = 0; test < count; ++test) {
    AddTestToList("run");
    EngineControl->testsize(0, length);
    EngineControl->Test(0, TD_PreCount, 50);
    for (const int key : {CH_ROLLER_M, CH_ENGINE}) EngineControl->AddCh(0, key, length);
    for (int key = CH_TERMO1; key < CH_TERMO1 + 58; ++key) EngineControl->AddCh(0, key, length);
    for (int channel = 0; channel < 60; ++channel) {
      for (int i = 0; i < length; ++i) {
        EngineControl->DataMatrix(0, i, channel, float(run.rpm[size_t(i) * run.rpm.size() / length]));
      }
    }
    ApplyTestGridValues(0);
    EngineControl->HPcalculate(0, HPC_ALL);
  }
}

// Target: 300 ms, composed and painted, with eight tests.
void PreviewPage(benchmark::State& state) {
  LoadLongTests(8);
  auto* preview = platform::Get<frmPrinter>();
  preview->resize(1290, 980);
  preview->show();
  for (auto _ : state) {
    if (!preview->Compose()) state.SkipWithError("no page");
    benchmark::DoNotOptimize(preview->grab());
  }
}
BENCHMARK(PreviewPage)->Iterations(5)->Unit(benchmark::kMillisecond);

// Target: 300 ms.
void RawExport(benchmark::State& state) {
  LoadLongTests(1);
  ExportOptions options;
  for (int key = 0; key < 256; ++key) options.canales.push_back(key);
  for (auto _ : state) ExportTestText(0, options, platform::DataFolder() + "run.csv");
}
BENCHMARK(RawExport)->Unit(benchmark::kMillisecond);

void Record50000Tests() {
  LoadLongTests(1);
  QFile::remove(DatabasePath());
  AppendTestToDatabase(0);
  const QByteArray one = platform::ReadFile(DatabasePath());
  platform::WriteFile(DatabasePath(), QByteArray(one + one.mid(one.indexOf('\n') + 1).repeated(49'999)));
}

// Target: a second, with a filter that has the whole file read.
void FilterDatabase(benchmark::State& state) {
  Record50000Tests();
  SaveSettingValue(settingsOwner, "database", "filter_1", "Power|>100000");
  for (auto _ : state) {
    frmDatabase browser;
    browser.show();
    browser.close();
  }
}
BENCHMARK(FilterDatabase)->Unit(benchmark::kMillisecond);

// What to hold it against: the same file, only read.
void ReadDatabaseFile(benchmark::State& state) {
  Record50000Tests();
  for (auto _ : state) benchmark::DoNotOptimize(platform::ReadFile(DatabasePath()));
}
BENCHMARK(ReadDatabaseFile)->Unit(benchmark::kMillisecond);

}  // namespace
