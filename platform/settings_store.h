#pragma once

#include <QObject>
#include <QStringList>
#include <memory>
#include <optional>

#include "platform/named_list.h"

namespace platform {

// Texts by application, section and key. Section and key ignore case; values are kept as written. Each application has
// a readable file of its own that is at most a second behind; instances of the program that run side by side share it.
class SettingsStore : public QObject {
  Q_OBJECT
 public:
  explicit SettingsStore(const QString& folder);
  ~SettingsStore() override;

  QString Get(const QString& application, const QString& section, const QString& key, const QString& fallback = {});
  void Set(const QString& application, const QString& section, const QString& key, const QString& value);
  void Delete(const QString& application, const QString& section, const QString& key);

  QStringList Sections(const QString& application);
  QStringList Keys(const QString& application, const QString& section);  // in the order in which they were first set
  // Into a section that exists the values are merged; its other keys stay.
  void MoveSection(const QString& application, const QString& from, const QString& to);
  void DeleteSection(const QString& application, const QString& section);
  void DeleteApplication(const QString& application);

  // Writes now what has changed; false when some file could not be written. It is tried again with the next change.
  bool Save();

 Q_SIGNALS:
  // Told once in words: a file is damaged (it is kept aside) or can not be read or written.
  void Failed(const QString& text);

 private:
  struct File;
  File& Open(const QString& application);
  void Changed();
  bool Save(File& file, QStringList& reports);

  QString folder;
  NamedList<std::shared_ptr<File>> files;
  bool saveIsDue = false;
};

// The store of this program, in DataFolder().
SettingsStore& Settings();

}  // namespace platform
