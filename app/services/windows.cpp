#include "app/services/windows.h"

#include <QHash>

#include "platform/forms/form.h"

namespace app {

static QHash<QString, std::function<void(bool)>>& Offered() {
  static QHash<QString, std::function<void(bool)>> windows;
  return windows;
}

void OfferWindow(const QString& name, std::function<void(bool)> show) {
  Offered()[name] = std::move(show);
}

bool IsWindowOffered(const QString& name) {
  return Offered().contains(name);
}

void OpenWindow(const QString& name, bool modal) {
  if (const auto show = Offered().value(name)) show(modal);
}

void TellWindows(void (FollowingWindow::*news)()) {
  for (platform::Form* form : platform::Forms()) {
    if (auto* window = dynamic_cast<FollowingWindow*>(form)) (window->*news)();
  }
}

}  // namespace app
