#include "app/services/windows/fonts.h"

#include <QFontDatabase>
#include <QScopedValueRollback>

#include "app/services/windows/messages.h"

namespace app {

static QFontDatabase::WritingSystem WritingSystemOf(int charset) {
  static const std::map<int, QFontDatabase::WritingSystem> systems = {{0, QFontDatabase::Latin},
                                                                      {2, QFontDatabase::Symbol},
                                                                      {77, QFontDatabase::Latin},
                                                                      {128, QFontDatabase::Japanese},
                                                                      {129, QFontDatabase::Korean},
                                                                      {130, QFontDatabase::Korean},
                                                                      {134, QFontDatabase::SimplifiedChinese},
                                                                      {136, QFontDatabase::TraditionalChinese},
                                                                      {161, QFontDatabase::Greek},
                                                                      {162, QFontDatabase::Latin},
                                                                      {163, QFontDatabase::Vietnamese},
                                                                      {177, QFontDatabase::Hebrew},
                                                                      {178, QFontDatabase::Arabic},
                                                                      {186, QFontDatabase::Latin},
                                                                      {204, QFontDatabase::Cyrillic},
                                                                      {222, QFontDatabase::Thai},
                                                                      {238, QFontDatabase::Latin}};
  const auto found = systems.find(charset);
  return found == systems.end() ? QFontDatabase::Any : found->second;
}

int EnumerateFonts(QComboBox* list, bool allFontTypes, const QString& faceName, int charset) {
  static bool running = false;
  if (running) return 0;
  const QScopedValueRollback guard(running, true);
  if (charset < 0 || charset > 255) {
    ShowMessage("Overflow", MessageIcon::Warning, "Charset");
    charset = 0;
  }
  list->clear();
  if (!faceName.isEmpty()) {
    for (const auto system : QFontDatabase::writingSystems(faceName)) {
      list->addItem(QFontDatabase::writingSystemName(system));
    }
    return 1;
  }
  for (const QString& family : QFontDatabase::families(WritingSystemOf(charset))) {
    if (QFontDatabase::isPrivateFamily(family)) continue;
    if (allFontTypes || QFontDatabase::isSmoothlyScalable(family)) list->addItem(family);
  }
  return 1;
}

}  // namespace app
