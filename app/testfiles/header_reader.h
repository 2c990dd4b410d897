#pragma once

#include <QByteArray>

#include "app/testfiles/header_lines.h"

namespace app {

// Fills test 0 from the lines of a file's header. What they do not say becomes what older programs meant by that.
HeaderReading ReadTestHeader(const QByteArray& header, const QString& path);

}  // namespace app
