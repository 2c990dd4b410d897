#pragma once

#include <QStringList>
#include <cstdint>

#include "app/services/text/texts.h"

// The texts of the program by number. They come from language files, which lie with the program or with the user.
namespace app {

// The text of the current language by its number, 0 to 900; every other number gives an empty one.
const QString& LangText(int entry);
const QString& HelpText(int entry);      // 0 to 100: "field name;explanation"
const QString& ChannelNames(int index);  // of the language, by the engine's channel index, 0 to 255

// For those who read languages: a number outside the table is passed over.
void LangText(int entry, const QString& text);
void HelpText(int entry, const QString& text);
void ChannelNames(int index, const QString& name);

// Settings of section "menu", which the configuration loads and saves.
struct LanguageChoice {
  QString name;  // of the language file, without ".lan"
  QString font;  // empty until the first window is translated
  float fontSize = 8.25f;
  int16_t charset = 0;         // Windows character set of the fonts, unless the language file names another
  int16_t currentCharset = 0;  // the one that holds now; no setting
};
extern LanguageChoice LanguageSettings;

QStringList LanguageNames();  // of the files that there are
// Reads the texts of the language and its help; without its file, of "English". What a file lacks stays as it was.
void LoadLanguage();
bool LoadLanguageFile();                      // false when there is none
bool LoadHelpTexts(const QString& language);  // false when there are none

}  // namespace app
