#pragma once

#include <QString>

// Numbers as the settings keep them, with "." whatever the locale and at most seven digits.
namespace app {

QString PlainNumber(float value);   // "0.5", "325", "-1"
QString SpacedNumber(float value);  // " .5", " 325", "-1"

}  // namespace app
