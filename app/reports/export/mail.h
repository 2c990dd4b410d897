#pragma once

#include <QImage>

#include "app/testfiles/testfiles.h"

// Mail is sent by an outside program, "Posvik.exe". What keeps it from starting is told to the operator.
namespace app {

bool HasMailSender();
void AskOperatorsEmail();  // unless it is known
void SendReport(TestId id, QString customer, const QImage& page);

}  // namespace app
