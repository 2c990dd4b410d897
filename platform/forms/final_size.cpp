#include "platform/forms/final_size.h"

#include <QLayout>
#include <QWidget>

namespace platform {

void TakeFinalSize(QWidget* window) {
  QWidgetList all = window->findChildren<QWidget*>();
  all.prepend(window);
  for (QWidget* widget : all) widget->ensurePolished();
  // Frames know how much room they need once they have their style, the inner ones first.
  for (auto widget = all.rbegin(); widget != all.rend(); ++widget) {
    if (!(*widget)->layout()) continue;
    (*widget)->layout()->invalidate();
    (*widget)->layout()->activate();
  }
}

}  // namespace platform
