#include "app/mainwindow/frm_main.h"

#include <gtest/gtest.h>

#include "tests/support/picture.h"

using namespace app;

TEST(MainWindow, Opens) {
  platform::ApplyLooks(*qApp);
  frmMain* window = platform::Get<frmMain>();
  window->resize(1366, 740);
  window->show();
  SavePicture(*window, "main");
  window->close();
}
