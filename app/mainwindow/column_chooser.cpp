#include "app/mainwindow/column_chooser.h"

#include "app/config/config.h"
#include "app/testfiles/testfiles.h"

namespace app {

using namespace platform;

namespace {

struct ColumnSet {
  const char *menu, *entries;
  QString caption;
  std::vector<std::pair<int, int>> columns;  // first and last

  bool Holds(int column) const {
    return std::ranges::any_of(columns,
                               [column](auto range) { return column >= range.first && column <= range.second; });
  }
};

std::vector<ColumnSet> ColumnSets() {
  return {{"pmdyno", "pmdyno0", LangText(texts::DynoColumns), {{48, 51}, {54, 62}, {68, 68}, {84, 84}}},
          {"pmdevice", "pmdevice0", LangText(texts::DeviceColumns), {{27, 27}, {47, 47}, {73, 73}, {75, 83}}},
          {"pmvehicle", "pmvehicle0", "[Vehicle]", {{10, 14}, {16, 16}, {43, 46}, {86, 86}}},
          {"pmweather", "pmweather0", LangText(texts::WeatherColumns), {{31, 35}, {38, 38}}},
          {"pmSW", "pmSW0", "[SW]", {{70, 72}}},
          {"pmFilters", "pmFilter0", "[Filters]", {{52, 53}, {87, 94}}},
          {"pmCorrections", "pmCorrections0", "[Corrections]", {{17, 23}, {36, 37}, {39, 39}, {63, 65}, {95, 95}}}};
}

void ToggleGridColumn(FlexGrid* grd, int column) {
  grd->ColWidth(column, grd->ColWidth(column) > 0 ? 0 : 600);
  SaveGridColumnWidths();
}

}  // namespace

QMenu* BuildColumnMenus(FlexGrid* grd) {
  delete grd->findChild<QMenu*>("pmColumnTitle");
  QMenu* chooser = PopupMenu(grd, "pmColumnTitle", {Entry("pmHideColumns", LangText(texts::HideAll), [grd] {
                               for (int col = column::PeakAuxTorque; col < column::Count; ++col) grd->ColWidth(col, 0);
                             })});
  chooser->setTitle(LangText(texts::Columns));
  chooser->addSeparator();
  const std::vector<ColumnSet> sets = ColumnSets();
  std::vector<QMenu*> menus;
  for (const ColumnSet& set : sets) menus.push_back(Named(new QMenu(set.caption, chooser), set.menu));
  for (int col = 0; col < column::Count; ++col) {
    if (Tests.Caption(col).isEmpty()) continue;
    const auto set = std::ranges::find_if(sets, [col](const ColumnSet& set) { return set.Holds(col); });
    QMenu* menu = set == sets.end() ? chooser : menus[size_t(set - sets.begin())];
    QAction* entry = menu->addAction(QString(Tests.Caption(col)).replace('&', "&&"));
    entry->setObjectName(At(set == sets.end() ? "pmColumn0" : set->entries, col));
    entry->setCheckable(true);
    entry->setChecked(grd->ColWidth(col) > 0);
    QObject::connect(entry, &QAction::triggered, grd, [grd, col] { ToggleGridColumn(grd, col); });
  }
  for (QMenu* menu : menus) chooser->addMenu(menu);
  return chooser;
}

}  // namespace app
