#include "platform/files.h"

#include <QFile>
#include "platform/places.h"

namespace platform {

ReplaceFile::ReplaceFile(const QString& path) : file(FindPath(path)) {
  good = file.open(QIODevice::WriteOnly);
  if (!good) error = file.errorString();
}

bool ReplaceFile::Write(QByteArrayView bytes) {
  if (good && file.write(bytes.data(), bytes.size()) != bytes.size()) {
    good = false;
    error = file.errorString();
  }
  return good;
}

bool ReplaceFile::Commit() {
  // On a full disk commit() alone answers true and replaces a good file by a cut one.
  if (good && !(file.flush() && file.commit())) {
    good = false;
    error = file.errorString();
  }
  if (!good) file.cancelWriting();
  return good;
}

QString ReplaceFile::Error() const { return error; }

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
  return content.isNull() ? QByteArray("") : content;
}

}  // namespace platform
