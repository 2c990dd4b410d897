#pragma once

#include <QComboBox>

// The addresses that reports are sent to, in "emails.txt". What fails is shown.
namespace app {

void LoadEmailList(QComboBox* combo);  // without the file it stays as it is
void SaveEmailList(const QComboBox* combo);

}  // namespace app
