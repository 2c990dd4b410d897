#pragma once

#include <initializer_list>

namespace app {

void OpenDevices();  // all that measure beside the unit, and their channels

// Steps that areas offer by name, each whatever becomes of the others.
void CallAll(std::initializer_list<const char*> names);

}  // namespace app
