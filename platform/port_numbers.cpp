/*
 * Gives devices numbers that stay theirs by keeping them in the settings, and turns a USB place
 * into a number.
 */
#include "platform/port_numbers.h"

#include <QRegularExpression>
#include <QSet>

#include "platform/settings_store.h"

namespace platform {

static const QString application = QStringLiteral("ports");

int KeptNumber(const QString& kind, const QString& device, int wanted, int last) {
  SettingsStore& store = Settings();
  const int kept = store.Get(application, kind, device).toInt();
  if (kept > 0) return kept;
  QSet<int> used;
  // Devices that are unplugged keep their numbers too.
  for (const QString& other : store.Keys(application, kind)) used += store.Get(application, kind, other).toInt();
  // With `wanted` 3 and `last` 4 it tries 3, 4, 1, 2.
  for (int tried = 0, number = wanted; tried < last; ++tried, ++number) {
    if (number < 1 || number > last) number = 1;
    if (used.contains(number)) continue;
    store.Set(application, kind, device, QString::number(number));
    return number;
  }
  return 0;
}

int BusLocation(const QString& place) {
  // "1-4.2" gives 0x142, or 322; the mask keeps the last five digits.
  int location = 0;
  for (const QString& part : place.split(QRegularExpression("[-.]")))
    location = (location * 16 + part.toInt()) & 0xFFFFF;
  return location;
}

}  // namespace platform
