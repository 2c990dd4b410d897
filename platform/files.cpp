/*
 * Reads, writes, copies and moves files; new content goes through ReplaceFile, where QSaveFile
 * collects it in a temporary file that takes the old one's place at Commit. The first failure is
 * kept in `good` and `error`, so a caller may write on and ask only at the end, as WriteFile does.
 * MoveFile falls back on CopyFile between two file systems. The paths that callers pass go through
 * FindPath first.
 */
#include "platform/files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <cerrno>
#include <filesystem>

#include "platform/places.h"

namespace platform {

// Of a write that ended half way, as on a full disk, Qt knows no reason.
static QString WriteFailure(const QSaveFile& file) {
  return errno != 0 ? qt_error_string(errno) : file.errorString();
}

ReplaceFile::ReplaceFile(const QString& path) : file(FindPath(path)) {
  good = file.open(QIODevice::WriteOnly);
  if (!good) error = file.errorString();
}

bool ReplaceFile::Write(QByteArrayView bytes) {
  // Cleared so that a value found after a failure stems from this write and not from an earlier
  // call.
  errno = 0;
  if (good && file.write(bytes.data(), bytes.size()) != bytes.size()) {
    good = false;
    error = WriteFailure(file);
  }
  return good;
}

bool ReplaceFile::Commit() {
  // On a full disk commit() alone answers true and replaces a good file by a cut one.
  errno = 0;
  if (good && !(file.flush() && file.commit())) {
    good = false;
    error = WriteFailure(file);
  }
  if (!good) file.cancelWriting();
  return good;
}

QString ReplaceFile::Error() const {
  return error;
}

bool WriteFile(const QString& path, QByteArrayView bytes, QString* error) {
  ReplaceFile file(path);
  file.Write(bytes);
  const bool written = file.Commit();
  if (!written && error) *error = file.Error();
  return written;
}

QByteArray ReadFile(const QString& path, QString* error) {
  QFile file(FindPath(path));
  if (!file.open(QIODevice::ReadOnly)) {
    if (error) *error = file.errorString();
    return {};
  }
  const QByteArray content = file.readAll();
  // An empty file must not come back as null, which tells the caller that reading failed.
  return content.isNull() ? QByteArray("") : content;
}

bool CopyFile(const QString& source, const QString& destination, QString* error) {
  QFile from(FindPath(source));
  ReplaceFile to(destination);
  const auto fail = [error](const QString& text) {
    if (error) *error = text;
    return false;
  };
  if (!from.open(QIODevice::ReadOnly)) return fail(from.errorString());
  // One part is 1,048,576 bytes, so a large file is never in memory as a whole. An empty source
  // skips the loop, and Commit makes an empty destination.
  constexpr int part = 1 << 20;
  while (!from.atEnd()) {
    const QByteArray bytes = from.read(part);
    // Nothing read before the end means a read error. Leaving without a Commit keeps the old
    // destination.
    if (bytes.isEmpty()) return fail(from.errorString());
    if (!to.Write(bytes)) return fail(to.Error());
  }
  return to.Commit() || fail(to.Error());
}

bool MoveToTrash(const QString& path) {
  // Where Qt can not make the user's trash, it takes the working directory for it.
  const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation), trash = data + "/Trash";
  if (QDir().mkpath(data)) QDir().mkdir(trash, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  const QString file = FindPath(path);
  return QFileInfo(trash).isDir() && QFileInfo(file).isFile() && QFile::moveToTrash(file);
}

bool MoveFile(const QString& source, const QString& destination, QString* error) {
  const QFileInfo from(FindPath(source)), to(FindPath(destination));
  std::error_code failure;
  std::filesystem::rename(from.filesystemFilePath(), to.filesystemFilePath(), failure);
  if (!failure) return true;
  // A rename can not cross file systems; that failure alone is answered by copying, and the source
  // is removed only after the copy was committed.
  if (failure != std::errc::cross_device_link) {
    if (error) *error = QString::fromStdString(failure.message());
    return false;
  }
  return CopyFile(source, destination, error) && QFile::remove(from.filePath());
}

}  // namespace platform
