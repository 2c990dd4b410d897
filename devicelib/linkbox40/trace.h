#pragma once

#include <QLoggingCategory>

namespace devicelib {

// Silent unless QT_LOGGING_RULES="torvane.devices.debug=true".
Q_DECLARE_LOGGING_CATEGORY(trace)

}  // namespace devicelib
