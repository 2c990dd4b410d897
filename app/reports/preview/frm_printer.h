#pragma once

#include "app/reports/page/dyno_report.h"
#include "app/services/services.h"

namespace app {

class EmailPanel;
class ReportOptionsPanel;

// The print preview: one page of the report, and all that can be done with it.
class frmPrinter : public ProgramWindow {
 public:
  frmPrinter();

  int current_page = 1, last_page = 1;
  float view_zoom = 1;  // 1 shows the paper in its true size

  const platform::Sheet& Page() const { return pic_view->Shown(); }
  bool Compose();  // the current page of the dyno report; without one that is told, and the window closes
  void ShowOwnPage(std::function<void(platform::Sheet&)> draw);
  void ShowOptions();
  void mousewheel(int rotation);

  void Load() override;
  void Resize() override;
  void KeyDown(int& key, int shift) override;

 private:
  void ShowComposed(const ComposedPages& pages);
  void UpdatePageButtons();
  void Turn(int page);
  void Render_Preview();
  void ShowZoom();
  void OptionsAccepted();
  void Print();
  void SavePicture();

  std::function<void(platform::Sheet&)> ownPage;  // what Print prints instead of the dyno report
  platform::SheetView* pic_view;
  ReportOptionsPanel* fraOptions;
  EmailPanel* fraEmail;
  QAction *mnApaisado, *mnPrev, *mnNext, *mnSavePic, *mnSendEmail, *mnClipboard;
  QMenu* mnZoom;
  QLabel* lblPage;
  platform::Timer tmrUpdate{this, 500, [this] { ShowZoom(); }};
};

}  // namespace app
