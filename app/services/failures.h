#pragma once

#include <QString>
#include <functional>
#include <stdexcept>

namespace app {

// A failure that the caller shows.
struct Error : std::runtime_error {
  Error(int number, const QString& text, const QString& source = {})
      : std::runtime_error(text.toStdString()), number(number), text(text), source(source) {}
  int number;
  QString text;
  QString source;
};

QString Failure(const std::function<void()>& action);  // what it failed with, or an empty text

// A failure stops the action alone and is no message: it goes to "errors.log" in the data folder.
void Quietly(const std::function<void()>& action);
void LogFailure(const QString& text);

}  // namespace app
