#include "app/services/windows/text_question.h"

#include "app/services/text/language.h"
#include "app/services/windows/frm_text_question.h"
#include "app/services/windows/nobody_there.h"
#include "platform/places.h"

namespace app {

using namespace platform;

frmTextQuestion::frmTextQuestion(const TextQuestion& question)
    : ProgramWindow("frmTextQuestion", question.title.isEmpty() ? ProgramName() : question.title, {}, Translated,
                    Border::Fixed) {
  const auto confirm = [this] {
    answer = txtAnswer->text();
    close();
  };
  const QString cancel = LangText(texts::Answers).section('|', 4, 4);  // the last of the answers to a question
  Content(Column{
      Label("lblPrompt", question.prompt, Wrapped, Width{360}),
      txtAnswer = Text("txtAnswer"),
      ButtonRow{Button("cmdOk", "OK", 79, Confirms, confirm),
                Button("cmdCancel", cancel.isEmpty() ? "Cancel" : cancel, Cancels, [this] { close(); })},
  });
  if (question.secret) txtAnswer->setEchoMode(QLineEdit::Password);
  txtAnswer->setText(question.proposal);
  txtAnswer->selectAll();
  txtAnswer->setFocus();
}

static TextAnswers* textAnswers = nullptr;

TextAnswers::TextAnswers(Answerer answer) : answer(std::move(answer)), previous(textAnswers) {
  textAnswers = this;
}

TextAnswers::~TextAnswers() {
  textAnswers = previous;
}

std::optional<QString> AskText(const QString& prompt, const QString& title, const QString& proposal) {
  return AskText(TextQuestion{prompt, title, proposal});
}

std::optional<QString> AskText(const TextQuestion& question) {
  if (textAnswers) {
    textAnswers->asked.push_back(question);
    return textAnswers->answer(question);
  }
  if (IsNobodyThere()) return std::nullopt;
  frmTextQuestion window(question);
  window.ShowModal();
  return window.answer;
}

}  // namespace app
