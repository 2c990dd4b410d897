/*
 * Holds a one-line text box and an optional answer, so that no answer differs from an empty one.
 */
#pragma once

#include "app/services/windows/program_window.h"
#include "app/services/windows/text_question.h"

namespace app {

// The window of AskText.
class frmTextQuestion : public ProgramWindow {
 public:
  explicit frmTextQuestion(const TextQuestion& question);

  std::optional<QString> answer;

 private:
  QLineEdit* txtAnswer;
};

}  // namespace app
