#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

// Files, texts of the unit and channel keys are single bytes in Windows-1252. Both ways are lossless for all 256
// values: the five bytes that the code page leaves open stand for the control characters of the same number.
QString FromBytes(QByteArrayView bytes);

// A character that the code page lacks becomes "?".
QByteArray ToBytes(QStringView text);

}  // namespace platform
