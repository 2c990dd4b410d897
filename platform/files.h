#pragma once

#include <QByteArray>
#include <QSaveFile>
#include <QString>

namespace platform {

// Replaces a file by what is written here, in one step, when every write succeeded. Until Commit answers true the old
// file stands as it was; without a Commit it stays.
class ReplaceFile {
 public:
  explicit ReplaceFile(const QString& path);
  bool Write(QByteArrayView bytes);
  bool Commit();
  QString Error() const;  // in words, of the first step that failed

 private:
  QSaveFile file;
  bool good;
  QString error;
};

// The same for content that is in memory already. The reason of a failure is put into `error`.
bool WriteFile(const QString& path, QByteArrayView bytes, QString* error = nullptr);

// The whole content, or a null array when the file can not be read.
QByteArray ReadFile(const QString& path, QString* error = nullptr);

// Both replace the destination in one step; a failure leaves it as it was.
bool CopyFile(const QString& source, const QString& destination, QString* error = nullptr);
bool MoveFile(const QString& source, const QString& destination, QString* error = nullptr);

bool MoveToTrash(const QString& path);  // a file, not a folder

}  // namespace platform
