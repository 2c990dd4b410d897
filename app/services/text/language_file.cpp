#include <QDir>

#include "app/services/hooks.h"
#include "app/services/program.h"
#include "app/services/settings/settings.h"
#include "app/services/text/language.h"
#include "app/services/text/numbers.h"
#include "app/services/windows/messages.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/channel_fields.h"

namespace app {

// The lines of a file with either kind of line end; no line after the last end.
static QStringList Lines(const QByteArray& content) {
  QStringList lines = platform::FromBytes(content).replace("\r\n", "\n").split('\n');
  if (lines.last().isEmpty()) lines.removeLast();
  return lines;
}

static int FindChannel(const QString& key) {
  if (!EngineControl || key.isEmpty()) return -1;
  return EngineControl->FindGch(key.size() == 1 ? platform::ToBytes(key)[0] & 0xFF : HexToLong(key));
}

// "key;name|unit". A name that the user gave the channel stays, and the unit of one that he or a preset has set up.
static void NameChannel(QString line, int& lastIndex) {
  using namespace shared;
  const int index = FindChannel(PopToken(line, ';'));
  if (!EngineControl) return;
  lastIndex = index;
  if (index < 0 || index > 255) return;
  const QString name = PopToken(line, '|');
  ChannelNames(index, name);
  const QString key = HexText(EngineControl->Gch(index, ch_key).toInt());
  const auto stored = [&key](const char* what) {
    return platform::Settings().Get(settingsOwner, "channels", key + what);
  };
  const QString own = stored("_name");
  EngineControl->Gch(index, ch_name, own.isEmpty() ? name : own);
  const bool isSetUp = !stored("_cfg").isEmpty() || EngineControl->Gch(index, ch_user_type).toInt() != 0;
  if (!line.isEmpty() && !isSetUp) EngineControl->Gch(index, ch_unit, line);
}

QStringList LanguageNames() {
  QStringList names;
  for (const QString& folder : {platform::DataFolder(), platform::ProgramFolder()}) {
    for (const QString& file : QDir(folder).entryList({"*.lan"}, QDir::Files)) {
      const QString name = file.chopped(4);
      if (!name.endsWith("-help", Qt::CaseInsensitive) && !names.contains(name, Qt::CaseInsensitive)) names << name;
    }
  }
  return names;
}

bool LoadLanguageFile() {
  const auto tellEngine = [] {
    if (EngineControl) EngineControl->CharSet(LanguageSettings.currentCharset);
  };
  LanguageSettings.currentCharset = LanguageSettings.charset;
  tellEngine();
  hooks::LoadChannelSettings();

  const QString file = LanguageSettings.name.toUpper() + ".LAN";
  const QString path = platform::FindFile(LanguageSettings.name + ".lan");
  if (path.isEmpty()) {
    const QString text = LangText(texts::FileNotFound).isEmpty() ? QStringLiteral("File '%s' not found!")
                                                                 : LangText(texts::FileNotFound);
    ShowMessage(QString(text).replace("%s", file), MessageIcon::Warning);
    return false;
  }
  const QByteArray content = platform::ReadFile(path);
  if (content.isNull()) {
    ShowMessage("File " + file + "' not found!", MessageIcon::Warning);
    return false;
  }

  int entry = 0, channel = 0;
  bool channels = false, reported = false;  // a damaged file is told of once, not line by line
  for (QString line : Lines(content)) {
    line.replace("\\r", "\r\n");
    if (line.isEmpty()) continue;
    if (line.startsWith('#')) {
      const QString key = PopToken(line, '=').toUpper();
      if (key == "#CHARSET") LanguageSettings.currentCharset = ToInteger(TextValue(line));
      if (key == "#CHANNELS") channels = true;
    } else if (!line.contains(';')) {
      if (std::exchange(reported, true)) continue;
      ShowMessage(QStringLiteral("Language File %1' has an error at line %2\r\n\r\n'%3'")
                      .arg(file)
                      .arg((channels ? channel : entry) + 1)
                      .arg(line),
                  MessageIcon::Warning, "Language");
    } else if (channels) {
      NameChannel(line, channel);
    } else {
      PopToken(line, ';');
      LangText(++entry, line);
    }
  }
  tellEngine();
  return true;
}

bool LoadHelpTexts(const QString& language) {
  const QString path = platform::FindFile(language + "-help.lan");
  if (path.isEmpty()) return false;
  const QByteArray content = platform::ReadFile(path);
  if (content.isNull()) return true;
  int entry = 0;
  for (QString line : Lines(content)) {
    PopToken(line, ';');
    HelpText(++entry, line);
  }
  return true;
}

void LoadLanguage() {
  if (!LoadLanguageFile()) {
    LanguageSettings.name = "English";
    LoadLanguageFile();
  }
  if (!LoadHelpTexts(LanguageSettings.name)) LoadHelpTexts("English");
}

}  // namespace app
