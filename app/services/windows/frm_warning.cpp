/*
 * Shows a large warning, a full-screen picture or a bar code box in one window, which Timer1
 * closes after a time. ShowWarning and ShowImage load the window first, then set their own time
 * and content; a picture that can't be read ends as a warning. ShowBarCode stops that timer and
 * lets Timer2 look at the typed text once a second. timer0 serves callers that want to show or
 * close a warning with a short delay.
 */
#include "app/services/windows/frm_warning.h"

#include <QImageReader>

#include "app/services/hooks.h"
#include "app/services/settings/settings.h"
#include "app/services/text/language.h"
#include "app/services/text/texts.h"
#include "app/services/windows/messages.h"
#include "platform/places.h"
#include "platform/wait.h"

namespace app {

using namespace platform;

int16_t DoNotShowRollersBlocked = 0;
QString DefaultFolder;

constexpr int red = 0x0000FF, white = 0xFFFFFF;
constexpr double largeText = 36;

frmWarning::frmWarning() : ProgramWindow("frmWarning", "Form1", {}, EscCloses | BenchKeys, Border::None) {
  BackColour(this, red);
  Content(Column{
      Row{Spring, Button("lblClose", "X", Width{32}, [this] { close(); })},
      lblWarning = Label("lblWarning", "", Fore{white}, FontSize{largeText}, Bold, Centred, Wrapped, Growing),
      chkDoNotShow =
          Check("chkDoNotShow", "Do Not Show This Message Again", Fore{white}, Hidden, [this] { DoNotShowAgain(); }),
      Row{Spring, txtBarcode = Text("txtBarcode", FontSize{20}, Chars{24}, Hidden), Spring},
  });
}

void frmWarning::Load() {
  FitText();
  Timer1.start();  // it was opened for nothing
}

// As large as its text needs, as long as the bench can be seen beside it. Then the letters give way.
void frmWarning::FitText() {
  const QRect desk = screen()->availableGeometry();
  const QSize most = desk.size() * 0.7;
  QSize size = QSize(760, 320).boundedTo(most);
  double points = largeText;
  const auto isCutOff = [&] {
    // The font must be set and the layout's stored sizes dropped before measuring, or the previous
    // turn's sizes would be compared.
    Give(lblWarning, FontSize{points});
    layout()->invalidate();
    return layout()->totalMinimumSize().width() > size.width() ||
           layout()->totalHeightForWidth(size.width()) > size.height();
  };
  while (isCutOff() && points > 8) {
    // The window first grows by a tenth per turn, 760 to 836 wide, up to 70 percent of the desk;
    // after that the letters lose a point per turn, down to 8.
    if (size == most) --points;
    size = (size * 1.1).boundedTo(most);
  }
  // After a picture the window may still fill the screen; it then keeps that size.
  if (isMaximized()) return;
  resize(size);
  move(desk.center() - rect().center());
}

void frmWarning::ShowWarning(const QString& text) {
  setAttribute(Qt::WA_ShowWithoutActivating);  // the driver's keys stay with the run
  // Comes before the timer is set: Load starts Timer1 with 3 seconds, which would replace the 10
  // seconds below.
  EnsureLoaded();
  chkDoNotShow->setVisible(show_close_option);
  lblWarning->show();
  lblWarning->setText(QString(text).remove('\r'));
  // Must be empty before Resize, which would otherwise draw the last picture behind the text.
  picture = {};
  FitText();
  Resize();
  BackColour(this, red);
  Timer1.start(10000);
  show();
  Topmost(true);
  RunEvents();
}

void frmWarning::ShowImage(const QString& file) {
  EnsureLoaded();
  lblWarning->hide();
  BackColour(this, white);
  WindowState(this, 2);
  Timer1.start(30000);
  QImageReader reader(FindPath(DefaultFolder + file));
  reader.setAutoTransform(true);
  picture = QPixmap::fromImage(reader.read());
  if (picture.isNull()) return ShowWarning(reader.errorString() + "\n" + file);  // no box: a script goes on with it
  Resize();
  show();
  RunEvents();
}

void frmWarning::Resize() {
  Background().Clear();
  if (picture.isNull()) return;
  // A 4000 x 3000 picture in a 1920 x 1080 window becomes 1440 x 1080, with 240 pixels free on
  // either side.
  const QSizeF size = picture.size().scaled(this->size(), Qt::KeepAspectRatio);
  Background().unit = Surface::Unit::Pixels;
  Background().Picture(picture, (width() - size.width()) / 2, (height() - size.height()) / 2, size.width(),
                       size.height());
}

void frmWarning::ShowBarCode() {
  // Unlike a warning, this needs the keyboard: the code is typed into the box.
  setAttribute(Qt::WA_ShowWithoutActivating, false);
  lengthBefore = 0;
  txtBarcode->clear();
  txtBarcode->show();
  FitText();
  txtBarcode->setFocus();
  Timer1.stop();  // it waits for the code
  Timer2.start();
}

// A scanner types fast: the code is complete when nothing came for a second.
void frmWarning::PollBarCode() {
  const qsizetype length = txtBarcode->text().size();
  // An empty box matches neither branch, so the wait goes on until something is typed.
  if (length > lengthBefore) {
    lengthBefore = length;
  } else if (lengthBefore > 0) {
    hooks::NameNextTest(txtBarcode->text());
    barcode_read = true;
  }
}

void frmWarning::ShowOrClose() {
  // Makes it a single shot; the timer would otherwise fire again after 100 ms.
  timer0.stop();
  if (show_warning_code < 1)
    close();
  else
    ShowWarning(LangText(show_warning_code));
}

void frmWarning::DoNotShowAgain() {
  // A change of the box while it is hidden doesn't come from the user and must not turn the
  // warning off.
  if (!chkDoNotShow->isVisible()) return;
  DoNotShowRollersBlocked = 1;
  hooks::StoreSetting("enables/do_not_show_rollers_blocked");
  close();
}

bool TellsOfEmergencyStop() {
  const auto* window = Loaded<frmWarning>();
  return window && window->show_warning_code == texts::EmergencyStop;
}

}  // namespace app
