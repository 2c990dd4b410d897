/*
 * Gives tests the hands of a user: it finds fields, buttons, lists and menu entries by name and
 * works them with key presses, clicks and signals. Modal windows block their opener, so Within
 * runs the work from a timer while the window is up. Connected starts the whole program on its
 * bench and waits for the link before each test, and RecordPull makes a run and answers the true
 * power to compare with.
 */
#pragma once

#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "app/configwindows/configwindows.h"
#include "platform/text.h"
#include "shared/config_exchange.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/app/mainwindow/whole_program.h"
#include "tests/support/looks.h"
#include "tests/support/picture.h"

// Works the windows of the whole program as a technician does.
namespace technician {

using hands::Reach;
using hands::Shown;
using platform::Form;

// `work` runs in the modal window that `open` brings up. What it leaves open is closed.
inline void Within(const char* name, const std::function<void()>& open, const std::function<void(Form&)>& work) {
  // open() blocks while the modal window runs its own event loop, and the timer fires inside that
  // loop. The exchange lets the work run once, even though the timer goes on firing while the work
  // waits for something.
  bool wasThere = false;
  platform::Timer watch(20, [&] {
    // A guarded pointer, because the work may close the window and have it deleted before the last
    // line here.
    const QPointer<Form> window = platform::LoadedForm(name);
    if (!window || !window->isVisible() || std::exchange(wasThere, true)) return;
    window->activateWindow();
    platform::WaitUntil([&] { return window->isActiveWindow(); }, 2);
    work(*window);
    if (window) window->close();
  });
  watch.start();
  open();
  EXPECT_TRUE(wasThere) << name;
}

// Sends real key presses and not setText, so the field reacts as it does to a user. Pending events
// run first, so that handling of the new focus cannot disturb the selection.
inline void Replace(QLineEdit* field, const QString& text) {
  field->window()->activateWindow();
  field->setFocus();
  platform::RunEvents();
  field->selectAll();
  QTest::keyClick(field, Qt::Key_Backspace);
  QTest::keyClicks(field, text);
}
inline void Type(Form& window, const QString& name, const QString& text) {
  auto* field = Reach<QLineEdit>(window, name);
  Replace(field, text);
  // Losing the focus ends the edit, which is when QLineEdit reports editingFinished.
  field->clearFocus();
}
inline void Click(Form& window, const QString& name) {
  Reach<QAbstractButton>(window, name)->click();
}
inline void Pick(Form& window, const QString& name, const QString& start) {
  auto* list = Reach<QComboBox>(window, name);
  const int index = list->findText(start, Qt::MatchStartsWith);
  ASSERT_GE(index, 0) << start.toStdString();
  list->setCurrentIndex(index);
  // setCurrentIndex does not emit activated, which Qt keeps for choices by the user.
  Q_EMIT list->activated(index);
}
inline void Choose(Form& window, const QString& entry) {
  ASSERT_TRUE(window.Find<QAction>(entry)->isEnabled()) << entry.toStdString();
  window.Find<QAction>(entry)->trigger();
}
inline void TypeCell(Form& window, const QString& table, int row, int col, const QString& text) {
  auto* grid = Reach<platform::FlexGrid>(window, table);
  // Goes to another row first, so that the next call is a real change of cell. Row 1 is reached
  // from row 2, all others from row 1.
  grid->Current(row == 1 ? 2 : 1, col);
  grid->Current(row, col);
  auto* editor = grid->findChild<QLineEdit*>();
  ASSERT_TRUE(editor->isVisible());
  Replace(editor, text);
  QTest::keyClick(editor, Qt::Key_Return);
}
// Without the key the answer is "missing", which tells it apart from a stored empty value. Blanks
// at both ends are dropped.
inline std::string Stored(const QString& section, const QString& key) {
  return platform::Settings().Get(app::settingsOwner, section, key, "missing").trimmed().toStdString();
}

// The program on a bench that is set up and connected.
struct Connected : testing::Test {
  void SetUp() override {
    platform::ApplyLooks(*qApp);
    program.Start();
    ASSERT_TRUE(program.AwaitConnection());
  }
  void Configure(const std::function<void(Form&)>& work) {
    Within(
        "frmConfiguration", [this] { program.Choose("mnConfiguracion"); }, work);
  }
  void EditChannels(const std::function<void(Form&)>& work) {
    Within(
        "frmChannelConf", [this] { program.Choose("mnConfigurarCanales"); }, work);
  }

  // Agrees to every question and confirms everything else. A test that needs No puts its own
  // MessageAnswers in front.
  app::MessageAnswers messages{[](const app::Message& message) {
    return message.buttons == app::Buttons::YesNo ? app::Answer::Yes : app::Answer::Ok;
  }};
  WholeProgram program;
  QTemporaryDir folder;
};

// One pull between presses of Start. Answers the highest power that the tyres really gave, smoothed as the curves are.
inline double RecordPull(WholeProgram& program) {
  program.Press(Qt::Key_F5);
  program.Pass(0.6);
  program.Press(Qt::Key_F5);
  EXPECT_TRUE(program.AwaitState(shared::WM_RECORD, 2));
  program.bench.driver.Pull();
  std::vector<double> watts;
  // Samples the true power while Pass keeps the events running.
  platform::Timer sampler(20, [&] { watts.push_back(program.bench.Now().wheelPower); });
  sampler.start();
  program.Pass(17);
  sampler.stop();
  program.Press(Qt::Key_F5);
  double highest = 0;
  // Leaves out the first 50 samples and takes the highest mean of 25 in a row. With fewer than 76
  // samples the answer is 0.
  for (size_t i = 50; i + 25 < watts.size(); ++i) {
    highest = std::max(highest, std::accumulate(&watts[i], &watts[i + 25], 0.0) / 25);
  }
  return highest;
}

}  // namespace technician
