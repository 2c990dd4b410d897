/*
 * Changes the filters of all tests and sends thermocouple trims to the unit. A slider, number box
 * or check box writes its setting at once and restarts Timer1, so a long drag ends in one pass of
 * FilterAllTests. isWidthGiven records that the operator chose a low filter, which lets that pass
 * replace the widths that the runs have of their own. Form_Load fills the controls from the
 * current state; cargando and isVisible tell the handlers when a change is not the operator's.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/config/config.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// The filters of all tests, which follow a moment after each change, and the trim of the unit's thermocouples.
class frmTools : public ProgramWindow, public FollowingWindow {
 public:
  frmTools() : ProgramWindow("frmTools", "Tools", {}, Translated | EscCloses, Border::Fixed) {
    // clang-format off
    Content(Column{
        Frame("fraFilter", "Filter test", Column{
            Fields{{"HF Filter", vFiltroa = Slider("vFiltroa", Range{2, 20}, ScrollSteps{1, 1}, Width{260}, [this] { SlideHigh(); }),
                    lblFiltroa = Label("lblFiltroa", "", RightAligned)},
                   {"LF Filter", vFilter2 = Slider("vFilter2", Range{0, sliderEnd}, ScrollSteps{1, 5}, Width{260}, [this] { SlideLow(); }),
                    txtFilterFIR = NumberBox("txtFilterFIR", NumberLimits{0, 4}, NumberDecimals{2}, [this] { TypeLow(); }), "s"}},
            Row{Button("cmdAutoLPFilter", "Auto LP Filter", [this] { AutoLowPass(); }),
                lblFiltroHz = Label("lblFiltroHz", FilterReportText(20)), Spring},
            FilterOption("chkEnhancedFilter", "Enhanced Filter", Config.EnhancedFilter),
            FilterOption("chkUsePolynomCoast", "Use Polynomial filter for coasting graph", Config.UsePolynomCoast),
            FilterOption("chkUsePolynomHP", "Use Polynomial filter for power graphs", Config.UsePolynomHP)}),
        Frame("fraThermocouples", "Thermocouple calibration (QV1, QV3 Ver. 4c)",
              Row{"TC1", cmbT1 = Trim("cmbT1", CMD_TC1), "TC2", cmbT2 = Trim("cmbT2", CMD_TC2), Spring}),
        ButtonRow{Button("cmdClose", "Close", Closes, [this] { close(); })},
    });
    // clang-format on
  }

  void Load() override {
    frmConnecting::traceMode = true;
    Topmost(true);
    DisableWhileRecording(Find("cmdAutoLPFilter"));
    Form_Load();
    move(screen()->availableGeometry().center() - QRect({}, sizeHint()).center());
  }
  void TestsChanged() override { Form_Load(); }

 private:
  static constexpr int sliderEnd = 50, mostTrim = 6;
  static constexpr double stepSeconds = 0.02;

  // Ties a check box to a flag of Config. The flag is held by reference and by pointer, so it must
  // outlive the window.
  QCheckBox* FilterOption(const char* name, const char* caption, int16_t& flag) {
    QCheckBox* box = Check(name, caption);
    platform::Give(box, [this, box, &flag] {
      // Form_Load sets the boxes too; without this each refresh would start another filtering of
      // all tests.
      if (cargando) return;
      flag = box->isChecked();
      Timer1.start();
    });
    options.push_back({box, &flag});
    return box;
  }

  QComboBox* Trim(const char* name, int key) {
    QComboBox* list = Combo(name);
    // Thirteen entries from -6 to 6, so trim 0 is at index 6.
    for (int trim = -mostTrim; trim <= mostTrim; ++trim) list->addItem(QString::number(trim));
    platform::Give(list, [this, list, key] {
      // A negative trim travels as an unsigned byte: index 4 is trim -2 and is sent as 254.
      if (!cargando) SendUnitParameter(key, float(uint8_t(list->currentIndex() - mostTrim)));
    });
    return list;
  }

  // Once the window is shown, a filter that was changed elsewhere moves its slider as the operator would.
  void Form_Load() {
    // Set while cargando is still off, so in a visible window SlideHigh runs and starts the timer.
    // Before the window is shown SlideHigh returns at once, and loading starts nothing.
    vFiltroa->setValue(EngineControl->HFfilter());
    ShowHigh();
    if (!HasOwnWidths()) ShowLow(EngineControl->LPfilter());
    const Loading loading(this);
    // This width belongs to the selected run alone. It is shown under Loading so that SlideLow
    // does not take it for a choice that applies to all tests.
    if (HasOwnWidths()) ShowLow(ToLong(TestValue(EngineControl->TestSelCUR(), TD_LPfilter)));
    for (const auto& [box, flag] : options) box->setChecked(*flag != 0);
    for (const auto& [list, trim] : {std::pair{cmbT1, Tc1Trim()}, {cmbT2, Tc2Trim()}}) {
      // A trim outside -6 to 6 selects nothing; -6 gives index 0.
      list->setCurrentIndex(std::abs(trim) <= mostTrim ? trim + mostTrim : -1);
    }
  }

  // Each run has the width that its length asks for, until the operator gives all of them another.
  static bool HasOwnWidths() { return Config.Auto_LP_Filter && HasTests(); }

  void ShowHigh() {
    lblFiltroa->setNum(EngineControl->HFfilter());
    lblFiltroHz->setText(FilterReportText(EngineControl->HFfilter()));
  }
  // A step is 0.02 s, so 25 steps show as 0.50 s.
  void ShowLow(int steps) {
    txtFilterFIR->Echo(steps * stepSeconds);
    // The number box reaches 4 s, or 200 steps, but the slider ends at 50. From 50 steps on the
    // slider stays where it is; moving it would run SlideLow, which would cut a width of 200 back
    // to 50.
    if (steps < sliderEnd) vFilter2->setValue(steps);
  }

  void SlideHigh() {
    if (!isVisible()) return;
    // Limited to the slider's end: a larger bound could never be reached, and every move would
    // return without storing.
    const int least = std::min(EngineControl->RollerFilter(), vFiltroa->maximum());
    // setValue enters this method again with the allowed value, and that call stores it. With a
    // least value of 5, moving to 3 puts the slider at 5 and stores 5.
    if (vFiltroa->value() < least) return vFiltroa->setValue(least);
    EngineControl->HFfilter(vFiltroa->value());
    ShowHigh();
    Timer1.start();
  }
  void SlideLow() {
    if (!isVisible() || cargando) return;
    EngineControl->LPfilter(vFilter2->value());
    // Reads the width back, so the box shows what EngineControl kept.
    txtFilterFIR->Show(EngineControl->LPfilter() * stepSeconds);
    isWidthGiven = true;
    Timer1.start();
  }
  void TypeLow() {
    // 0.5 s becomes 25 steps. ShowLow then shows the width that was kept and moves the slider to
    // it.
    EngineControl->LPfilter(ToInteger(txtFilterFIR->Value() / stepSeconds));
    ShowLow(EngineControl->LPfilter());
    isWidthGiven = true;
    Timer1.start();
  }

  // The first pass waits 1000 ms after a change; from the first call on the wait is 500 ms.
  void StopTimer() {
    Timer1.stop();
    Timer1.setInterval(500);
    isWidthGiven = false;
  }

  void FilterAllTests() {
    if (IsRecording() || QuestionOpen()) return;  // it comes again
    // Must be read before StopTimer, which clears isWidthGiven.
    const bool replacesLowPass = isWidthGiven || !HasOwnWidths();
    StopTimer();
    // Stays in force until UpdateAll has returned.
    const HoldAutomaticSaves untilShown;
    ApplyFiltersToTests(replacesLowPass);
    hooks::UpdateAll(HPC_NONE, -1);
  }

  void AutoLowPass() {
    if (!HasTests()) return ShowMessage("Load a test first.", MessageIcon::Warning, "Auto LP Filter");
    const int test = EngineControl->TestSelCUR();
    const TestId id = Tests.Id(test);
    if (!CanEdit(id, column::LowPassFilter))
      return ShowMessage("The samples of this test are filtered already.", MessageIcon::Warning, "Auto LP Filter");
    for (const int column : {column::HighFilter, column::EnhancedFilter}) Tests.Number(test, column, 0);
    StopTimer();
    // The window may be closed or the test removed by the time the next call returns, so both are
    // checked before either is used again.
    const QPointer<Form> self = this;
    SetAutoLowPassFilter(test);
    if (!self || Tests.IndexOf(id) < 0) return;
    // In a visible window this can move the slider, and SlideLow then starts the timer and sets
    // isWidthGiven. StopTimer has to come after it to undo both.
    ShowLow(ToLong(TestValue(Tests.IndexOf(id), TD_LPfilter)));
    StopTimer();  // the other tests keep their filters
  }

  QSlider *vFiltroa, *vFilter2;
  QLabel *lblFiltroa, *lblFiltroHz;
  NumberField* txtFilterFIR;
  QComboBox *cmbT1, *cmbT2;
  std::vector<std::pair<QCheckBox*, int16_t*>> options;
  bool isWidthGiven = false;
  Timer Timer1{this, 1000, [this] { FilterAllTests(); }};
};

void CloseTools() {
  CloseQuietly<frmTools>();
}

void ShowTools() {
  ShowFormSafe<frmTools>();
}

}  // namespace app
