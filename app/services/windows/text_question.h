#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <vector>

namespace app {

struct TextQuestion {
  QString prompt;
  QString title = {};     // without one it bears the program's name
  QString proposal = {};  // stands in the field, selected
  bool secret = false;    // what is typed is not shown
};

// Asks for one line of text. Nothing when the operator cancels: AskText(...).value_or("") where that is an empty
// answer.
std::optional<QString> AskText(const QString& prompt, const QString& title = {}, const QString& proposal = {});
std::optional<QString> AskText(const TextQuestion& question);

// Answers in place of the operator while it lives, and keeps what was asked. For tests: without it a question that
// nobody can see is cancelled.
class TextAnswers {
 public:
  using Answerer = std::function<std::optional<QString>(const TextQuestion&)>;
  explicit TextAnswers(const QString& text) : TextAnswers(Answerer([text](const TextQuestion&) { return text; })) {}
  explicit TextAnswers(Answerer answer);
  ~TextAnswers();
  TextAnswers(const TextAnswers&) = delete;

  std::vector<TextQuestion> asked;

 private:
  friend std::optional<QString> AskText(const TextQuestion& question);
  Answerer answer;
  TextAnswers* previous;
};

}  // namespace app
