#pragma once

#include <QString>
#include <limits>
#include <optional>

#include "app/services/services.h"

namespace app {

// The number at the start of a text; nothing when there is none, or when it lies outside of what can be.
std::optional<float> TypedNumber(const QString& text, double least, double most);

// For a NumberBox: what is no such number brings the former value back, so that an empty field is never a 0.
struct Plausible {
  double least = std::numeric_limits<float>::lowest(), most = std::numeric_limits<float>::max();
};
void Give(NumberField* field, Plausible range);

NumberBinding BoundToItem(int item);  // of the engine, REC_CTRL_TYPE

}  // namespace app
