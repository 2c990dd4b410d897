#pragma once

#include <QString>
#include <functional>
#include <vector>

namespace app {

enum class MessageIcon { None, Information, Question, Warning, Critical };
enum class Buttons { Ok, OkCancel, YesNo, YesNoCancel, AbortRetryIgnore };
enum class Answer { Ok, Yes, No, Cancel, Abort, Retry, Ignore };

struct Message {
  QString text;
  MessageIcon icon;
  QString title;
  Buttons buttons = Buttons::Ok;
  bool destroys = false;  // Enter then answers No, or Cancel
};

// Every message box of the program. Without a title it bears the program's name. A question that is closed without an
// answer counts as Cancel, or as No or Abort where there is no Cancel.
Answer Ask(const Message& message);

void ShowMessage(const QString& text, MessageIcon icon = MessageIcon::Information, const QString& title = {});
bool AskYesNo(const QString& text, MessageIcon icon = MessageIcon::Question, const QString& title = {});
bool AskBeforeDestroying(const QString& text, const QString& title = {});  // Yes or No; Enter answers No
bool AskOkCancel(const QString& text, MessageIcon icon = MessageIcon::Question, const QString& title = {});
Answer AskYesNoCancel(const QString& text, MessageIcon icon = MessageIcon::Question, const QString& title = {});

// Answers in place of the operator while it lives; what was shown is kept. For tests, and for when the display is lost.
// Without it a box that nobody can see (no screen) is closed without an answer, so that it never blocks.
class MessageAnswers {
 public:
  explicit MessageAnswers(Answer answer = Answer::Yes) : MessageAnswers([answer](const Message&) { return answer; }) {}
  explicit MessageAnswers(std::function<Answer(const Message&)> answer);
  ~MessageAnswers();
  MessageAnswers(const MessageAnswers&) = delete;

  std::vector<Message> shown;

 private:
  friend Answer Ask(const Message& message);
  std::function<Answer(const Message&)> answer;
  MessageAnswers* previous;
};

}  // namespace app
