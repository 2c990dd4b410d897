// From an edit or a change of the filters to the chart, with twenty tests of 30 seconds loaded: within 100 ms.
#include <benchmark/benchmark.h>

#include "app/mainwindow/mainwindow.h"
#include "app/testfiles/testfiles.h"
#include "benchmarks/app/offscreen_application.h"
#include "platform/wait.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace app;

namespace {

// Loads twenty synthetic tests into a real main window, then times one change per iteration up to
// the new peak power of test 7. The change gets the round, counted from 1, and must alter that
// result each time.
void WithTwentyTests(benchmark::State& state, const std::function<void(int round)>& change) {
  const OffscreenApplication application;
  platform::Settings().Set(settingsOwner, "menu", "language", "English");
  const platform::HeldClock clock;
  frmMain window;
  window.show();
  platform::WindowState(&window, 0);
  window.resize(1920, 1040);
  Config.autosave = Config.ManageFolders = 0;

  for (int test = 0; test < 20; ++test) {
    const SyntheticRun run(15 + test);
    AddTestToList("Run");
    EngineControl->testsize(0, int(run.rpm.size()));
    EngineControl->Test(0, shared::TD_PreCount, 50);
    Tests.Text(0, column::Inertia1, "20");
    // The engine channel is the roller's times 2.5: a roller speed of 1000 gives 2500, so the
    // ratio is constant over the run.
    for (const auto& [key, ratio] : {std::pair{shared::CH_ROLLER_M, 1.}, {shared::CH_ENGINE, 2.5}}) {
      const int channel = EngineControl->AddCh(0, key, 0);
      for (size_t at = 0; at < run.rpm.size(); ++at)
        EngineControl->DataMatrix(0, int(at), channel, float(run.rpm[at] * ratio));
    }
  }
  window.UpdateAll(shared::HPC_ALL, -1);
  ShowTools();

  int round = 0;
  for (auto _ : state) {
    const QString before = Tests.Text(7, column::PeakPower);
    change(++round);
    platform::RunEvents();
    // An unchanged text means that the recalculation has not reached the list, and the time
    // measured would be that of doing nothing.
    if (Tests.Text(7, column::PeakPower) == before) state.SkipWithError("the result has not changed");
  }
  while (Tests.Count() > 0) RemoveTestFromList(0);
  window.close();
}

void EditAmongTwentyTests(benchmark::State& state) {
  // The inertia starts at 20 and goes from 21 to 40 over the 20 iterations, so no round stores the
  // value that is already there.
  WithTwentyTests(state, [](int round) { StoreProperty(Tests.Id(7), column::Inertia1, QString::number(20 + round)); });
}
BENCHMARK(EditAmongTwentyTests)->Iterations(20)->Unit(benchmark::kMillisecond);

void FilterTwentyTests(benchmark::State& state) {
  WithTwentyTests(state, [](int round) {
    // Odd rounds set 50 and even ones 5, since a slider reports no change when it is given the
    // value it has.
    platform::LoadedForm("frmTools")->Find<QSlider>("vFilter2")->setValue(round % 2 ? 50 : 5);
    platform::HeldClock::Run(1);
  });
}
BENCHMARK(FilterTwentyTests)->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
