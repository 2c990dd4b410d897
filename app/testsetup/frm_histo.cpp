#include "app/testsetup/frm_histo.h"

#include "app/analysis/analysis.h"
#include "app/config/config.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

frmHisto::frmHisto() : ProgramWindow("frmHisto", "Histogram", 37, Translated | Placed | EscCloses) {
  Content(Column{
      pic = Named(new Plot, "pic", Growing),
      Row{"Engine RPM from",
          cmbRatioMode = Combo("cmbRatioMode", Entries{{"Engine RPM", "OBDII/KLN"}}, [this] { ChooseSource(); })},
  });
  pic->xAxis = {.title = "Engine RPM / Roller RPM, less 1 % for tire slip", .fixed = true, .label = [](double ratio) {
                  return FormatDecimals(ratio, 2);
                }};
  pic->emptyText = "This test has no engine RPM from this source.";
  resize(720, 420);
}

void frmHisto::Load() {
  DecideOnLiveData();
  Activate();
}

void frmHisto::Unload() {
  DecideOnLiveData();
}

void frmHisto::Activate() {
  HistoTest = Tests.Id(EngineControl->TestSelCUR());
  if (const int test = Tests.IndexOf(HistoTest); test >= 0) {
    const QSignalBlocker onlyShown(cmbRatioMode);
    cmbRatioMode->setCurrentIndex(EngineControl->Test(test, TD_histo_ch).toInt() == CH_OBD_ENGINE ? 1 : 0);
    const bool isCalculated = EngineControl->GetHisto(test) > 0 || IsRecording();
    if (!isCalculated) EngineControl->HPcalculate(test, HPC_ALL);  // a file holds no histogram
  }
  actualizar();
}

void frmHisto::actualizar() {
  constexpr int binsPerUnit = 100, lastBin = 25 * binsPerUnit;
  const int test = Tests.IndexOf(HistoTest);
  const int peak = test < 0 ? 0 : ToLong(EngineControl->GetHisto(test) * binsPerUnit);
  Plot::Curve bars{.style = Plot::Bars};
  for (int bin = 0; test >= 0 && bin <= lastBin; ++bin) {
    const float weight = EngineControl->GetHistoV(test, bin);
    if (weight <= 0) continue;
    if (bin == peak) bars.marked = int(bars.points.size());
    bars.points << QPointF(double(bin) / binsPerUnit, weight);
  }
  if (bars.points.isEmpty() || ToLong(EngineControl->GetHistoV(test, peak)) == 0) return pic->Show({});
  pic->xAxis.from = std::floor(bars.points.first().x());
  pic->xAxis.to = ToLong(bars.points.last().x() + 1);
  const double ratio = double(peak) / binsPerUnit;
  pic->Show({bars}, {{.x = ratio, .text = FormatDecimals(ratio, 2)}});
}

void frmHisto::ChooseSource() {
  if (const int test = Tests.IndexOf(HistoTest); test >= 0 && !IsRecording()) {
    EngineControl->Test(test, TD_histo_ch, cmbRatioMode->currentIndex() == 0 ? CH_ENGINE : CH_OBD_ENGINE);
    EngineControl->HPcalculate(test, HPC_ALL);
  }
  actualizar();
}

}  // namespace app
