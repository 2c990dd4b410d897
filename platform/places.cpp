/*
 * Locates the program's folders and files, and handles names whose case differs from that on disk.
 * FindFile looks in DataFolder and then in ProgramFolder, with FindPath settling the spelling.
 * TORVANE_HOME is read at every call, while ProgramFolder keeps its first answer.
 */
#include "platform/places.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <filesystem>

namespace platform {

// "/a/b" and "/a/b/" both give "/a/b/", so callers can append a name directly.
static QString Folder(const QString& path) {
  return QDir::cleanPath(path) + '/';
}

// The first call needs an existing QCoreApplication, as the path of the program comes from it.
QString ProgramFolder() {
  // Installed, the resources lie beside the program; in a source tree the build knows where they are.
  static const QString folder = [] {
    const QString beside = QCoreApplication::applicationDirPath() + "/resources";
    return Folder(QFileInfo::exists(beside) ? beside : QStringLiteral(TORVANE_SOURCE_DIR "/resources"));
  }();
  return folder;
}

QString DataFolder() {
  const QString home = qEnvironmentVariable("TORVANE_HOME");
  const QString path =
      home.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/torvane" : home;
  QDir().mkpath(path);
  return Folder(path);
}

QString HomeFolder() {
  // With TORVANE_HOME set, this and DataFolder are the same folder.
  return qEnvironmentVariableIsEmpty("TORVANE_HOME") ? Folder(QDir::homePath()) : DataFolder();
}

QString FindPath(const QString& path) {
  const QString wanted = QDir::cleanPath(QString(path).replace('\\', '/'));
  if (wanted.isEmpty() || QFileInfo::exists(wanted)) return wanted;
  QString found = wanted.startsWith('/') ? QStringLiteral("/") : QString();
  bool exists = true;
  for (const QString& part : wanted.split('/', Qt::SkipEmptyParts)) {
    QString name = part;
    // With "/data/Lists" on disk, "/data/lists/new.txt" becomes "/data/Lists/new.txt". After a
    // part that is not found under any case, `exists` stays false and the rest is added as given,
    // without reading more folders.
    if (exists && !QFileInfo::exists(found + part)) {
      exists = false;
      const QDir folder(found.isEmpty() ? QStringLiteral(".") : found);
      for (const QString& entry : folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
        if (entry.compare(part, Qt::CaseInsensitive) == 0) {
          name = entry;
          exists = true;
          break;
        }
      }
    }
    found += name + '/';
  }
  found.chop(1);
  return found;
}

// A file that is gone has a place all the same.
static QString WithoutLinks(const QString& path) {
  // With this argument a failure is reported, not thrown, and the path is compared as it came.
  std::error_code failed;
  const std::filesystem::path found = std::filesystem::weakly_canonical(path.toStdU16String(), failed);
  return failed ? path : QString::fromStdU16String(found.u16string());
}

bool IsSameFile(const QString& path, const QString& other) {
  // The disk is asked only when the texts differ.
  return path.compare(other, Qt::CaseInsensitive) == 0 ||
         WithoutLinks(path).compare(WithoutLinks(other), Qt::CaseInsensitive) == 0;
}

QString FindFile(const QString& name) {
  for (const QString& folder : {DataFolder(), ProgramFolder()}) {
    const QString path = FindPath(folder + name);
    if (QFileInfo::exists(path)) return path;
  }
  return {};
}

QString ProgramName() {
  // This cuts at the last dot: "torvane.beta12.exe" gives "torvane.beta12", and the loop leaves
  // "torvane.beta".
  QString name = QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName();
  while (!name.isEmpty() && name.back().isDigit()) name.chop(1);
  return name;
}

}  // namespace platform
