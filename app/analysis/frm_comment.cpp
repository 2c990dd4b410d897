/*
 * Edits the comments of a test in a large box, on behalf of a smaller box that belongs to the
 * caller. ShowComment links the two and loads the text, and Accept writes it back. Meanwhile new
 * stored text can arrive through UpdateComments, which merges it with what has been typed by
 * comparing both with the last text given.
 */
#include "app/analysis/frm_comment.h"

#include <QMimeData>

#include "app/analysis/analysis.h"
#include "app/config/config.h"
#include "app/testfiles/testfiles.h"

namespace app {

using namespace platform;

// "|" parts the lines of a stored comment.
static QString AsComment(QString text) {
  // Replaces one character by one, the broken bar, so the length stays the same and KeyPress can
  // take the first character of the result.
  return text.replace('|', QChar(0xA6));
}

class CommentBox : public QPlainTextEdit {
  // Pasted and dropped text does not come through KeyPress, so its bars are replaced here. Only
  // the plain text is taken, without formatting.
  void insertFromMimeData(const QMimeData* source) override { insertPlainText(AsComment(source->text())); }
  QSize sizeHint() const override { return {440, 240}; }
};

frmComment::frmComment() : ProgramWindow("frmComment", "Comments", 143, Translated | Placed | EscCloses) {
  Content(Column{
      txtComentarios = Named(new CommentBox, "txtComentarios"),
      ButtonRow{Button("cmdOK", "&Ok", Confirms, [this] { Accept(); }),
                Button("cmdCancel", "Cancel", Cancels, [this] { close(); })},
  });
  txtComentarios->setTabChangesFocus(true);
}

void frmComment::Load() {
  DecideOnLiveData();
}

void frmComment::Unload() {
  DecideOnLiveData();
}

void frmComment::KeyPress(int& character) {
  character = AsComment(QChar(character))[0].unicode();
}

void frmComment::UpdateComments() {
  if (const auto* memo = qobject_cast<QPlainTextEdit*>(txtRetorno)) return UpdateComments(memo->toPlainText());
  const auto* line = qobject_cast<QLineEdit*>(txtRetorno);
  UpdateComments(line ? line->text() : QString());
}

void frmComment::UpdateComments(const QString& stored) {
  // Line ends become "\n" because toPlainText gives them so; otherwise the comparisons below would
  // find changes that nobody typed.
  const QString before = std::exchange(given, DecodeCommentText(stored).replace("\r\n", "\n"));
  const QString typed = txtComentarios->toPlainText();
  if (given == before) return;
  if (typed == before) {
    txtComentarios->setPlainText(given);
    txtComentarios->moveCursor(QTextCursor::End);
    return;
  }
  // With "a" given before, "a\nb" now and "a x" typed, only "\nb" is added, which makes "a x\nb".
  // If the new text does not begin with the old one, it is added whole.
  QString added = given.startsWith(before) ? given.mid(before.size()) : given;
  if (!added.startsWith('\n') && !typed.endsWith('\n')) added.prepend('\n');
  // The caret stays where he is typing.
  QTextCursor caret = txtComentarios->textCursor(), end = caret;
  const int anchor = caret.anchor(), position = caret.position();
  end.movePosition(QTextCursor::End);
  end.insertText(added);
  caret.setPosition(anchor);
  caret.setPosition(position, QTextCursor::KeepAnchor);
  txtComentarios->setTextCursor(caret);
}

void frmComment::Accept() {
  const QString text = txtComentarios->toPlainText();
  // If the caller's box is gone, txtRetorno is null, both casts give null and the text is dropped.
  if (auto* memo = qobject_cast<QPlainTextEdit*>(txtRetorno)) memo->setPlainText(text);
  if (auto* line = qobject_cast<QLineEdit*>(txtRetorno)) line->setText(text);
  close();
}

void ShowComment(QWidget* txtRetorno) {
  auto* window = Get<frmComment>();
  window->txtRetorno = txtRetorno;
  window->UpdateComments();
  ShowFormSafe<frmComment>(true);
}

void UpdateComments(const QString& stored) {
  if (auto* window = Loaded<frmComment>()) window->UpdateComments(stored);
}

}  // namespace app
