#pragma once

#include <QStringList>

class QWidget;

namespace platform {

// The captions, each with "&" before a letter of its own: the one it has marked, else one that begins a word, else any.
// A caption stays without one only when there are not enough letters for all. `taken` are letters not to be used.
QStringList WithMnemonics(QStringList captions, const QString& taken = {});

// A menu or menu bar marks its entries so whenever it is shown, in whatever language. Other widgets are left alone.
void KeepMnemonics(QWidget* widget);

}  // namespace platform
