#pragma once

#include "platform/forms/form.h"

// News goes up through small interfaces that windows implement. A window hears it from its load step until it closes.
namespace app {

// The oldest open window that implements the interface, or null.
template <class Interface>
Interface* OpenWindow() {
  for (platform::Form* form : platform::OpenForms()) {
    if (auto* window = dynamic_cast<Interface*>(form)) return window;
  }
  return nullptr;
}

// The same as a window, to close it or to find its controls.
template <class Interface>
platform::Form* OpenForm() {
  return dynamic_cast<platform::Form*>(OpenWindow<Interface>());
}

// TellWindows(&FollowingWindow::TestsChanged). A window that closes meanwhile is left out.
template <class Interface, class... Parameters, class... Arguments>
void TellWindows(void (Interface::*news)(Parameters...), Arguments&&... arguments) {
  for (platform::Form* form : platform::OpenForms()) {
    if (!platform::OpenForms().contains(form)) continue;
    if (auto* window = dynamic_cast<Interface*>(form)) (window->*news)(arguments...);
  }
}

// A window that shows tests or settings besides its own.
class FollowingWindow {
 public:
  virtual void TestsChanged() {}     // the current test is another one, or the list has changed
  virtual void SettingsChanged() {}  // units, scales or the bench profile

 protected:
  ~FollowingWindow() = default;
};

// While a window of this kind is open the supervisor sends the unit no order and the remote console starts no run.
class ModalWindow {
 protected:
  virtual ~ModalWindow() = default;
};
inline bool ModalWindowOpen() {
  return OpenWindow<ModalWindow>();
}

}  // namespace app
