/*
 * Asks a question with up to five buttons and leaves the answer in result. Buttons, hot keys and
 * the timer all end in GiveAnswer, which records the answer and closes the window; Unload turns a
 * close without an answer into Cancel. The caller sets message and the two show flags before
 * ShowModal, as Load reads them.
 */
#include "app/services/windows/frm_my_msgbox.h"

#include "app/services/text/language.h"
#include "app/services/text/numbers.h"

namespace app {

using namespace platform;

frmMyMsgbox::frmMyMsgbox() : ProgramWindow("frmMyMsgbox", "Torvane40", {}, PlainWindow, Border::Fixed) {
  static const QStringList captions = {"&Yes", "Yes to &All", "&No", "No t&o All", "Cancel"};
  Content(Column{
      Row{Image("", "question", 32, 32), lblMessage = Label("lblMessage", "", Wrapped, Growing)},
      Gap(8),
      Row{Spring, Many(5,
                       [this](int i) {
                         return cmdButton[i] = Button(At("cmdButton", i), captions[i], [this, i] { GiveAnswer(i); });
                       })},
  });
  Give(cmdButton[Yes], Confirms);
}

void frmMyMsgbox::Load() {
  lblMessage->setText(message);
  cmdButton[YesToAll]->setVisible(show_yes_to_all);
  cmdButton[NoToAll]->setVisible(show_no_to_all);
  // One caption per button, split at '|'; when the list is empty or runs out, the English caption
  // stays.
  QString captions = LangText(texts::Answers);
  for (QPushButton* button : cmdButton) {
    if (!captions.isEmpty()) button->setText(PopToken(captions, '|'));
  }
  for (int i = 0; i < int(hotKeys.size()); ++i) {
    const QString caption = cmdButton[i]->text().toUpper();
    // "YES TO &ALL" has its '&' at 7, so mark is 8 and the key 'A'. Without '&' mark is 0 and the
    // default key stays.
    const qsizetype mark = caption.indexOf('&') + 1;
    if (mark > 0 && mark < caption.size()) hotKeys[i] = caption[mark].unicode();
  }
}

void frmMyMsgbox::Activate() {
  cmdButton[Yes]->setFocus();
}

void frmMyMsgbox::KeyDown(int& key, int) {
  const int pressed = key;
  if (pressed == platform::keys::Escape) GiveAnswer(Cancel);
  for (int i = int(hotKeys.size()) - 1; i >= 0; --i) {  // the last of equal keys counts
    if (!answered && pressed == hotKeys[i]) GiveAnswer(i);
  }
}

void frmMyMsgbox::GiveAnswer(int answer) {
  // Else the timer could still answer Yes after the user's choice.
  Timer1.stop();
  result = answer;
  answered = true;
  close();
}

void frmMyMsgbox::Unload() {
  if (!answered) result = Cancel;
}

}  // namespace app
