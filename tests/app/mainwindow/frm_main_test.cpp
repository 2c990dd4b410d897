#include "tests/app/mainwindow/opened_window.h"

using namespace app;

using MainWindowLooks = OpenedWindow;

TEST_F(MainWindowLooks, ShowsEverythingSmallAndLarge) {
  SavePicture(window, "main_empty");
  for (int i = 1; i <= 10; ++i) AddRun(QString("Golf_GTI_%1").arg(i, 3, 10, QChar('0')), 0.9 + i * 0.02);
  SavePicture(window, "main_1366");
  for (const auto& [width, height] : {std::pair{1920, 1040}, {2560, 1400}}) {
    window.resize(width, height);
    SavePicture(window, "main_" + QString::number(width));
  }
}
