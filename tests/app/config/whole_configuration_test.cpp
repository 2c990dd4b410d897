/*
 * Checks the loading and saving of the whole configuration, driven by the settings catalogue. The
 * general tests walk through the catalogue, change every setting they can and compare the texts
 * before and after; the others store chosen values and look at what a load and a save make of
 * them. Further tests cover defaults, travel in a file, presets of the installer and the choice of
 * language at the first start. Values pass between the store and the globals only through a load
 * or a save, so the order of these calls matters in each test.
 */
#include "app/config/whole_configuration.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>

#include "app/config/settings_catalogue.h"
#include "platform/files.h"
#include "shared/channel_fields.h"
#include "shared/rec_ctrl.h"
#include "tests/app/config/configured_program.h"

using namespace app;
using namespace shared;

namespace {

struct WholeConfiguration : ConfiguredProgram {};

void ForEverySetting(const std::function<void(const SettingsBlock&, const Setting&)>& step) {
  for (const SettingsBlock& block : SettingsCatalogue()) {
    for (const Setting& setting : block.settings) step(block, setting);
  }
}

// Puts a value of its own into every setting, as far as its place takes it.
void ChangeEverything(int seed) {
  int number = seed;
  ForEverySetting([&](const SettingsBlock&, const Setting& setting) {
    // Such settings would not come back from a load, so they get no value and use up no number.
    if (setting.traits & (NotLoaded | AlwaysDefault)) return;
    ++number;
    if (setting.place.setNumber) {
      // A setting with a small maximum gets that maximum, so two seeds may give it the same value.
      setting.place.setNumber(setting.most < number ? setting.most : number);
    } else if (setting.key == "path" || setting.key.endsWith("_path") || setting.key.endsWith("_folder")) {
      // Folders need an absolute path; a bare number would not be one.
      setting.place.setText("/tmp/" + QString::number(number));
    } else if (setting.place.text() == "Y" || setting.place.text() == "N") {
      // An odd seed gives "Y" and an even one "N", so the seeds 1001 and 2002 differ here too.
      setting.place.setText(seed % 2 ? "Y" : "N");
    } else {
      setting.place.setText(QString::number(number));
    }
  });
  // These two are set once more, within narrow bounds: the option becomes 3 with seed 1001 and 2
  // with 2002.
  Config.option = int16_t(1 + seed % 3);
  Config.AwdLinkCorrection = float(1 + seed % 7);
}

QMap<QString, QString> AllTexts() {
  QMap<QString, QString> texts;
  ForEverySetting([&](const SettingsBlock& block, const Setting& setting) {
    // Only what is both saved and loaded can be compared across a round trip.
    if (setting.traits & (NotSaved | NotLoaded)) return;
    texts[block.section + '/' + setting.key] = setting.place.text();
  });
  return texts;
}

TEST_F(WholeConfiguration, KeepsEverySetting) {
  LoadAllSettings();
  const auto defaults = AllTexts();
  ChangeEverything(1001);
  const auto changed = AllTexts();
  SaveAllSettings();
  // Other values are put in between, so that the load has to bring back the saved ones and cannot
  // pass by doing nothing.
  ChangeEverything(2002);
  LoadAllSettings();
  const auto loaded = AllTexts();

  int different = 0;
  for (auto i = changed.begin(); i != changed.end(); ++i) {
    EXPECT_EQ(loaded[i.key()], i.value()) << qPrintable(i.key());
    different += defaults[i.key()] != i.value();
  }
  // Only what has few values may have been at the new one by chance.
  EXPECT_GT(different, changed.size() - 20) << changed.size();
}

TEST_F(WholeConfiguration, EverySettingHasAPlaceOfItsOwn) {
  LoadAllSettings();
  ForEverySetting([](const SettingsBlock& block, const Setting& setting) {
    if (setting.traits & (NotLoaded | AlwaysDefault | NotSaved) || setting.key == "percent") return;
    const auto before = AllTexts();
    const QString text = setting.place.text();
    if (setting.place.setNumber) {
      const int none = setting.key == "ratio" ? 2 : 0;  // of gears: neither 0 nor 1 is one
      // The new number must differ from the old one: it is 1, unless the setting is 1 already.
      setting.place.setNumber(TextValue(text) == 1 ? none : 1);
    } else {
      // The new text must be one the place accepts: the other letter for yes or no, an absolute
      // path for a path, and "7" for the rest.
      setting.place.setText(text == "N" ? "Y" : text.startsWith('/') ? "/7" : "7");
    }
    const auto after = AllTexts();
    QStringList changed;
    for (auto i = before.begin(); i != before.end(); ++i) {
      // All settings are compared, so one that writes into the place of another shows up as a
      // second name.
      if (after[i.key()] != i.value()) changed += i.key();
    }
    const QString name = block.section + '/' + setting.key;
    // The engine works out the steady speeds from each other.
    static const QRegularExpression steady("modes/steady_.*_set");
    if (steady.match(name).hasMatch()) return;
    // Steady speeds that moved along are subtracted; exactly one other name, the setting's own,
    // may remain.
    EXPECT_EQ(changed.filter(steady).size() + 1, changed.size()) << qPrintable(name + ": " + changed.join(' '));
    EXPECT_TRUE(changed.contains(name)) << qPrintable(name);
  });
}

// What the settings hold, and what stands there after a load and a save.
TEST_F(WholeConfiguration, MendsWhatIsOutOfRange) {
  // Out of range does not have one outcome. A frequency of 5 is raised to 20 and a test length of
  // 1000000 cut to 720000, but option 7 falls back to 1. Whole numbers stop at 32767 and others at
  // the largest float. Text after a number is dropped, text without one gives 0, only a capital
  // "Y" is a yes, and colours are cut to 0xFFFFFF.
  const struct {
    const char *section, *key, *stored, *saved;
  } settings[] = {{"gauges", "gauges_updating_freq", "5", "20"},
                  {"gauges", "gauges_divider", "0", "1"},
                  {"enables", "max_vrx", "0", "4"},
                  {"scale", "percent", "0.2", "0.5"},
                  {"scale", "line_thickness", "-3", "1"},
                  {"COMMS", "TCP_port", "-5", "31099"},
                  {"main", "option", "7", "1"},
                  {"main", "max_test", "1000000", "720000"},
                  {"menu", "awd_link_correction", "0", "0.1"},
                  {"menu", "drivetrain_corr_enable", "y", "N"},
                  {"modes", "steady_rpm_set", "50000", "32767"},
                  {"TestData", "generate_testname", "99999", "32767"},
                  {"TestData", "weight", "1e300", "3.402823E+38"},
                  {"TestData", "displacement", "none", "0"},
                  {"enables", "PasswordLevel", "none", "0"},
                  {"menu", "font_size", " 8.25 points", "8.25"},
                  {"print", "print_bg_col0", "0xFF00", "0xFF00"},
                  {"print", "print_bg_col1", "0x1FFFFFF", "0xFFFFFF"},
                  {"popup", "popup_window_forecolor", "0xFFFF", "0xFFFF"},
                  {"InfoLabel", "label_color", "none", "0"},
                  {"print", "report_channel1", "4b", "4B"}};
  // All values are stored before a single load, so one bad setting must not spoil the others.
  for (const auto& setting : settings) Store(setting.section, setting.key, setting.stored);
  LoadAllSettings();
  SaveAllSettings();
  for (const auto& setting : settings) EXPECT_EQ(Stored(setting.section, setting.key), setting.saved) << setting.key;

  // A percent of 0 gives an offset of 1, whereas 0.2 was raised to 0.5 above. The other end of
  // max_vrx is 33.
  Store("scale", "percent", "0");
  Store("enables", "max_vrx", "99");
  LoadAllSettings();
  EXPECT_EQ(engine.offsetY(), 1);
  EXPECT_EQ(Config.max_vrx, 33);
}

TEST_F(WholeConfiguration, AnEmptyStoreGivesTheDefaults) {
  LoadAllSettings();
  EXPECT_EQ(Config.max_tests, 15);
  EXPECT_EQ(Config.table_compensation_str, "90;7|150;10|350;12|450;15");
  EXPECT_EQ(Config.CurrentTestHeader.displacement, -1);
  EXPECT_EQ(Config.column[5], 65);
  EXPECT_EQ(Config.report_channel[0], 74);
  EXPECT_EQ(LanguageSettings.name, "English");
  EXPECT_EQ(engine.GchKey(50, ch_max).toFloat(), 10);
  EXPECT_EQ(engine.GchKey(49, ch_max).toFloat(), 7000);
  EXPECT_EQ(DefaultFolder, platform::HomeFolder() + "DynoTests/");
  EXPECT_EQ(TestFolder, DefaultFolder);
  EXPECT_EQ(Config.save_path, DefaultFolder);
  // The load creates the folder as well as naming it.
  EXPECT_TRUE(QDir(DefaultFolder).exists());

  engine.GchKey(73, ch_visible, 1);
  SaveAllSettings();
  EXPECT_EQ(Stored("main", "sw_ver_date"), "4.1.85 / 9-NOV-2026");
  EXPECT_EQ(Stored("menu", "slip"), "1.01");
  EXPECT_EQ(Stored("channels", "view").size(), 255);
  // The text has one character for each channel, starting with channel 1, so channel 73 stands at
  // index 72.
  EXPECT_EQ(Stored("channels", "view")[72], '1');
  // "missing" is the answer for a key that was not written: not every setting is saved.
  EXPECT_EQ(Stored("main", "keep_gauges_open"), "missing");
}

TEST_F(WholeConfiguration, NothingIsSavedWhileItLoads) {
  // A save is hooked in as a step of the load. If it really ran, it would reach SaveAlarms and
  // fail the test.
  hooks::LoadStepTestSettings = SaveAllSettings;
  hooks::SaveAlarms = [] { FAIL(); };
  LoadAllSettings();
  EXPECT_FALSE(MainWindowLoading());
}

// Folders of another system can not be used here.
TEST_F(WholeConfiguration, ReadsFoldersOfOtherSystems) {
  // Backslashes become slashes and a closing slash is added. A path with a drive letter is given
  // up for the default folder.
  Store("main", "path", "/data\\tests");
  Store("main", "save_path", "c:\\DynoTests\\");
  LoadAllSettings();
  EXPECT_EQ(TestFolder, "/data/tests/");
  EXPECT_EQ(Config.save_path, DefaultFolder);
}

TEST_F(WholeConfiguration, TravelsInAFileWithoutWhatBelongsToTheComputer) {
  QTemporaryDir folder;
  const QString file = folder.path() + "/bench.cfg";
  LoadAllSettings();
  Config.max_tests = 7;
  Config.CurrentTestHeader.customer = "Ann";
  Config.style = 3;
  Config.ConfigurationPassword = ProtectPassword("secret");
  Config.UserLevel = 1;
  // The second argument is 1 for writing and 0 for reading. Until the file is closed, saves and
  // loads go through it.
  OpenSettingsFile(file, 1);
  SaveAllSettings();
  // The file must be closed before its text is read below.
  ASSERT_TRUE(CloseSettingsFile());
  const QByteArray text = platform::ReadFile(file);
  EXPECT_TRUE(text.startsWith("qv1_41\t|main\t|number_dynos\t|1\r\n"));
  EXPECT_TRUE(text.contains("gauges\t|style\t|3"));
  for (const char* local : {"Password", "scales_queue"}) EXPECT_FALSE(text.contains(local)) << local;
  // The level is left out of the file but still saved, in the computer's own store.
  EXPECT_EQ(Stored("enables", "PasswordLevel"), "1");

  Store("gauges", "style", "6");
  Store("main", "max_speed", "200");
  // One line is taken out, to show that a setting the file lacks is read from the store. The text
  // must match the saved line exactly, or nothing is removed.
  platform::WriteFile(file, QByteArray(text).replace("qv1_41\t|main\t|max_speed\t|300\r\n", ""));
  Config = {};
  OpenSettingsFile(file, 0);
  LoadAllSettings();
  CloseSettingsFile();
  EXPECT_EQ(Config.max_tests, 7);
  EXPECT_EQ(Config.CurrentTestHeader.customer, "Ann");
  EXPECT_EQ(Config.max_speed, 200);  // the file lacks it
  // The file says 3, but the style in the store wins; the password comes from the store in the
  // same way.
  EXPECT_EQ(Config.style, 6);
  EXPECT_TRUE(PasswordMatches("secret", Config.ConfigurationPassword));
}

TEST_F(WholeConfiguration, TheInstallerMayPresetTheFirstStart) {
  const QString file = platform::DataFolder() + "installation.ini";
  // Not all presets are taken as they stand: the level of 3 becomes 2, and the 4 dynos become 1.
  platform::WriteFile(file,
                      "qv1_41\t|menu\t|language\t|Deutsch\r\nqv1_41\t|main\t|number_dynos\t|4\r\n"
                      "qv1_41\t|gauges\t|style\t|2\r\nqv1_41\t|enables\t|PasswordLevel\t|3\r\n"
                      "qv1_41\t|dyno0\t|name\t|Workshop\r\n\r\n");
  StartConfiguration();
  LoadDynoProfile();
  EXPECT_EQ(LanguageSettings.name, "Deutsch");
  EXPECT_EQ(Config.style, 2);
  EXPECT_EQ(Config.UserLevel, 2);
  EXPECT_EQ(Config.DynoCount, 1);
  EXPECT_EQ(Config.DynoName, "Workshop");

  SaveAllSettings();
  // After the first save the store counts: the file still says 2, but the load gives 5.
  Store("gauges", "style", "5");
  LoadAllSettings();
  EXPECT_EQ(Config.style, 5);  // it counts once
  // The file lies in the data folder and would preset the starts of later tests.
  QFile::remove(file);
}

TEST_F(WholeConfiguration, TheFirstStartAsksForTheLanguage) {
  hooks::SaveAllSettings = SaveAllSettings;
  hooks::ChooseLanguage = [] { ShowFormSafe<frmLanguage>(true); };
  // StartConfiguration waits in the language window, so the answer has to be queued first. The
  // timer fires once that window runs its events.
  QTimer::singleShot(0, [] {
    auto* window = platform::Loaded<frmLanguage>();
    ASSERT_TRUE(window);
    EXPECT_EQ(SendUnitParameter(CMD_THR1, 0), "0.0");  // the bench works on, and an alarm may come
    window->cmbIdioma->addItem("Klingon");
    window->cmbIdioma->setCurrentText("Klingon");
    window->cmdAceptar->click();
  });
  StartConfiguration();
  EXPECT_EQ(LanguageSettings.name, "Klingon");
  EXPECT_EQ(Stored("menu", "language"), "missing");  // the settings are still being loaded
  SaveAllSettings();
  EXPECT_EQ(Stored("menu", "language"), "Klingon");

  // With the store emptied the question comes again; closing the window without an answer leaves
  // English.
  Forget();
  QTimer::singleShot(0, [] { platform::Get<frmLanguage>()->close(); });
  LoadAllSettings();
  EXPECT_EQ(LanguageSettings.name, "English");
}

}  // namespace
