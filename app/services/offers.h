#pragma once

#include <QString>
#include <functional>

// Windows and commands of areas that the caller does not see, by name: "frmHisto" opens a window, "mnSlip" does what
// that entry of the main menu says. Each area offers its own when the program starts. What nobody offers has no menu
// entry and no button.
namespace app {

void Offer(const QString& name, std::function<void()> action);
bool IsOffered(const QString& name);
void CallOffered(const QString& name);  // nothing when nobody offers it

}  // namespace app
