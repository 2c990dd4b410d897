#include "app/services/text/language.h"

#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "app/services/hooks.h"
#include "app/services/program.h"
#include "app/services/settings/settings.h"
#include "app/services/windows/messages.h"
#include "app/services/windows/translation.h"
#include "platform/files.h"
#include "platform/forms/controls.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "shared/channel_fields.h"

using namespace app;
using namespace platform;

namespace {

class Language : public testing::Test {
 protected:
  void SetUp() override {
    for (int i = 0; i <= 900; ++i) LangText(i, {});
    LanguageSettings = {};
  }
  void TearDown() override {
    QFile::remove(DataFolder() + "Test.lan");
    QFile::remove(DataFolder() + "Test-help.lan");
  }
  void Load(const QByteArray& content) {
    WriteFile(DataFolder() + "Test.lan", content);
    LanguageSettings.name = "Test";
    LoadLanguage();
  }
  MessageAnswers messages;
};

TEST_F(Language, ThePositionOfALineDecidesItsNumber) {
  LangText(4, "kept");
  Load("# comment;\r\n\r\n7;Hello\r\n1;two\\rlines; and more\r\nno number\r\nnor here\r\n;\r\n#charset=238\r\n");
  EXPECT_EQ(LangText(1), "Hello");
  EXPECT_EQ(LangText(2), "two\r\nlines; and more");
  EXPECT_EQ(LangText(3), "");
  EXPECT_EQ(LangText(4), "kept");
  EXPECT_EQ(LanguageSettings.currentCharset, 238);
  ASSERT_EQ(messages.shown.size(), 1);
  EXPECT_EQ(messages.shown[0].text, "Language File TEST.LAN' has an error at line 3\r\n\r\n'no number'");
  Load("1;Only");
  EXPECT_EQ(LanguageSettings.currentCharset, 0);
}

TEST_F(Language, EnglishStandsInForAMissingLanguage) {
  int loads = 0;
  hooks::LoadChannelSettings = [&] { ++loads; };
  LanguageSettings.name = "French";
  LoadLanguage();
  DisconnectHooks();
  EXPECT_EQ(LanguageSettings.name, "English");
  EXPECT_EQ(LangText(189), "About");
  EXPECT_FALSE(HelpText(1).isEmpty());
  EXPECT_EQ(loads, 2);
  ASSERT_EQ(messages.shown.size(), 1);
  EXPECT_EQ(messages.shown[0].text, "File 'FRENCH.LAN' not found!");
  EXPECT_EQ(LangText(901), "");
}

TEST_F(Language, HelpEntriesKeepFieldAndExplanation) {
  WriteFile(DataFolder() + "Test-help.lan", "1;Rollers;Number of rollers\\rfront and rear\r\nnothing\r\n");
  Load("1;x");
  EXPECT_EQ(HelpText(1), "Rollers;Number of rollers\\rfront and rear");
  EXPECT_EQ(HelpText(2), "");
}

TEST_F(Language, NamesTheChannelsThatTheUserHasNotNamed) {
  using namespace shared;
  const auto owned = std::make_unique<engine::QVView41>();
  EngineControl = owned.get();
  const auto channel = [&](int key) {
    const int index = EngineControl->FindGch(key);
    return EngineControl->Gch(index, ch_name).toString() + '|' + EngineControl->Gch(index, ch_unit).toString();
  };
  EngineControl->Gch(EngineControl->FindGch(0x3A), ch_unit, "x");
  Settings().Set(settingsOwner, "channels", "32_name", "My power");
  Settings().Set(settingsOwner, "channels", "33_cfg", "Torque|lbf");
  EngineControl->Gch(EngineControl->FindGch(0x33), ch_unit, "lbf");
  Load("#CHARSET=204\n#channels\n1;Engine speed|rpm\n3A;Rear|\n32;Power|kW\n33;Torque|Nm\nFE1;Nobody|s\n;None|s\n");
  EXPECT_EQ(channel(49), "Engine speed|rpm");
  EXPECT_EQ(channel(0x3A), "Rear|x");
  EXPECT_EQ(channel(0x32), "My power|kW");
  EXPECT_EQ(channel(0x33), "Torque|lbf");
  EXPECT_EQ(ChannelNames(EngineControl->FindGch(0x32)), "Power");
  EXPECT_EQ(EngineControl->CharSet(), 204);
  EXPECT_TRUE(messages.shown.empty());
  Settings().DeleteSection(settingsOwner, "channels");
}

class frmTagged : public Form {
 public:
  frmTagged() : Form("frmTagged", "Design", 5) {
    Menus({Menu("mnFile", "File", 12, {Entry("mnOpen", "Open", 12), Entry("mnRecentFile(0)", "a.qvx", 12)})});
    Content(Column{
        start = Button("start", "a", 12),
        tipped = Button("tipped", "b", 12, Tip{"own"}),
        only = Button("only", "c", "~13"),
        star = Button("star", "d", "*"),
        empty = Button("empty", "e", 14),
        text = Text("text", 12),
        big = Label("big", "f", 15, FontSize{30}),
        tabs = Tabs("tabs", {{"Page", 16, Column{Frame("fra", "g", 16, Back{0xFF}, Column{"x"})}}}),
        plain = Check("plain", "h"),
    });
  }
  QPushButton *start, *tipped, *only, *star, *empty;
  QLineEdit* text;
  QLabel* big;
  QTabWidget* tabs;
  QCheckBox* plain;
};

TEST_F(Language, TagsGiveCaptionsAndTooltips) {
  LangText(5, "Title");
  LangText(12, "  Start~Begins the run ");
  LangText(13, " Only a tip ");
  LangText(15, "HP && TQ");
  LangText(16, "Weather");
  frmTagged form;
  form.text->setText("typed");
  TranslateForm(&form, true);
  EXPECT_EQ(form.windowTitle(), "Title");
  EXPECT_EQ(form.start->text() + "|" + form.start->toolTip(), "Start|Begins the run");
  EXPECT_EQ(form.tipped->text() + "|" + form.tipped->toolTip(), "Start|own");
  EXPECT_EQ(form.only->text() + "|" + form.only->toolTip(), "c|Only a tip");
  EXPECT_EQ(form.star->text() + form.empty->text() + form.text->text(), "detyped");
  EXPECT_EQ(form.big->text(), "HP & TQ");
  EXPECT_EQ(form.tabs->tabText(0), "Weather");
  EXPECT_EQ(form.Find<QAction>("mnOpen")->text() + form.Find<QAction>("mnRecentFile", 0)->text(), "Starta.qvx");
  EXPECT_EQ(LanguageSettings.font, "Arial");
  EXPECT_EQ(form.big->font().pointSizeF(), 30);
  EXPECT_EQ(form.start->font().family(), "Arial");
  EXPECT_EQ(BackColour(form.Find("fra")), windowColour);
  LanguageSettings.fontSize = 2;
  TranslateForm(&form);
  EXPECT_EQ(form.big->font().pointSizeF(), 8);
}

TEST_F(Language, TranslatorsSeeTheNumbers) {
  LangText(700, "beyond the file");
  Load(QByteArray("1;x\n").repeated(11) + "12;Start\n");
  frmTagged form;
  ToggleTranslatorMode(&form, 120, 0);
  EXPECT_EQ(form.start->text(), "a");
  ToggleTranslatorMode(&form, 120, 2);
  EXPECT_EQ(form.start->text(), "(12) Start");
  ToggleTranslatorMode(&form, 120, 2);
  EXPECT_EQ(form.start->text(), "Start");
  EXPECT_EQ(LangText(700), "beyond the file");
}

// Past buttons and tick boxes: a space that is typed next would press them.
TEST_F(Language, EnterInANumericFieldGoesToTheNextOrToTheButtonThatConfirms) {
  class frmNumbers : public Form {
   public:
    frmNumbers() : Form("frmNumbers") {
      Content(Column{one = Text("one"), IconButton("help", "help"), Button("clear", "Clear"), Check("tick", "Tick"),
                     two = Text("two"), Button("start", "Start", Deliberate), Button("back", "Back"),
                     ok = Button("ok", "OK", Confirms)});
    }
    void KeyPress(int& character) override { NumericKeyFilter(character); }
    QLineEdit *one, *two;
    QPushButton* ok;
  } form;
  form.show();
  RunEvents();
  form.one->setFocus();
  QTest::keyClicks(form.one, "1,5");
  QTest::keyClick(form.one, Qt::Key_Return);
  EXPECT_EQ(form.one->text(), "1.5");
  EXPECT_TRUE(form.two->hasFocus());
  QTest::keyClick(form.two, Qt::Key_Return);
  EXPECT_TRUE(form.ok->hasFocus());
}

}  // namespace
