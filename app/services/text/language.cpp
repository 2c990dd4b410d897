#include "app/services/text/language.h"

#include <array>

namespace app {

LanguageChoice LanguageSettings;

template <size_t count>
static QString& TextOf(std::array<QString, count>& texts, int entry) {
  static QString none;
  none.clear();
  return entry >= 0 && entry < int(count) ? texts[entry] : none;
}

QString& LangText(int entry) {
  static std::array<QString, 901> texts;
  return TextOf(texts, entry);
}

QString& HelpText(int entry) {
  static std::array<QString, 101> texts;
  return TextOf(texts, entry);
}

QString& ChannelNames(int index) {
  static std::array<QString, 256> names;
  return TextOf(names, index);
}

}  // namespace app
