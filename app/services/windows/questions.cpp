#include "app/services/windows/questions.h"

#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QWindow>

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
  const QWidget* owner = QApplication::activeWindow();
  if (!owner) return;
  dialog.setWindowIcon(owner->windowIcon());
  dialog.winId();
  dialog.windowHandle()->setTransientParent(owner->windowHandle());
}

void DismissQuestions(const std::function<void()>& then) {
  if (!QuestionOpen()) return then();
  platform::Timer::singleShot(20, qApp, [then] { DismissQuestions(then); });  // first: closing may ask once more
  const QPointer<QWidget> question = QApplication::activeModalWidget();
  if (auto* dialog = qobject_cast<QDialog*>(question)) return dialog->reject();
  if (question && !question->close() && question) question->hide();
}

}  // namespace app
