#include <benchmark/benchmark.h>

#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace engine;
using namespace shared;

namespace {

constexpr int samples = 5000, channels = 60;

// A run of 100 s with measured channels, some of them smoothed, and four formulas.
DynoTest& AddLongTest(Engine& engine) {
  DynoTest& test = SyntheticRun(15, samples).AddTo(engine, 0.3);
  for (int key = CH_TERMO1; static_cast<int>(test.channels.size()) < channels - 9; ++key) {
    const int index = engine.AddCh(0, key, 0);
    for (int i = 0; i < samples; ++i) test.DataMatrix(i, index, static_cast<float>((i * key) % 100));
    test.channels[index]->filter = key % 4 * 3;
  }
  const char* formulas[] = {"C32 / C30 * 100", "(C31 / C30 - 1) * 100", "d C30 / t", "S"};
  for (int i = 0; i < 4; ++i) {
    const int index = engine.AddCh(0, CH_CALC_BASE + i, 0);
    test.channels[index]->formula = formulas[i];
    test.channels[index]->maxv = 0;
  }
  test.CalculatePower(HPC_ALL);
  return test;
}

// Target: below 20 ms.
void Recalculate(benchmark::State& state) {
  Engine engine;
  DynoTest& test = AddLongTest(engine);
  for (auto _ : state) test.CalculatePower(HPC_ALL);
  state.counters["channels"] = static_cast<double>(test.channels.size());
}
BENCHMARK(Recalculate)->Unit(benchmark::kMillisecond);

// What to hold it against: each sample of the same test read, smoothed and written once.
void SmoothEverySample(benchmark::State& state) {
  Engine engine;
  DynoTest& test = AddLongTest(engine);
  for (auto _ : state) {
    for (const auto& channel : test.channels) {
      float smoothed = 0;
      for (int i = 0; i < samples; ++i) {
        smoothed = (smoothed + channel->RawData()[i]) * 0.5f;
        channel->WriteFiltered(i, smoothed);
      }
    }
  }
}
BENCHMARK(SmoothEverySample)->Unit(benchmark::kMillisecond);

}  // namespace
