#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// A question that comes up for one thing after another, so that one answer can stand for all:
//   frmMyMsgbox question;
//   question.message = ...;
//   question.ShowModal();
//   if (question.result == frmMyMsgbox::YesToAll) ...
class frmMyMsgbox : public ProgramWindow {
 public:
  enum Answer { Yes, YesToAll, No, NoToAll, Cancel };

  frmMyMsgbox();
  void Load() override;
  void Activate() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;

  QString message;
  bool show_yes_to_all = false, show_no_to_all = false;
  int result = Yes;  // Cancel when it was closed without an answer

  std::array<QPushButton*, 5> cmdButton;
  platform::Timer Timer1{this, 0, [this] { GiveAnswer(Yes); }};  // answers after the time it is started with

 private:
  void GiveAnswer(int answer);

  QLabel* lblMessage;
  std::array<int, 4> hotKeys{'Y', 'A', 'N', 'O'};
  bool answered = false;
};

}  // namespace app
