/*
 * Installs the desktop files that tie this program to its file types for one user: icons, a MIME
 * package with the name endings, and a desktop entry. RegisterFileTypes gathers the texts in one
 * pass over the types and puts each file in place through Replace, which writes only what differs
 * and notes it in `changed`. The desktop's databases are rebuilt only after such a change.
 */
#include "platform/file_types.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>

#include "platform/files.h"
#include "platform/places.h"

namespace platform {

// Where the desktop looks for what belongs to a user; trial runs with a home of their own stay out of it.
static QString ShareFolder() {
  if (qEnvironmentVariableIsSet("TORVANE_HOME")) return DataFolder() + "share/";
  return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + '/';
}

// A quoted argument of a desktop entry's command line; the entry itself doubles each backslash once more.
static QString Quoted(const QString& argument) {
  // A single "%" would start a field code such as %f, so it is doubled. Example: a$b% first
  // becomes a\$b%% and leaves as "a\\$b%%", with the quotes.
  QString text;
  for (const QChar c : argument) {
    if (QStringLiteral("\"`$\\").contains(c)) text += '\\';
    if (c == '%') text += '%';
    text += c;
  }
  return '"' + text.replace('\\', "\\\\") + '"';
}

// False only when the write fails. Existence is tested apart, since an unreadable file reads as a
// null array, which compares equal to empty content.
static bool Replace(const QString& path, const QByteArray& content, bool& changed) {
  if (QFile::exists(path) && ReadFile(path) == content) return true;
  changed = true;
  QDir().mkpath(path.section('/', 0, -2));
  return WriteFile(path, content);
}

// Starts the tool and does not wait for it. The result is dropped, so a tool that is not installed
// holds nothing up.
static void Run(const QString& program, const QString& folder) {
  QProcess process;
  process.setProgram(program);
  process.setArguments({folder});
  process.setStandardOutputFile(QProcess::nullDevice());
  process.setStandardErrorFile(QProcess::nullDevice());
  process.startDetached();
}

bool RegisterFileTypes(const QString& programIcon, const std::vector<FileType>& types) {
  const QString share = ShareFolder(), program = ProgramName().toLower();
  QString mimeTypes;
  QString package =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n";
  bool good = true, changed = false;
  for (const FileType& type : types) {
    const QString icon = "application-x-" + type.name.toLower();
    // Each type ends with a semicolon, as lists in desktop entries do: "QVx_file" adds
    // "application/x-qvx_file;".
    mimeTypes += "application/x-" + type.name.toLower() + ';';
    package += "  <mime-type type=\"application/x-" + type.name.toLower() + "\">\n    <comment>" +
               type.description.toHtmlEscaped() + "</comment>\n    <icon name=\"" + icon +
               "\"/>\n    <glob pattern=\"*" + type.ending.toHtmlEscaped() + "\"/>\n  </mime-type>\n";
    if (!type.icon.isEmpty()) {
      // Replace stands before "&& good", here and below, so that it still runs after an earlier
      // failure.
      good = Replace(share + "icons/hicolor/scalable/mimetypes/" + icon + ".svg", ReadFile(type.icon), changed) && good;
    }
  }
  package += "</mime-info>\n";
  good = Replace(share + "icons/hicolor/scalable/apps/" + program + ".svg", ReadFile(programIcon), changed) && good;
  const QString entry = "[Desktop Entry]\nType=Application\nName=" + ProgramName() + "\nIcon=" + program +
                        "\nExec=" + Quoted(QCoreApplication::applicationFilePath()) + " %f\nMimeType=" + mimeTypes +
                        "\nStartupWMClass=" + QCoreApplication::applicationName() +
                        "\nTerminal=false\nCategories=Science;\n";
  good = Replace(share + "mime/packages/" + program + ".xml", package.toUtf8(), changed) && good;
  good = Replace(share + "applications/" + program + ".desktop", entry.toUtf8(), changed) && good;
  if (changed) {
    // Desktops without these tools read the files themselves.
    Run("update-mime-database", share + "mime");
    Run("update-desktop-database", share + "applications");
  }
  return good;
}

}  // namespace platform
