#include "app/services/settings/settings.h"

#include <charconv>

#include "app/services/program.h"
#include "app/services/text/language.h"
#include "app/services/windows/messages.h"
#include "platform/files.h"
#include "platform/text.h"

namespace app {

bool SettingsRedirected = false;
QString SettingsFileName;

static std::unique_ptr<platform::ReplaceFile> exported;
static std::optional<QHash<platform::Name, QString>> imported;

static QString TextOf(const QVariant& value) {
  if (value.typeId() == QMetaType::Bool) return QString::number(value.toInt());
  if (value.typeId() != QMetaType::Float) return value.toString();
  char text[32];  // the shortest that reads back as the same float: 0.1, not 0.10000000149011612
  return QString::fromLatin1(text, std::to_chars(text, std::end(text), value.toFloat()).ptr - text);
}

static platform::Name LookupName(const QString& section, const QString& key) {
  return {section + '_' + key};
}

QString GetSettingValue(const QString& application, const QString& section, const QString& key,
                        const QString& fallback) {
  const platform::Name name = LookupName(section, key);
  if (SettingsRedirected && !imported) return fallback;
  if (SettingsRedirected && imported->contains(name)) return imported->value(name);
  return platform::Settings().Get(application, section, key, fallback);
}

bool SaveSettingValue(const QString& application, const QString& section, const QString& key, const QVariant& value) {
  if (!SettingsRedirected) {
    platform::Settings().Set(application, section, key, TextOf(value));
    return true;
  }
  return exported && exported->Write(platform::ToBytes(application + "\t|" + section + "\t|" + key + "\t|" +
                                                       TextOf(value) + "\r\n"));
}

static QString PopField(QString& line) {
  const qsizetype end = line.indexOf('|');
  const QString field = end < 0 ? line : line.left(end);
  line.remove(0, end < 0 ? line.size() : end + 1);
  return field;
}

std::vector<SettingsLine> SettingsLines(const QString& text) {
  std::vector<SettingsLine> lines;
  // Some values hold line feeds: they end a line only in a file without any other line end, which was written by hand.
  const QChar lineEnd = text.contains('\r') ? '\r' : '\n';
  for (qsizetype start = 0; start < text.size();) {
    qsizetype end = text.indexOf(lineEnd, start);
    if (end < 0) end = text.size();
    QString value = text.mid(start, end - start).remove('\t');
    start = end + (text.mid(end, 2) == "\r\n" ? 2 : 1);
    PopField(value);
    const QString section = PopField(value), key = PopField(value);
    lines.push_back({section, key, value});
  }
  return lines;
}

static void Import(const QString& text) {
  imported.emplace();
  QString report;
  for (const SettingsLine& line : SettingsLines(text)) {
    const platform::Name name = LookupName(line.section, line.key);
    if (imported->contains(name)) {
      report += line.key + ": it is there twice, the first value counts\r\n";
    } else {
      imported->insert(name, line.value);
    }
  }
  if (!report.isEmpty()) ShowMessage(report);
}

void OpenSettingsFile(const QString& path, int mode) {
  CloseSettingsFile();
  SettingsFileName = path;
  QString error;
  if (mode == 0) {
    const QByteArray bytes = platform::ReadFile(path, &error);
    if (!bytes.isNull()) Import(platform::FromBytes(bytes));
  } else {
    exported = std::make_unique<platform::ReplaceFile>(path);
    error = exported->Error();
    if (!error.isEmpty()) exported.reset();
  }
  SettingsRedirected = imported || exported;
  if (!SettingsRedirected) ShowMessage(error, MessageIcon::Warning, LangText(texts::SettingsFile));
}

bool CloseSettingsFile() {
  SettingsRedirected = false;
  imported.reset();
  const auto file = std::move(exported);
  if (!file || file->Commit()) return true;
  ShowMessage(SettingsFileName + ": " + file->Error(), MessageIcon::Warning, LangText(texts::SettingsFile));
  return false;
}

static QString RecentKey(int index) {
  return "file" + QString::number(index);
}

static QString RecentFile(int index) {
  return platform::Settings().Get(settingsOwner, "recent", RecentKey(index));
}

void AddRecentFile(const QString& path) {
  const QString full = path.contains('/') || path.contains('\\') ? path : TestFolder + path;
  if (full.compare(RecentFile(0), Qt::CaseInsensitive) == 0) return;
  QStringList files{full};
  for (int i = 0; i < 10; ++i) {
    if (!files.contains(RecentFile(i), Qt::CaseInsensitive)) files << RecentFile(i);
  }
  files.resize(10);
  for (int i = 0; i < 10; ++i) platform::Settings().Set(settingsOwner, "recent", RecentKey(i), files[i]);
}

void UpdateRecentFilesMenu() {
  QMenu* menu = MainWindow.mnRecent;
  if (!menu) return;
  while (menu->actions().size() > 1) delete menu->actions().last();
  for (int i = 0; i < 10; ++i) {
    const QString path = RecentFile(i);
    if (path.isEmpty()) break;
    QAction* entry = i < menu->actions().size() ? menu->actions()[i] : menu->addAction(QString());
    entry->setObjectName(QString("mnRecentFile(%1)").arg(i));
    entry->setText((i < 9 ? "&" : "") + QString::number(i + 1) + ' ' + QString(path).replace('&', "&&"));
    entry->setData(path);
    entry->setVisible(true);
  }
}

void MoveSettingsSection(const QString& from, const QString& to) {
  platform::Settings().MoveSection(settingsOwner, from, to);
}

void DeleteSettingsSection(const QString& section) {
  platform::Settings().DeleteSection(settingsOwner, section);
}

}  // namespace app
