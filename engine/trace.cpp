/*
 * Defines the engine's logging category, with debug messages off by default.
 */
#include "engine/trace.h"

namespace engine {

Q_LOGGING_CATEGORY(trace, "torvane.engine", QtInfoMsg)

}  // namespace engine
