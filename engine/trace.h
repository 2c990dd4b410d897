#pragma once

#include <QLoggingCategory>

namespace engine {

// What the engine tells a technician on the debug output. Silent unless QT_LOGGING_RULES="torvane.engine=true".
Q_DECLARE_LOGGING_CATEGORY(trace)

}  // namespace engine
