#pragma once

#include <QKeySequence>
#include <QStringList>

class QWidget;

namespace platform {

// The captions, each with "&" before a letter of its own: the one it has marked, else one that begins a word, else any.
// A caption stays without one only when there are not enough letters for all. `taken` are letters not to be used.
QStringList WithMnemonics(QStringList captions, const QString& taken = {});

// A menu or menu bar marks its entries so whenever it is shown, in whatever language. Other widgets are left alone.
void KeepMnemonics(QWidget* widget);

// The tabs and push buttons of a window get their Alt keys whenever it is shown, but for a button that has a key
// already (Enter, Esc, or the function key that its text or tooltip names) or is Deliberate. Check boxes, options and
// the captions of fields share the initials that are left: their key only brings the focus, since many act at once.
void KeepControlMnemonics(QWidget* window);
QKeySequence AltKey(const QWidget* control);
QString MarkedCaption(const QWidget* control);  // to draw: its own text stays as it was set

}  // namespace platform
