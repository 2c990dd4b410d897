#include <benchmark/benchmark.h>
#include <malloc.h>

#include <QFile>
#include <QTemporaryDir>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "platform/files.h"
#include "shared/channel_keys.h"

using namespace engine;
using namespace shared;

namespace {

constexpr int samples = 5000, channels = 60;

// A run of 100 s.
struct LongTest {
  LongTest() {
    const size_t before = Allocated();
    engine.AddTest(samples);
    for (int key = CH_ROLLER_M; key < CH_ROLLER_M + channels; ++key) engine.AddCh(0, key, 0);
    for (const auto& channel : test().channels) {
      for (int i = 0; i < samples; ++i) channel->Write(i, static_cast<float>(i % 977) * 0.5f);
    }
    memory = Allocated() - before;
  }
  static size_t Allocated() {
    const struct mallinfo2 info = mallinfo2();
    return info.uordblks + info.hblkhd;
  }
  DynoTest& test() const { return *engine.Test(0); }

  Engine engine;
  size_t memory;
  QTemporaryDir folder;
  QString path = folder.filePath("run.qvx");
};

// Target: below 10 ms.
void Save(benchmark::State& state) {
  const LongTest run;
  for (auto _ : state) {
    if (!run.test().Save(run.path, "name=x\r\n")) state.SkipWithError("not saved");
  }
  // Each sample is held as measured and as filtered.
  state.counters["memory/samples"] = static_cast<double>(run.memory) / (2.0 * channels * samples * sizeof(float));
}
BENCHMARK(Save)->Unit(benchmark::kMillisecond)->UseRealTime();

// Target: below 10 ms.
void Load(benchmark::State& state) {
  const LongTest run;
  run.test().Save(run.path, "name=x\r\n");
  for (auto _ : state) {
    if (!run.test().Load(run.path).complete) state.SkipWithError("not loaded");
  }
}
BENCHMARK(Load)->Unit(benchmark::kMillisecond)->UseRealTime();

// What to hold them against: the same bytes, stored as safely and read without a look at them. Most of the time of a
// save goes to the disk.
void PlainWrite(benchmark::State& state) {
  const QTemporaryDir folder;
  const QByteArray bytes(channels * samples * sizeof(float), 'x');
  for (auto _ : state) {
    if (!platform::WriteFile(folder.filePath("plain"), bytes)) state.SkipWithError("not written");
  }
}
BENCHMARK(PlainWrite)->Unit(benchmark::kMillisecond)->UseRealTime();

void PlainRead(benchmark::State& state) {
  const QTemporaryDir folder;
  QFile file(folder.filePath("plain"));
  if (file.open(QIODevice::WriteOnly)) file.write(QByteArray(channels * samples * sizeof(float), 'x'));
  file.close();
  for (auto _ : state) {
    if (!file.open(QIODevice::ReadOnly)) state.SkipWithError("not read");
    benchmark::DoNotOptimize(file.readAll());
    file.close();
  }
}
BENCHMARK(PlainRead)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
