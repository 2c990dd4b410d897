/*
 * Keeps the settings of each application in memory and merges its own changes into whatever stands
 * on disk when it saves. Reads and writes go through Open(), which loads a file at its first use.
 * Set and the deletions alter the content at once and note the same step in Changes; Changed()
 * then starts one timer for all of them. Save() reads the file again under a lock between
 * processes, applies the notes, writes the result and takes it as the new content, which is also
 * how values saved by other instances get here.
 */
#include "platform/settings_store.h"

#include <QCoreApplication>
#include <QFile>
#include <QStringDecoder>
#include <QUrl>

#include "platform/files.h"
#include "platform/places.h"
#include "platform/process_lock.h"
#include "platform/timer.h"

namespace platform {

using Content = NamedList<NamedList<QString>>;

// What this instance has changed since its last save: first whole sections go, then single values come and go.
struct Changes {
  bool all = false;
  NamedList<bool> deletedSections;
  // An empty optional is a deletion. It has to be noted, or the merge would bring the key back
  // from disk.
  NamedList<NamedList<std::optional<QString>>> values;

  bool Any() const { return all || deletedSections.Count() || values.Count(); }

  // The order matters: a section that was deleted and then set again loses its old keys on disk
  // and keeps the new ones.
  void ApplyTo(Content& content) const {
    if (all) content.Clear();
    for (const auto& section : deletedSections) content.Remove(section.first);
    for (const auto& [section, keys] : values) {
      for (const auto& [key, value] : keys) {
        if (value) {
          // Indexing adds a section that is missing, so a deletion looks first whether there is
          // one.
          content[section][key] = *value;
        } else if (content.Find(section)) {
          content[section].Remove(key);
        }
      }
    }
  }
};

struct SettingsStore::File {
  QString path;
  Content content;
  Changes changes;
  bool faulty = false;    // what stands on disk could not be read, or not all of it
  bool reported = false;  // until the next save that succeeds
};

// Keeps each entry on one line and readable without doubt: the key "a=b" becomes "a\=b". A key
// "[a" with the value "b]" would give a line that looks like a section head, hence the backslash
// before a leading "[".
static QByteArray Escaped(const QString& text, bool isKey = false) {
  QString out;
  out.reserve(text.size());
  for (const QChar c : text) {
    if (c == '\n') {
      out += "\\n";
    } else if (c == '\r') {
      out += "\\r";
    } else if (c == QChar(0)) {
      out += "\\0";
    } else {
      if (c == '\\' || (isKey && (c == '=' || (c == '[' && out.isEmpty())))) out += '\\';
      out += c;
    }
  }
  return out.toUtf8();
}

// A lone backslash at the end stands for itself; one before a character other than n, r or 0
// yields that character.
static QString Unescaped(const QString& text) {
  QString out;
  out.reserve(text.size());
  for (qsizetype i = 0; i < text.size(); ++i) {
    if (text[i] != '\\' || i + 1 == text.size()) {
      out += text[i];
      continue;
    }
    const QChar c = text[++i];
    out += c == 'n' ? QChar('\n') : c == 'r' ? QChar('\r') : c == '0' ? QChar(0) : c;
  }
  return out;
}

static QByteArray Written(const Content& content) {
  QByteArray text;
  for (const auto& [section, keys] : content) {
    text += (text.isEmpty() ? "[" : "\n[") + Escaped(section) + "]\n";
    for (const auto& [key, value] : keys) text += Escaped(key, true) + '=' + Escaped(value) + '\n';
  }
  return text.isEmpty() ? "\n" : text;  // an empty file is one that was cut
}

// False when some line is no setting, or lacks its end: the file was cut there, and what stands in the line may be half
// a value. All others are read.
static bool Read(const QByteArray& bytes, Content& content) {
  QByteArrayList lines = bytes.split('\n');
  // The piece after the last line break is empty in a whole file and the cut line in any other. An
  // empty file has no line break and so counts as damaged.
  lines.removeLast();
  bool good = bytes.endsWith('\n');
  NamedList<QString>* section = nullptr;
  for (QByteArray& line : lines) {
    if (line.endsWith('\r')) line.chop(1);  // from an editor: that of a value is written as an escape
    if (line.isEmpty()) continue;
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString text = decoder(line);
    if (decoder.hasError() || text.contains(QChar(0))) {
      good = false;
    } else if (text.startsWith('[') && text.endsWith(']')) {
      section = &content[Unescaped(text.mid(1, text.size() - 2))];
    } else {
      // Looks for the first "=" that is not escaped: in "a\=b=1" the backslash skips two
      // characters and the search ends at 4, which gives the key "a=b". A backslash at the end
      // carries it past the size, and the line is then no setting.
      qsizetype end = 0;
      while (end < text.size() && text[end] != '=') end += text[end] == '\\' ? 2 : 1;
      if (section && end < text.size()) {
        (*section)[Unescaped(text.left(end))] = Unescaped(text.mid(end + 1));
      } else {
        good = false;
      }
    }
  }
  return good;
}

SettingsStore::SettingsStore(const QString& folder) : folder(folder) {}

// With signals blocked, a failure of this last save is not reported.
SettingsStore::~SettingsStore() {
  blockSignals(true);
  Save();
}

SettingsStore::File& SettingsStore::Open(const QString& application) {
  std::shared_ptr<File>& file = files[application];
  if (!file) {
    file = std::make_shared<File>();
    // Percent-encoding keeps a slash from naming a subfolder: "A/b" is stored as "a%2Fb.settings".
    file->path = folder + QString::fromLatin1(QUrl::toPercentEncoding(application.toLower())) + ".settings";
    if (QFile::exists(file->path)) {
      const QByteArray bytes = ReadFile(file->path);
      file->faulty = bytes.isNull() || !Read(bytes, file->content);
      // A faulty file is due for saving without any change of a value, so that Save() puts it
      // aside and reports it.
      if (file->faulty) Changed();
    }
  }
  return *file;
}

// Changes made until the timer fires share one save. Without an application object no timer
// starts, and they wait for Save() or the destructor.
void SettingsStore::Changed() {
  if (saveIsDue || !QCoreApplication::instance()) return;
  saveIsDue = true;
  Timer::singleShot(900, this, [this] { Save(); });
}

QString SettingsStore::Get(const QString& application, const QString& section, const QString& key,
                           const QString& fallback) {
  const auto* keys = Open(application).content.Find(section);
  const QString* value = keys ? keys->Find(key) : nullptr;
  return value ? *value : fallback;
}

void SettingsStore::Set(const QString& application, const QString& section, const QString& key, const QString& value) {
  File& file = Open(application);
  const auto* keys = file.content.Find(section);
  const QString* stored = keys ? keys->Find(key) : nullptr;
  // An equal value is no change, so it does not override what another instance has saved
  // meanwhile.
  if (stored && *stored == value) return;
  file.content[section][key] = value;
  file.changes.values[section][key] = value;
  Changed();
}

void SettingsStore::Delete(const QString& application, const QString& section, const QString& key) {
  File& file = Open(application);
  if (!file.content.Find(section) || !file.content[section].Remove(key)) return;
  file.changes.values[section][key] = std::nullopt;
  Changed();
}

QStringList SettingsStore::Sections(const QString& application) {
  QStringList names;
  for (const auto& section : Open(application).content) names += section.first;
  return names;
}

QStringList SettingsStore::Keys(const QString& application, const QString& section) {
  QStringList names;
  if (const auto* keys = Open(application).content.Find(section)) {
    for (const auto& key : *keys) names += key.first;
  }
  return names;
}

void SettingsStore::MoveSection(const QString& application, const QString& from, const QString& to) {
  const auto* source = Open(application).content.Find(from);
  // Names that differ only in case are one section, which would be copied onto itself and then
  // deleted.
  if (!source || Name{from} == Name{to}) return;
  // A copy, because Set may add to the very list that holds the source.
  const NamedList<QString> moved = *source;
  for (const auto& [key, value] : moved) Set(application, to, key, value);
  DeleteSection(application, from);
}

void SettingsStore::DeleteSection(const QString& application, const QString& section) {
  File& file = Open(application);
  if (!file.content.Remove(section)) return;
  // Values noted earlier must go too, or ApplyTo would put them back after the deletion.
  file.changes.values.Remove(section);
  file.changes.deletedSections[section] = true;
  Changed();
}

void SettingsStore::DeleteApplication(const QString& application) {
  File& file = Open(application);
  file.content.Clear();
  file.changes = {};
  file.changes.all = true;
  Changed();
}

bool SettingsStore::Save() {
  // Cleared first, so that a change made by a receiver of Failed starts a new timer.
  saveIsDue = false;
  QStringList reports;
  bool saved = true;
  for (const auto& entry : files) {
    // The call stands before the "&&", so one failure does not keep the other files from being
    // saved.
    saved = Save(*entry.second, reports) && saved;
  }
  // Told after the loop, as a receiver may open another application and so alter the list.
  for (const QString& report : reports) Q_EMIT Failed(report);
  return saved;
}

// Where a damaged file is kept: the first free name, or the one that holds it already.
static QString NameAside(const QString& path, const QByteArray& bytes) {
  QString aside = path + ".damaged";
  for (int i = 2; QFile::exists(aside) && ReadFile(aside) != bytes; ++i) aside = path + ".damaged" + QString::number(i);
  return aside;
}

// On failure the content and the noted changes stay as they are for the next attempt.
bool SettingsStore::Save(File& file, QStringList& reports) {
  if (!file.faulty && !file.changes.Any()) return true;
  const auto fail = [&](const QString& reason) {
    if (!file.reported) reports += "The settings can not be saved in " + file.path + ": " + reason;
    file.reported = true;
    return false;
  };

  // Held from reading to writing, so that no other instance saves in between and loses its values.
  ProcessLock lock(file.path + ".lock");
  if (!lock.Take(2000)) return fail("another program is using the file.");
  Content merged;
  QString aside, error;
  if (QFile::exists(file.path)) {
    const QByteArray bytes = ReadFile(file.path, &error);
    if (bytes.isNull()) return fail(error);
    if (!Read(bytes, merged)) {
      aside = NameAside(file.path, bytes);
      // The damaged bytes must be kept elsewhere before the file is overwritten; if that fails, it
      // is left alone.
      if (!WriteFile(aside, bytes, &error)) return fail(error);
    }
  }
  file.changes.ApplyTo(merged);
  if (!WriteFile(file.path, Written(merged), &error)) return fail(error);
  if (!aside.isEmpty()) {
    reports += "The settings file " + file.path +
               " was damaged. What could be read of it is used; the damaged file is kept as " + aside;
  }
  file.content = std::move(merged);
  file.changes = {};
  file.faulty = file.reported = false;
  return true;
}

SettingsStore& Settings() {
  static SettingsStore store(DataFolder());
  // The connection is made once, at the first call, so the application object must exist by then.
  [[maybe_unused]] static const auto savedAtExit =
      QObject::connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, &store, [] { store.Save(); });
  return store;
}

}  // namespace platform
