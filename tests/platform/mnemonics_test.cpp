#include "platform/forms/mnemonics.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMenuBar>
#include <QPushButton>

#include "platform/forms/colours.h"

namespace {

TEST(Mnemonics, EveryCaptionGetsALetterOfItsOwn) {
  const std::pair<const char*, const char*> cases[] = {
      {"Save|Save As|Save Image", "&Save|Save &As|Save &Image"},
      {"Open|Print Options|Pause", "&Open|&Print Options|P&ause"},
      {"Exit|E&xport|E&xtra", "&Exit|E&xport|Ex&tra"},  // a translator's mark holds, but only once
      {"ab|a", "a&b|&a"},                               // the first makes room
      {"a|A|...", "&a|A|..."},
      {"R && D|R\tCtrl+I", "R && &D|&R\tCtrl+I"},
      {"Öffnen|öl", "&Öffnen|ö&l"},
  };
  for (const auto& [plain, marked] : cases) {
    const QStringList once = platform::WithMnemonics(QString(plain).split('|'));
    EXPECT_EQ(once.join('|').toStdString(), marked);
    EXPECT_EQ(platform::WithMnemonics(once), once);
  }
}

TEST(Mnemonics, MenusHaveThemInEveryLanguageAndLeaveThoseOfButtons) {
  platform::ApplyLooks(*qApp);
  QWidget window;
  new QPushButton("&Fix", &window);
  auto* bar = new QMenuBar(&window);
  QMenu* file = bar->addMenu("File");
  const QAction* open = file->addAction("Open");
  window.show();
  EXPECT_EQ(file->title().toStdString(), "F&ile");
  file->setTitle("Datei");
  EXPECT_EQ(file->title().toStdString(), "&Datei");
  file->popup({});
  EXPECT_EQ(open->text().toStdString(), "&Open");
}

}  // namespace
