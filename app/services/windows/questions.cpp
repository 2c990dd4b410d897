#include "app/services/windows/questions.h"

#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include "platform/forms/form.h"
#include "platform/timer.h"

namespace app {

static int runHolds = 0;

HoldOffRuns::HoldOffRuns() {
  ++runHolds;
}
HoldOffRuns::~HoldOffRuns() {
  --runHolds;
}

bool QuestionOpen() {
  return runHolds > 0 || QApplication::activeModalWidget();
}

void ShowOverActiveWindow(QWidget& dialog) {
  const QWidget* owner = platform::FrontWindow();
  if (!owner) return;
  dialog.setWindowIcon(owner->windowIcon());
  dialog.winId();
  platform::SetOwner(dialog.windowHandle(), owner->windowHandle());
}

void DismissQuestions(const std::function<void()>& then) {
  // Not at once: the window is gone before the loop that waits for it has ended.
  if (!QuestionOpen()) return QTimer::singleShot(0, qApp, then);
  platform::Timer::singleShot(50, qApp, [then] { DismissQuestions(then); });  // first: closing may ask once more
  const QPointer<QWidget> question = QApplication::activeModalWidget();
  if (auto* dialog = qobject_cast<QDialog*>(question)) return dialog->reject();
  if (question && !question->close() && question) question->hide();
}

}  // namespace app
