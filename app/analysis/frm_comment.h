#pragma once

#include "app/services/services.h"

namespace app {

// The comments of a test in a large box. They come from a box of the caller, and go back there with OK.
class frmComment : public ProgramWindow, public ModalWindow {
 public:
  frmComment();
  void Load() override;
  void Unload() override;
  void KeyPress(int& character) override;

  QPointer<QWidget> txtRetorno;  // a QLineEdit or QPlainTextEdit, with the text as EncodeCommentText gives it

  void UpdateComments();  // shows what that box holds
  // Keeps what the operator has typed, and adds the lines that are new.
  void UpdateComments(const QString& stored);

 private:
  void Accept();

  QPlainTextEdit* txtComentarios;
  QString given;  // the text without the operator's changes
};

// Modal. After OK the box holds the text with real line breaks: the caller encodes it.
void ShowComment(QWidget* txtRetorno);

// A step test has added to the comments of its test. Nothing while the window is closed.
void UpdateComments(const QString& stored);

}  // namespace app
