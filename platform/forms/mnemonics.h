#pragma once

#include <QStringList>

class QAbstractButton;
class QWidget;

namespace platform {

// The captions, each with "&" before a letter of its own: the one it has marked, else one that begins a word, else any.
// A caption stays without one only when there are not enough letters for all. `taken` are letters not to be used.
QStringList WithMnemonics(QStringList captions, const QString& taken = {});

// A menu or menu bar marks its entries so whenever it is shown, in whatever language. Other widgets are left alone.
void KeepMnemonics(QWidget* widget);

// The tabs and push buttons of a window get their Alt keys whenever it is shown, but for a button that has a key
// already: Enter, Esc, or the function key that its text or tooltip names.
void KeepControlMnemonics(QWidget* window);
QString MarkedCaption(const QAbstractButton* button);  // to draw: its own text stays as it was set

}  // namespace platform
