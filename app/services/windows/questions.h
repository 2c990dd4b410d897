#pragma once

#include <QWidget>

// A run makes a new test 0, and every other test gets another number. So none starts while the operator is being asked:
// Start does nothing then, wherever it was pressed, and an automatic start calls its run off. A recording still ends.
namespace app {

// A message box, a file dialog or a modal window is open, or runs are held off.
bool QuestionOpen();

// For work on tests that runs events without being any of these. A window that stays open holds a TestId instead.
class HoldOffRuns {
 public:
  HoldOffRuns();
  ~HoldOffRuns();
  HoldOffRuns(const HoldOffRuns&) = delete;
};

// Keeps a dialog above the active window without making it its child: that window may close and be deleted meanwhile.
void ShowOverActiveWindow(QWidget& dialog);

// Closes one question after the other, unanswered, and goes on when those who asked have returned.
void DismissQuestions(const std::function<void()>& then);

}  // namespace app
