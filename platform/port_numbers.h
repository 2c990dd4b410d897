#pragma once

#include <QString>

namespace platform {

// The number that a device was given when it was first seen: `wanted`, or the next one that no other device of that
// kind has. 0 when the numbers up to `last` are used up.
int KeptNumber(const QString& kind, const QString& device, int wanted, int last);

// The place of a USB device as a number: its bus and the ports on the way to it ("1-4.2"), one hexadecimal digit each.
int BusLocation(const QString& place);

}  // namespace platform
