#pragma once

#include <QString>

// Numbers as settings and test files keep them, with "." whatever the locale and at most seven digits. What needs more
// is written as "1.5E-09".
namespace app {

QString PlainNumber(float value);   // "0.5", "325", "-1"
QString SpacedNumber(float value);  // " .5", " 325", "-1"

}  // namespace app
