#pragma once

#include <QString>

namespace app {

// Keeps the file as it is, unless there is a backup of the same recording already.
void BackupTestFile(int test, const QString& path);
bool RestoreTestBackup(int test);  // false when there is none, or when it could not be put back
bool HasBackup(int test);
QString BackedUpFile(int test);  // the file whose backup belongs to a test

// Replaces the destination; a failure is shown and leaves both files as they were. Tests that were read from a file
// which changed or went have none any more.
bool CopyOrMoveFile(const QString& source, const QString& destination, bool copy);

}  // namespace app
