/*
 * Keeps one action for each name in a shared table; offering a name again replaces its action.
 */
#include "app/services/offers.h"

#include <QHash>

namespace app {

static QHash<QString, std::function<void()>>& Offers() {
  static QHash<QString, std::function<void()>> offers;
  return offers;
}

void Offer(const QString& name, std::function<void()> action) {
  Offers()[name] = std::move(action);
}

bool IsOffered(const QString& name) {
  return Offers().contains(name);
}

void CallOffered(const QString& name) {
  // Runs a copy, so the action may replace its own offer meanwhile. An unknown name gives an empty
  // function.
  if (const auto action = Offers().value(name)) action();
}

}  // namespace app
