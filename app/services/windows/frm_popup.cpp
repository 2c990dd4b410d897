/*
 * Shows results in a frameless window that the user can grab for a while to move, size or maximise
 * it. A click gives it a frame and starts tmrHide; EndGrab takes the frame away again. Resize fits
 * the text, then stores the new width while grabbed or puts the window back into the screen's
 * lower right corner otherwise. A change to or from maximised during a grab goes through
 * ChangeMode, which switches PopupWindowPct between 100 and 30.
 */
#include "app/services/windows/frm_popup.h"

#include <QScopedValueRollback>

#include "app/services/program.h"
#include "app/services/text/numbers.h"
#include "app/services/windows/window_placement.h"

namespace app {

using namespace platform;

int16_t PopupWindowPct = 30;

static QSizeF ScreenTwips(const QWidget* window) {
  return QSizeF(window->screen()->size()) * twipsPerPixel;
}

frmPopup::frmPopup() : ProgramWindow("frmPopup", "Results", "*", EscCloses | BenchKeys, Border::None) {
  BackColour(this, 0);
  lblPopup = Label("lblPopup", "", Fore{0x00FF00}, Centred);
  lblPopup->setParent(this);
  // The label covers the window, which would otherwise not get the mouse presses that start a
  // grab.
  lblPopup->setAttribute(Qt::WA_TransparentForMouseEvents);
}

void frmPopup::Load() {
  if (PopupWindowPct < 100) return;
  BorderStyle(Border::Sizable);  // its size comes back too
  RestoreWindowPlacement(this);
  BorderStyle(Border::None);
  wasMaximised = WindowState(this) == 2;
}

void frmPopup::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  if (!tmrHide.isActive()) {
    BorderStyle(Border::Sizable);
    setWindowTitle("Click here to drag this message");
  }
  // Starts the time anew at a further click, so the grab lasts from the latest one.
  tmrHide.start();
}

void frmPopup::mouseMoveEvent(QMouseEvent* event) {
  const QPointF at = event->position() * twipsPerPixel;
  if (event->buttons() & Qt::LeftButton && at.x() < 1000 && at.y() < 1000) WindowState(this, 2);
}

void frmPopup::EndGrab() {
  tmrHide.stop();
  BorderStyle(Border::None);
  setWindowTitle({});
}

// In which the text fits without a broken line.
static QFont LargestFont(QFont font, const QString& text, QSize room) {
  // Halves the range between a size taken to fit and one taken as too large: with room 100 high it
  // tries 54, then 77 or 31. The result is at least 8, even if that does not fit.
  int fits = 8, tooLarge = room.height();
  while (tooLarge - fits > 1) {
    const int size = (fits + tooLarge) / 2;
    font.setPointSize(size);
    const QSize needed = QFontMetrics(font).size(0, text);
    (needed.width() <= room.width() && needed.height() <= room.height() ? fits : tooLarge) = size;
  }
  font.setPointSize(fits);
  return font;
}

void frmPopup::Resize() {
  const QRectF place = TwipRect(this);
  if (changing || place.width() < 1000 || place.height() < 1000) return;

  // 9000 twips give 30 points; 24000 give 80, raised to 100. It counts while there is no text,
  // since LargestFont sets its own size.
  double size = std::max(24.0, std::max(place.width(), place.height()) / 300);
  if (size > 65) size = int(size / 4) * 5;
  QFont font = lblPopup->font();
  font.setPointSizeF(size);
  lblPopup->setFont(lblPopup->text().isEmpty() ? font : LargestFont(font, lblPopup->text(), this->size() * 0.96));
  lblPopup->setGeometry(rect());

  const QSizeF screen = ScreenTwips(this);
  const bool grabbed = tmrHide.isActive();
  if (PopupWindowPct < 100 && grabbed) {
    PopupWindowPct = std::clamp<int16_t>(ToInteger(place.width() / screen.width() * 100), 20, 90);
  } else if (PopupWindowPct < 100) {
    // bottomRight lies one pixel inside the edge: a 1920 x 1080 screen at the origin gives (1919,
    // 1079).
    const QPoint corner = this->screen()->geometry().bottomRight() + QPoint(1, 1);
    move(corner - QPoint(frameGeometry().width(), frameGeometry().height()));
  }
  const bool maximised = WindowState(this) == 2;
  // Stores the new state even when it returns, so the next call compares with the current one.
  if (std::exchange(wasMaximised, maximised) == maximised || !grabbed) return;
  ChangeMode(maximised);
  // The calls during ChangeMode were ignored, so the text is fitted here. This does not repeat:
  // the state is now equal and the grab over.
  Resize();
}

void frmPopup::ChangeMode(bool maximised) {
  const QScopedValueRollback once(changing, true);  // it moves and sizes the window itself
  PopupWindowPct = maximised ? 100 : 30;
  if (maximised) {
    SaveWindowPlacement(this);
  } else {
    const QSizeF screen = ScreenTwips(this);
    const QRectF main = MainWindow.window ? TwipRect(MainWindow.window) : QRectF(QPointF(), screen);
    WindowState(this, 0);
    TwipRect(this, QRectF(main.width() * 0.7, main.height() * 0.7, screen.width() * 0.3, screen.height() * 0.3));
  }
  EndGrab();
}

void frmPopup::Unload() {
  tmrHide.stop();
}

}  // namespace app
