#include "app/reports/preview/frm_print_columns.h"

#include "app/reports/ticked_list.h"
#include "app/testfiles/testfiles.h"

namespace app {

using namespace platform;

frmPrintColumns::frmPrintColumns() : ProgramWindow("frmPrintColumns", "Print Columns", {}, Translated | EscCloses) {
  QMenu* menu = PopupMenu(this, "mnShowData",
                          {Entry("mnShowAll", "Show All", [this] { TickAll(lst, true); }),
                           Entry("mnHideAll", "Hide All", [this] { TickAll(lst, false); })});
  Content(Column{lst = List("lst", RightClick{menu}),
                 ButtonRow{Button("cmdAceptar", "Ok", Confirms, [this] { Store(); }),
                           Button("cmdCancel", "Cancel", Cancels, [this] { close(); })}});
  resize(340, 560);
}

void frmPrintColumns::Load() {
  for (int number = 0; number < column::Count; ++number) {
    const QString& heading = Tests.Caption(number);
    if (!heading.isEmpty()) AddTickable(lst, heading, number, PrintColumns[size_t(number)] == 1);
  }
}

void frmPrintColumns::Store() {
  const std::vector<int> ticked = TickedNumbers(lst);
  for (int number = 0; number < column::Count; ++number) {
    const int flag = PrintColumns[size_t(number)] = int16_t(std::ranges::count(ticked, number));
    SaveSettingValue(settingsOwner, "print", QString::asprintf("print_column_%02d", number), flag);
  }
  close();
}

}  // namespace app
