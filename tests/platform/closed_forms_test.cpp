/*
 * Checks that a form closed while one of its own handlers is still waiting outlives that handler
 * and is deleted afterwards. The form leads a button, a menu entry, a key, a timer and a signal to
 * one shared handler, and the test pairs each with two ways of waiting.
 */
#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "platform/forms/controls.h"
#include "platform/wait.h"

using namespace platform;

namespace {

class frmPatient : public Form {
 public:
  frmPatient() : Form("frmPatient") {
    Menus({Menu("mnFile", "File", {}, {entry = Entry("mnWait", "Wait", [] { handler(); })})});
    Content(Column{button = Button("cmdWait", "Wait", [] { handler(); })});
    connect(this, &QWidget::windowTitleChanged, this, [] { handler(); });
  }
  void KeyDown(int& key, int) override {
    // Sets the key to 0, which marks it as used, and does nothing for a key that is 0 already.
    if (std::exchange(key, 0) != 0) handler();
  }

  // Replaced in each round by a lambda that refers to that round's locals, so it must not be
  // called after the round.
  static inline std::function<void()> handler;
  QAction* entry;
  QPushButton* button;
  Timer timer{this, 1, [] { handler(); }};
};

}  // namespace

TEST(ClosedForms, OutlastEveryHandlerThatWaits) {
  const std::map<std::string, std::function<void(frmPatient*)>> handlers = {
      {"control", [](frmPatient* window) { window->button->click(); }},
      {"menu", [](frmPatient* window) { window->entry->trigger(); }},
      {"key", [](frmPatient* window) { QTest::keyPress(window, Qt::Key_F5); }},
      {"timer", [](frmPatient* window) { window->timer.start(); }},
      {"signal", [](frmPatient* window) { window->setWindowTitle("Other"); }},
  };
  const std::map<std::string, std::function<void()>> waits = {
      {"wait", [] { Wait(0.03); }},
      {"question",
       [] {
         Form question("frmQuestion");
         // Closes the question from inside its own modal loop; otherwise ShowModal would not
         // return.
         Timer::singleShot(30, &question, [&question] { question.close(); });
         question.ShowModal();
       }},
  };
  for (const auto& handler : handlers) {
    for (const auto& wait : waits) {
      SCOPED_TRACE(handler.first + ", " + wait.first);
      const QPointer<frmPatient> window = Get<frmPatient>();
      window->show();
      bool hasOutlasted = false;
      frmPatient::handler = [&] {
        // Fires as soon as the wait below runs events, so the form closes in the middle of its
        // handler.
        QTimer::singleShot(0, window, &QWidget::close);
        wait.second();
        // The form must be closed but not yet deleted; the QPointer would be null if it were gone.
        hasOutlasted = window && !window->IsLoaded();
      };
      QTimer::singleShot(0, qApp, [&] { handler.second(window); });
      EXPECT_TRUE(WaitUntil([&] { return !window; }, 10));
      EXPECT_TRUE(hasOutlasted);
    }
  }
}
