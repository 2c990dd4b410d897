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

// What a window is that shows tests or settings besides its own. It is told while it is open.
class FollowingWindow {
 public:
  virtual void TestsChanged() {}     // the current test is another one, or the list has changed
  virtual void SettingsChanged() {}  // units, scales or the bench profile

 protected:
  ~FollowingWindow() = default;
};
void TellWindows(void (FollowingWindow::*news)());  // TellWindows(&FollowingWindow::TestsChanged)

}  // namespace app
