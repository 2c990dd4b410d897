#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/config/config.h"

namespace app {

using namespace platform;

// Over which range the chart and the list show the average power of each test. Every change holds at once.
class frmAverageRanges : public ProgramWindow {
 public:
  frmAverageRanges()
      : ProgramWindow("frmAverageRanges", "Average Power", 216, Translated | NumericKeys | EscCloses, Border::Fixed) {
    using Engine = engine::QVView41;
    const auto option = [this](int mode, const char* caption, int text) {
      return optRange.Add(mode, Option(At("optRange", mode), caption, text));
    };
    // Only what was typed is written: a time limit has all averages worked out anew.
    const auto limit = [this](int index, float (Engine::*get)() const, void (Engine::*set)(float)) {
      const NumberBinding binding{[get] { return double((EngineControl->*get)()); },
                                  [set](double value) { (EngineControl->*set)(float(value)); }};
      return NumberBox(At("txtCampo", index), binding, NumberLimits{-1e6, 1e6}, [this] { ApplyAverageRanges(); });
    };
    Content(Column{
        option(0, "No Average", 304),
        option(1, "Average over an RPM Range", 305),
        Frame("Frame1", "RPM Range", 306, Width{260},  // room for the title
              Fields{{Caption("Min RPM", 241), limit(0, &Engine::avRPMini, &Engine::avRPMini)},
                     {Caption("Max RPM", 242), limit(1, &Engine::avRPMend, &Engine::avRPMend)}}),
        option(2, "Average over a Time Range", 307),
        Frame("fraMoto", "Time Range", 308,
              Fields{{Caption("Start (s)", 309), limit(2, &Engine::avTimeIni, &Engine::avTimeIni)},
                     {Caption("End (s)", 310), limit(3, &Engine::avTimeEnd, &Engine::avTimeEnd)}}),
        ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { close(); })},
    });
    optRange.chosen = [this](int) { ApplyAverageRanges(); };
  }

  void Load() override {
    Topmost(true);
    optRange.Index(std::clamp(EngineControl->EnableAverageHP(), 0, 2));
  }
  void Unload() override {
    if (!ProgramClosing) ApplyAverageRanges();
  }

 private:
  void ApplyAverageRanges() {
    EngineControl->EnableAverageHP(optRange.Index());
    if (!IsRecording()) StoreRanges();  // a run may have its own
    UpdateAverageHPButton();
    EngineControl->Refresh();
    hooks::ShowTestResults();
  }

  // The end of each run reads them back from the settings.
  static void StoreRanges() {
    for (const char* name : {"menu/average_hp", "menu/avrpmini", "menu/avrpmend", "menu/avtimeini", "menu/avtimeend"}) {
      StoreSetting(name);
    }
  }

  OptionGroup optRange;
};

void ShowAverageRanges() {
  ShowFormSafe<frmAverageRanges>();
  UpdateAverageHPButton();  // the click has toggled it
}

}  // namespace app
