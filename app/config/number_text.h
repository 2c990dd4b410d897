#pragma once

#include <QString>

// Numbers as settings and test files keep them, with "." whatever the locale. What needs more digits than the given
// ones is written as "1.5E-09". A float has 7 of them, a double 15.
namespace app {

QString PlainNumber(double value, int digits = 7);   // "0.5", "325", "-1"
QString SpacedNumber(double value, int digits = 7);  // " .5", " 325", "-1"

}  // namespace app
