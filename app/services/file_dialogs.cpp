/*
 * Asks for files or a folder by one path: the three short functions fill in a FileQuestion,
 * AskFiles answers it, and they take the first path, or an empty text when there is none. While a
 * FileAnswers object is set, the question is noted there and its paths are the answer, without a
 * dialog.
 */
#include "app/services/file_dialogs.h"

#include <QApplication>
#include <QFileDialog>

namespace app {

static FileAnswers* answers = nullptr;

FileAnswers::FileAnswers(const QStringList& paths) : paths(paths) {
  answers = this;
}
FileAnswers::~FileAnswers() {
  answers = nullptr;
}

static QStringList NameFilters(const QString& filter) {
  const QStringList parts = filter.split('|');
  QStringList filters;
  for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
    if (parts[i].isEmpty()) continue;
    const QString patterns = QString(parts[i + 1]).replace(';', ' ').replace("*.*", "*");
    filters += parts[i].section('(', 0, 0).trimmed() + " (" + patterns + ')';
  }
  return filters;
}

QStringList AskFiles(const FileQuestion& question) {
  if (answers) {
    answers->asked.push_back(question);
    return answers->paths;
  }
  // Without a screen nobody could close the dialog, and exec would not return.
  if (QGuiApplication::platformName() == "offscreen") return {};

  QFileDialog dialog(QApplication::activeWindow(), question.title);
  if (question.kind == FileQuestion::Folder) {
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
  } else if (question.kind == FileQuestion::Save) {
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // Only what follows the last dot counts, so "*.txt" gives "txt".
    dialog.setDefaultSuffix(question.extension.section('.', -1));
  } else {
    dialog.setFileMode(question.kind == FileQuestion::Open ? QFileDialog::ExistingFile : QFileDialog::ExistingFiles);
  }
  dialog.setNameFilters(NameFilters(question.filter));
  const QString start = QString(question.name).replace('\\', '/');
  // An existing folder is just opened; otherwise "C:\data\run.txt" opens "C:/data" with "run.txt"
  // filled in.
  if (QFileInfo(start).isDir()) {
    dialog.setDirectory(start);
  } else if (!start.isEmpty()) {
    if (start.contains('/')) dialog.setDirectory(start.section('/', 0, -2));
    dialog.selectFile(start.section('/', -1));
  }
  return dialog.exec() ? dialog.selectedFiles() : QStringList();
}

QString AskOpenFile(const QString& title, const QString& filter, const QString& name) {
  return AskFiles({title, filter, name, {}, FileQuestion::Open}).value(0);
}

QString AskSaveFile(const QString& title, const QString& filter, const QString& name, const QString& extension) {
  return AskFiles({title, filter, name, extension, FileQuestion::Save}).value(0);
}

QString BrowseForFolder(const QString& title, const QString& initialFolder) {
  return AskFiles({title, {}, initialFolder, {}, FileQuestion::Folder}).value(0);
}

}  // namespace app
