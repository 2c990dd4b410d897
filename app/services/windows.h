#pragma once

#include <QString>
#include <functional>

// Windows of areas that the caller does not see, by name. Each area offers its own when the program starts; what nobody
// offers has no menu entry and no button.
namespace app {

void OfferWindow(const QString& name, std::function<void(bool modal)> show);
bool IsWindowOffered(const QString& name);
void OpenWindow(const QString& name, bool modal = false);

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
