/*
 * Draws the selected test's chart into an image and saves it as a file the operator names.
 * SaveChartPicture hands ChartPicture over uncalled, so nothing is drawn until SavePictureAs has a
 * path. The drawing borrows the engine's report view, which is reset before its options are set
 * and again after rendering.
 */
#include "app/reports/export/chart_picture.h"

#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/reports/reports.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/chart_options.h"

namespace app {

using namespace shared;

void SavePictureAs(const std::function<QImage()>& picture) {
  const QString path = AskSaveFile(LangText(texts::SaveImage), LangText(texts::ImageFileTypes), "Image", "*.png");
  if (path.isEmpty()) return;
  // The picture is drawn inside Failure as well, so an error in drawing is shown just like one in
  // saving.
  const QString error = Failure([&] { PicSave().mySavePicture(picture(), path, 70); });
  if (!error.isEmpty()) ShowMessage(error, MessageIcon::Warning, LangText(texts::SaveImage));
}

static QImage ChartPicture() {
  ResetReportView();
  const std::pair<int, QVariant> options[] = {
      {VO_HIDE_NEGATIVE, EngineControl->HideNegative()}, {VO_PRINT_MODE, int(GM_WHATEVER)},
      {VO_FILTER, EngineControl->ScalesQueue()},         {VO_BACKCOLOR, EngineControl->BackColor()},
      {VO_SHOW_PEAK_VALUES, Config.show_peak_dots},      {VO_SEL_KEY, EngineControl->SelKey()}};
  for (const auto& [option, value] : options) EngineControl->SetViewOptions(VI_REPORT, option, value);

  QImage picture(EngineControl->size(), QImage::Format_RGB32);
  picture.fill(platform::Colour(int(EngineControl->BackColor())));
  QPainter painter(&picture);
  EngineControl->Render(EngineControl->TestSelCUR(), &painter, picture.width(), picture.height(), 0);
  ResetReportView();
  return picture;
}

void SaveChartPicture() {
  // A test without samples ends here, before a file name is asked for.
  if (HasTests() && EngineControl->testsize(EngineControl->TestSelCUR()) != 0) SavePictureAs(ChartPicture);
}

}  // namespace app
