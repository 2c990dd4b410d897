#pragma once

#include <QStringList>
#include <vector>

namespace app {

// What a file dialog asks for.
struct FileQuestion {
  QString title;
  QString filter;     // "Reports (*.txt)|*.txt|All Files|*.*"
  QString name;       // the proposed file, or the folder to start in
  QString extension;  // of a saved file whose name has none of the filter, nor the chosen kind: "*.txt"
  enum { Open, OpenSeveral, Save, Folder } kind = Open;
};

// Full paths with "/"; empty when the operator cancelled. A file that exists is replaced only after a question.
QStringList AskFiles(const FileQuestion& question);

QString AskOpenFile(const QString& title, const QString& filter, const QString& name = {});
QString AskSaveFile(const QString& title, const QString& filter, const QString& name, const QString& extension);
QString BrowseForFolder(const QString& title, const QString& initialFolder = {});

// Answers in place of the operator while it lives, for tests. Without it a dialog that nobody can see counts as
// cancelled.
class FileAnswers {
 public:
  explicit FileAnswers(const QStringList& paths);
  ~FileAnswers();
  FileAnswers(const FileAnswers&) = delete;

  QStringList paths;
  std::vector<FileQuestion> asked;
};

}  // namespace app
