/*
 * Puts questions and messages to the user and turns the button pressed into an Answer. The short
 * functions at the end all go through Ask, which tries three ways in order: a registered
 * MessageAnswers replies in the user's place, an unattended program logs the text and takes a
 * cautious answer, and otherwise a message box opens. MessageAnswers objects form a stack through
 * previous, so they must be destroyed in the reverse order of their creation.
 */
#include "app/services/windows/messages.h"

#include <QApplication>
#include <QMessageBox>

#include "app/services/windows/nobody_there.h"
#include "app/services/windows/questions.h"
#include "platform/places.h"

namespace app {

static MessageAnswers* messageAnswers = nullptr;

MessageAnswers::MessageAnswers(std::function<Answer(const Message&)> answer)
    : answer(std::move(answer)), previous(messageAnswers) {
  messageAnswers = this;
}

MessageAnswers::~MessageAnswers() {
  messageAnswers = previous;
}

// The answer that goes ahead with nothing: No for YesNo, Abort for AbortRetryIgnore. A plain Ok
// has no other choice.
static Answer Unanswered(Buttons buttons) {
  switch (buttons) {
    case Buttons::Ok:
      return Answer::Ok;
    case Buttons::YesNo:
      return Answer::No;
    case Buttons::AbortRetryIgnore:
      return Answer::Abort;
    default:
      return Answer::Cancel;
  }
}

Answer Ask(const Message& message) {
  // Lives until Ask returns, so it covers the whole time the box is open.
  const HoldOffRuns asking;
  if (messageAnswers) {
    messageAnswers->shown.push_back(message);
    // The message is recorded before the callback runs, which can thus find it in shown. One with
    // a lone OK is answered without the callback.
    return message.buttons == Buttons::Ok ? Answer::Ok : messageAnswers->answer(message);
  }
  if (IsNobodyThere()) {
    qInfo("message: %s", qPrintable(message.text));
    return Unanswered(message.buttons);
  }

  static const std::map<MessageIcon, QMessageBox::Icon> icons = {{MessageIcon::None, QMessageBox::NoIcon},
                                                                 {MessageIcon::Information, QMessageBox::Information},
                                                                 {MessageIcon::Question, QMessageBox::Question},
                                                                 {MessageIcon::Warning, QMessageBox::Warning},
                                                                 {MessageIcon::Critical, QMessageBox::Critical}};
  static const std::map<Buttons, QMessageBox::StandardButtons> buttons = {
      {Buttons::Ok, QMessageBox::Ok},
      {Buttons::OkCancel, QMessageBox::Ok | QMessageBox::Cancel},
      {Buttons::YesNo, QMessageBox::Yes | QMessageBox::No},
      {Buttons::YesNoCancel, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel},
      {Buttons::AbortRetryIgnore, QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore}};
  // at() throws for a value missing from the maps, so a new icon or button set needs an entry
  // there.
  QMessageBox box(icons.at(message.icon), message.title.isEmpty() ? platform::ProgramName() : message.title,
                  message.text, buttons.at(message.buttons));
  ShowOverActiveWindow(box);
  // Else text with tags in it, such as a file name with <b>, could be shown as formatted text.
  box.setTextFormat(Qt::PlainText);
  // Enter must not confirm a loss: No is the default or, in a box without it, Cancel.
  if (message.destroys) box.setDefaultButton(box.button(QMessageBox::No) ? QMessageBox::No : QMessageBox::Cancel);
  switch (box.exec()) {
    case QMessageBox::Ok:
      return Answer::Ok;
    case QMessageBox::Yes:
      return Answer::Yes;
    case QMessageBox::No:
      return Answer::No;
    case QMessageBox::Retry:
      return Answer::Retry;
    case QMessageBox::Ignore:
      return Answer::Ignore;
    // Takes in Cancel, Abort and a box closed without a button: for AbortRetryIgnore that gives
    // Abort, for YesNo it gives No.
    default:
      return Unanswered(message.buttons);
  }
}

void ShowMessage(const QString& text, MessageIcon icon, const QString& title) {
  Ask({text, icon, title});
}

bool AskYesNo(const QString& text, MessageIcon icon, const QString& title) {
  return Ask({text, icon, title, Buttons::YesNo}) == Answer::Yes;
}

bool AskBeforeDestroying(const QString& text, const QString& title) {
  return Ask({text, MessageIcon::Question, title, Buttons::YesNo, true}) == Answer::Yes;
}

bool AskOkCancel(const QString& text, MessageIcon icon, const QString& title) {
  const Answer answer = Ask({text, icon, title, Buttons::OkCancel});
  // Yes counts as agreement too, since a MessageAnswers callback may return it even for OK and
  // Cancel.
  return answer == Answer::Ok || answer == Answer::Yes;
}

Answer AskYesNoCancel(const QString& text, MessageIcon icon, const QString& title) {
  return Ask({text, icon, title, Buttons::YesNoCancel});
}

}  // namespace app
