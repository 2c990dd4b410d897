#pragma once

#include "app/services/services.h"

// Live values as the windows of this area show them.
namespace app {

gauge::Dialix41* NewValueBox(const QString& name, const QString& caption, int key);  // a number, fixed in its place
void BindValueBox(gauge::Dialix41* box);                                             // anew, to the key that it has
void UpdateValueBox(gauge::Dialix41* box);  // unless the gauges read their values themselves

double FreshValue(int key);  // missingNumber while the unit does not report it
QString HexKey(int key);     // "3D"; -1 is "FFFF"

}  // namespace app
