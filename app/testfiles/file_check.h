#pragma once

#include <QString>

namespace app {

// Reads it on trial: the list of tests is as before afterwards. False also for a file that can not be opened.
bool IsDamagedTestFile(const QString& path);

// As its header tells: files with the same one are of the same recording. Empty when there is none.
QString RecordingTime(const QString& path);

}  // namespace app
