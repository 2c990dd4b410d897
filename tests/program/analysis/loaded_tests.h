/*
 * Gives the analysis tests a main window that already holds two runs, with helpers to type, click,
 * open forms and read samples. AddRun puts a new run at index 0, so Weak, added first, ends up as
 * test 1. The clock is held, so time passes only when a test runs it.
 */
#pragma once

#include <QTest>

#include "platform/timer.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/app/mainwindow/opened_window.h"
#include "tests/support/looks.h"

namespace app {

using namespace shared;

using hands::ClickCell;

inline void TypeInto(platform::Form* window, const QString& name, const QString& text) {
  auto* box = window->Find<QLineEdit>(name);
  window->activateWindow();
  platform::RunEvents();
  box->setFocus();
  box->selectAll();
  QTest::keyClicks(box, text);
}

inline void ClickButton(platform::Form* window, const QString& name) {
  window->Find<QAbstractButton>(name)->click();
}

// The main window with two runs: "Strong" is test 0 and has half as much power again as "Weak".
class LoadedTests : public OpenedWindow {
 protected:
  LoadedTests() {
    Config.ManageFolders = 0;
    AddRun("Weak");
    AddRun("Strong", 1.5);
    // Weak starts with an empty mark, so a "*" found there later comes from the test's own change.
    Tests.Text(1, column::Mark, {});
    window.activateWindow();
    platform::RunEvents();
  }

  static float Sample(int test, int key, int at) {
    return EngineControl->DataMatrix(test, at, EngineControl->FindCh(test, key));
  }
  // Sample 0 is left out, so comparisons of two results say nothing about it.
  static std::vector<float> Samples(int test, int key) {
    std::vector<float> samples;
    for (int at = 1; at < EngineControl->testsize(test); ++at) samples.push_back(Sample(test, key, at));
    return samples;
  }
  static double Power(int test) { return Tests.Number(test, column::PeakPower); }
  platform::Form* Open(const char* command, const char* name) {
    Press(command);
    platform::RunEvents();
    return platform::LoadedForm(name);
  }

  const platform::HeldClock clock;
  MessageAnswers messages;
};

}  // namespace app
