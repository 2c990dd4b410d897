#pragma once

#include <QString>
#include <optional>

namespace app {

// The number at the start of a text; nothing when there is none, or when it lies outside of what can be.
std::optional<float> TypedNumber(const QString& text, double least, double most);

}  // namespace app
