// Whatever number stands in the settings, the program starts, connects, records and ends.
#include "tests/app/mainwindow/whole_program.h"

namespace {

class AbsurdSettings : public testing::TestWithParam<const char*> {
 protected:
  static void ReplaceAllNumbers() {
    platform::SettingsStore& store = platform::Settings();
    for (const QString& section : store.Sections(app::settingsOwner)) {
      for (const QString& key : store.Keys(app::settingsOwner, section)) {
        bool isNumber = false;
        store.Get(app::settingsOwner, section, key).toDouble(&isNumber);
        if (isNumber && section != "COMMS") WholeProgram::Preset(section, key, GetParam());
      }
    }
    store.Delete(app::settingsOwner, "frmMain", "grd_colwidth0");  // the columns are then fitted to the font
    const QString number = GetParam();
    WholeProgram::Preset("frmMain", "frmMain_window", QStringList(4, number).join(',') + ",0");
  }
};

TEST_P(AbsurdSettings, NeitherHangNorOverflow) {
  const app::MessageAnswers messages;
  const AnswerQuestions questions(app::frmMyMsgbox::No);
  WholeProgram program;
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  program.Restart(ReplaceAllNumbers);
  EXPECT_TRUE(program.AwaitConnection());
  program.bench.driver.Pull();
  for (const double seconds : {0.6, 3.0, 0.6}) {
    app::NextRunState(0);
    program.Pass(seconds);
  }
  app::IncrementTestNumber();
  EXPECT_GT(app::Config.CurrentTestHeader.test_num, 0);
  program.Window().grab();
}

INSTANTIATE_TEST_SUITE_P(Numbers, AbsurdSettings, testing::Values("2147483647", "1e999", "-1e19", "0"));

}  // namespace
