/*
 * Turns exceptions into text: Quietly runs an action through Failure and hands the text of a
 * failure to LogFailure.
 */
#include "app/services/failures.h"

#include <QDateTime>
#include <QFile>

#include "platform/controls.h"
#include "platform/places.h"

namespace app {

// An error without words still gives a text, because an empty result means success. Exceptions of
// other types pass through.
QString Failure(const std::function<void()>& action) {
  try {
    action();
  } catch (const platform::ControlError& error) {
    return error.text.isEmpty() ? QString::number(error.code) : error.text;
  } catch (const std::exception& error) {
    return *error.what() ? QString::fromUtf8(error.what()) : QStringLiteral("Unknown error");
  }
  return {};
}

void Quietly(const std::function<void()>& action) {
  if (const QString failure = Failure(action); !failure.isEmpty()) LogFailure(failure);
}

void LogFailure(const QString& text) {
  static QString last;  // a step of a timer fails again on every tick
  // Only a text equal to the one just before is dropped, so A, B, A gives three entries.
  if (std::exchange(last, text) == text) return;
  qWarning("%s", qUtf8Printable(text));
  QFile log(platform::DataFolder() + "errors.log");
  if (!log.open(QIODevice::WriteOnly | QIODevice::Append)) return;
  log.write((QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss ") + text + '\n').toUtf8());
}

}  // namespace app
