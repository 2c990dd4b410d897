#include "app/services/text/language.h"

#include <array>

namespace app {

LanguageChoice LanguageSettings;

namespace {

template <int count>
class Table {
 public:
  const QString& operator[](int entry) const {
    static const QString none;
    return Has(entry) ? texts[size_t(entry)] : none;
  }
  void Set(int entry, const QString& text) {
    if (Has(entry)) texts[size_t(entry)] = text;
  }

 private:
  static bool Has(int entry) { return entry >= 0 && entry < count; }
  std::array<QString, size_t(count)> texts;
};

Table<901> langTexts;
Table<101> helpTexts;
Table<256> channelNames;

}  // namespace

const QString& LangText(int entry) {
  return langTexts[entry];
}
const QString& HelpText(int entry) {
  return helpTexts[entry];
}
const QString& ChannelNames(int index) {
  return channelNames[index];
}

void LangText(int entry, const QString& text) {
  langTexts.Set(entry, text);
}
void HelpText(int entry, const QString& text) {
  helpTexts.Set(entry, text);
}
void ChannelNames(int index, const QString& name) {
  channelNames.Set(index, name);
}

}  // namespace app
