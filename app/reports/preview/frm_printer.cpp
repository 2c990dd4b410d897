#include "app/reports/preview/frm_printer.h"

#include <QClipboard>
#include <QMenuBar>
#include <QScreen>
#include <QWheelEvent>

#include "app/config/config.h"
#include "app/reports/export/chart_picture.h"
#include "app/reports/export/mail.h"
#include "app/reports/preview/email_panel.h"
#include "app/reports/preview/printer.h"
#include "app/reports/preview/report_options_panel.h"
#include "app/reports/reports.h"
#include "app/testfiles/testfiles.h"

namespace app {

using namespace platform;

namespace {

class WheelZoomedView : public SheetView {
 public:
  explicit WheelZoomedView(frmPrinter& window) : preview(window) {}

 private:
  void wheelEvent(QWheelEvent* event) override {
    if (event->angleDelta().y()) preview.mousewheel(event->angleDelta().y());
  }

  frmPrinter& preview;
};

void ClosePreview() {
  if (auto* preview = Loaded<frmPrinter>()) preview->close();
}

bool HasPagesToPrint() {
  if (IsRecording()) {  // the window may stay open into a run
    ShowMessage("A test is being recorded. The report can be made when it has ended.");
    return false;
  }
  if (CountReportPages() > 0) return true;
  ShowMessage("No files to print");
  ClosePreview();
  return false;
}

void ShowPreview(const QPointer<frmPrinter>& preview) {
  if (preview && preview->IsLoaded()) ShowForm(preview, !preview->isVisible());
}

}  // namespace

void PrintDynoReport(bool preview) {
  if (!HasPagesToPrint()) return;
  if (preview) {
    const QPointer<frmPrinter> window = Get<frmPrinter>();
    if (window->Compose()) ShowPreview(window);
    return;
  }
  const int shown = Loaded<frmPrinter>() ? Loaded<frmPrinter>()->current_page : 1;
  const auto compose = [shown](const QPageLayout& paper) {
    return ComposeReportPages(paper, std::min(shown, CountReportPages()), CountReportPages());
  };
  if (PrintComposed(Config.landscape, compose)) ClosePreview();
}

void PrintPage(std::function<void(Sheet&)> draw, bool preview) {
  if (preview) {
    const QPointer<frmPrinter> window = Get<frmPrinter>();
    window->ShowOwnPage(std::move(draw));
    ShowPreview(window);
  } else if (PrintComposed(false, [&draw](const QPageLayout& paper) { return ComposeOwnPage(paper, draw); })) {
    ClosePreview();
  }
}

void ShowPrinterConfig() {
  Get<frmPrinter>()->ShowOptions();
  ShowFormSafe<frmPrinter>();
}

frmPrinter::frmPrinter() : ProgramWindow("frmPrinter", "Preview", 28, Translated) {
  const auto configure = [this] {
    const QPointer<frmPrinter> self = this;
    if (ShowPrinter(Config.landscape) && self && !fraOptions->isVisible()) Compose();
  };
  const auto turnPaper = [this] {
    if (cargando) return;
    Config.landscape = !Config.landscape;
    Find<QCheckBox>("chkApaisado")->setChecked(Config.landscape);
    if (!fraOptions->isVisible()) Compose();
  };
  const auto centre = [this] {
    view_zoom = 0.8f;
    Render_Preview();
    ShowZoom();
    pic_view->horizontalScrollBar()->setValue(pic_view->horizontalScrollBar()->maximum() / 2);
    pic_view->verticalScrollBar()->setValue(0);
  };
  // clang-format off
  Menus({
      Menu("mnPrinter", "Printer", {}, {
          Entry("mnConfigure", "Configure Printer", 641, configure),
          mnApaisado = Entry("mnApaisado", "Landscape", 118, Checkable, turnPaper),
          Entry("mnConfiguration", "Configuration", [this] { ShowOptions(); }),
      }),
      Menu("mnExport", "Export Options", {}, {
          mnSavePic = Entry("mnSavePic", "Save Picture", 243, [this] { SavePicture(); }),
          mnSendEmail = Entry("mnSendEmail", "Send Report by Email", [this] { fraEmail->Open(); }),
      }),
      mnZoom = Menu("mnZoom", "Zoom: 100 %", {}, {Entry("mnCenterZoom", "Center", centre)}),
  });
  // clang-format on
  auto* bar = findChild<QMenuBar*>();
  mnClipboard =
      Entry("mnClipboard", "Copy to Clipboard", [this] { QGuiApplication::clipboard()->setImage(Page().Image()); });
  mnPrev = Entry("mnPrev", "Previous Page", 364, [this] { Turn(current_page - 1); });
  mnNext = Entry("mnNext", "Next Page", 363, [this] { Turn(current_page + 1); });
  QAction* mnImprimir = Entry("mnImprimir", "Print", 29, [this] { Print(); });
  for (QAction* entry : {mnImprimir, mnClipboard, mnPrev, mnNext}) entry->setParent(bar);
  bar->insertAction(Find<QMenu>("mnExport")->menuAction(), mnImprimir);
  bar->insertActions(mnZoom->menuAction(), {mnClipboard, mnPrev, mnNext});

  Content(Column{pic_view = Named(new WheelZoomedView(*this), "pic_view", Growing),
                 fraOptions = Named(new ReportOptionsPanel([this] { OptionsAccepted(); }), "fraOptions", Hidden),
                 lblPage = Label("lblPage", {}, Centred)});
  fraEmail = new EmailPanel(this, [this] { return Page().Image(); });
}

void frmPrinter::Load() {
  mnSendEmail->setVisible(HasMailSender());
  pic_view->setFocus();
  UpdatePageButtons();
  ShowZoom();
  resize(QSize(1290, 980).boundedTo(screen()->availableSize() - QSize(20, 50)));
}

void frmPrinter::Resize() {
  fraEmail->move(rect().center() - fraEmail->rect().center());
}

void frmPrinter::KeyDown(int& key, int) {
  if (key == keys::Escape) {
    key = 0;
    fraEmail->isVisible() ? fraEmail->hide() : void(close());
    return;
  }
  if (fraEmail->isVisible() || fraOptions->isVisible()) return;  // their fields need these keys
  switch (std::exchange(key, key == keys::F5 || (key >= keys::PageUp && key <= keys::Home) ? 0 : key)) {
    case keys::PageUp:
      return Turn(current_page - 1);
    case keys::PageDown:
      return Turn(current_page + 1);
    case keys::Home:
      current_page = 1;
      break;
    case keys::End:
      current_page = last_page;
      break;
    case keys::F5:
      break;
    default:
      return;
  }
  Compose();
}

bool frmPrinter::Compose() {
  if (!HasPagesToPrint()) return false;
  ownPage = {};
  last_page = CountReportPages();
  current_page = std::clamp(current_page, 1, last_page);
  ShowComposed(ComposeReportPages(PreviewPaper(Config.landscape), current_page, current_page));
  return true;
}

void frmPrinter::ShowOwnPage(std::function<void(Sheet&)> draw) {
  ownPage = std::move(draw);
  current_page = last_page = 1;
  fraOptions->hide();
  pic_view->show();
  ShowComposed(ComposeOwnPage(PreviewPaper(false), ownPage));
}

void frmPrinter::ShowComposed(const ComposedPages& pages) {
  pic_view->Show(pages.sheets.front());
  UpdatePageButtons();
  Render_Preview();
  TellFailures(pages);
}

void frmPrinter::UpdatePageButtons() {
  const Loading loading(this);
  const bool showsPage = !pic_view->isHidden() && !Page().Texts().isEmpty();
  for (QAction* entry : {mnSavePic, mnSendEmail, mnClipboard}) entry->setEnabled(showsPage);
  for (QAction* entry : {mnPrev, mnNext}) entry->setVisible(last_page > 1);
  mnPrev->setEnabled(showsPage && current_page > 1);
  mnNext->setEnabled(showsPage && current_page < last_page);
  mnApaisado->setChecked(Config.landscape && !ownPage);
  mnApaisado->setEnabled(!ownPage);
  lblPage->setText(QString("%1 / %2").arg(current_page).arg(last_page));
  lblPage->setVisible(showsPage && last_page > 1);
}

void frmPrinter::Turn(int page) {
  if (page < 1 || page > last_page) return;
  current_page = page;
  Compose();
}

void frmPrinter::mousewheel(int rotation) {
  constexpr float largest = 3;  // times the true size
  if (rotation > 1 && view_zoom < largest) view_zoom *= 1.1f;
  if (rotation <= 1 && view_zoom > 0.2f) view_zoom *= 0.90909f;
  if (view_zoom > 0.98f && view_zoom < 1.02f) view_zoom = 1;
  Render_Preview();
}

void frmPrinter::Render_Preview() {
  const int top = pic_view->verticalScrollBar()->value();
  pic_view->Zoom(view_zoom);
  if (top == 0) pic_view->verticalScrollBar()->setValue(0);  // a page is read from its head
  tmrUpdate.start();
}

void frmPrinter::ShowZoom() {
  tmrUpdate.stop();
  mnZoom->setTitle(QString("Zoom: %1 %").arg(int(view_zoom * 100)));
}

void frmPrinter::ShowOptions() {
  fraOptions->LoadOptionsPanel();
  fraEmail->hide();
  pic_view->hide();
  fraOptions->show();
  UpdatePageButtons();
}

void frmPrinter::OptionsAccepted() {
  fraOptions->hide();
  pic_view->show();
  pic_view->setFocus();
  UpdatePageButtons();
  if (HasTests()) Compose();
}

void frmPrinter::Print() {
  ownPage ? PrintPage(ownPage, false) : PrintDynoReport(false);
}

void frmPrinter::SavePicture() {
  const QImage picture = Page().Image();
  SavePictureAs([&picture] { return picture; });
}

}  // namespace app
