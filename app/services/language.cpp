/*
 * Keeps the texts in one table and lends them out by writable reference.
 */
#include "app/services/language.h"

#include <array>

namespace app {

QString& LangText(int entry) {
  static std::array<QString, 901> texts;
  static QString none;
  // Drops whatever an earlier caller wrote through the reference.
  none.clear();
  return entry >= 0 && entry < int(texts.size()) ? texts[entry] : none;
}

}  // namespace app
