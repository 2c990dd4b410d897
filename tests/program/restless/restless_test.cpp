// An operator who does anything, anywhere, while runs are recorded and the link comes and goes. Run by hand, in a
// network of its own (CONTRIBUTING.md): what a seed does depends on the fonts and on what the windows hold.
#include <unistd.h>

#include <QDirIterator>
#include <QNetworkInterface>
#include <QScopedValueRollback>
#include <csignal>

#include "app/devices/devices.h"
#include "tests/program/restless/restless_operator.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

int RoundSetting(const char* name, int usual) {
  return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

bool HasOnlyLoopback() {
  return std::ranges::all_of(QNetworkInterface::allInterfaces(), [](const QNetworkInterface& adapter) {
    return adapter.flags().testFlag(QNetworkInterface::IsLoopBack) ||
           !adapter.flags().testFlag(QNetworkInterface::IsUp);
  });
}

// No other program can be found, and every file lands in the test's own home.
void StayAtHome() {
  const QByteArray home = platform::DataFolder().toUtf8();
  for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "PATH"}) qputenv(name, home);
  QDir::setCurrent(home);
}

QStringList StoredTests() {
  QStringList paths;
  QDirIterator files(platform::HomeFolder() + "DynoTests", {"*.qvx"}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) paths += files.next();
  paths.sort();
  return paths;
}

void DisturbTheBench(SafetyBench& program, RestlessOperator& hands) {
  const int event = hands.Below(12);
  hands.Note(QString("bench event %1").arg(event));
  if (event == 0) return program.bench.Unplug();
  if (event == 1) return program.bench.CloseInMidFrame();
  program.bench.Plug();
  program.bench.faults.silent = event == 2;
  if (event == 3) program.bench.PressEmergencyStop();
  if (event > 3) program.bench.PressStart();
  if (event > 7) program.bench.driver.Pull();
}

TEST(Restless, DISABLED_NothingCrashesHangsOrIsLeftOn) {
  ASSERT_TRUE(HasOnlyLoopback()) << "a stray key could search the network";
  ASSERT_EQ(QGuiApplication::platformName(), "offscreen") << "a stray key could print";
  StayAtHome();
  std::signal(SIGALRM, [](int) { std::abort(); });  // a hang
  const int seed = RoundSetting("RESTLESS_SEED", 1);
  int deedsLeft = RoundSetting("RESTLESS_DEEDS", 500);

  SafetyBench program({.model = seed % 4 == 0 ? DEVICE_QV4 : DEVICE_QV6});
  RestlessOperator hands(program, unsigned(seed));
  program.Connect();
  frmMain* window = &program.Window();
  window->setAttribute(Qt::WA_DeleteOnClose, false);  // as in main()
  for (int run = 0; run < 2; ++run) program.RecordPull(5);
  ASSERT_FALSE(StoredTests().isEmpty());
  // An export may be told to replace the chosen file, so that one is a copy.
  const QString copy = platform::DataFolder() + "copy.qvx";
  ASSERT_TRUE(QFile::copy(StoredTests()[0], copy));
  const auto hasEnded = [] { return ProgramClosing || !platform::Loaded<frmMain>(); };

  {
    int questionsOpen = 0, depth = 0;
    const auto hesitate = [&](const QString& question) {
      hands.Note("asked: " + question.simplified());
      const QScopedValueRollback asking(questionsOpen, questionsOpen + 1);
      if (hands.OneIn(3) && questionsOpen < 3) program.Pass(1);
    };
    const MessageAnswers messages([&](const Message& message) {
      hesitate(message.text);
      using enum Answer;
      if (message.text.contains("exit the program") && deedsLeft > 200) return No;
      const QList<Answer> offered[] = {{Ok}, {Ok, Cancel}, {Yes, No}, {Yes, No, Cancel}, {Abort, Retry, Ignore}};
      return hands.OneOf(offered[int(message.buttons)]);
    });
    const TextAnswers texts([&](const TextQuestion& question) {
      hesitate(question.prompt);
      return hands.OneIn(4) ? std::nullopt : std::optional(hands.AnyText());
    });
    FileAnswers files({});

    const auto act = [&] {
      alarm(40);
      if (hasEnded()) return;
      if (hands.OneIn(100)) Config.reconnect = true;
      if (hands.OneIn(25)) DisturbTheBench(program, hands);
      QWidget* waiting = QApplication::activePopupWidget();
      if (!waiting) waiting = QApplication::activeModalWidget();
      // Inside a handler that waits, hands are slow.
      if (questionsOpen > 0 || (depth > 0 && !waiting && (depth > 2 || !hands.OneIn(10)))) return;
      const QScopedValueRollback inside(depth, depth + 1);
      if (--deedsLeft < -500) qFatal("a window does not close");
      if (deedsLeft < 0) {
        if (auto* question = dynamic_cast<frmMyMsgbox*>(waiting)) return question->cmdButton[0]->click();
        if (waiting && waiting->close()) return;
        if (!waiting) return;
      }
      if (!waiting && Tests.Count() < 2 && !IsRecording() && hands.OneIn(30)) {
        files.paths = {copy};
        hands.Note("open a test");
        return program.Window().Find<QAction>("mnAbrir")->trigger();
      }
      files.paths = hands.OneOf<QStringList>({{}, {copy}, {copy}, {platform::DataFolder() + "chosen"}});
      hands.Act();
    };
    QObject context;
    platform::Timer pace(60, [&] { QMetaObject::invokeMethod(&context, act, Qt::QueuedConnection); });
    pace.start();
    program.Await([&] { return deedsLeft <= 0 || hasEnded(); }, 1e6);
  }

  hands.Note("the end");
  alarm(120);
  const MessageAnswers agreeing;
  const AnswerQuestions saving(0);
  program.bench.faults = {};
  program.bench.Plug();
  Config.reconnect = true;
  // The operator may have chosen another link, and nothing can be switched off without one.
  const bool isLinked = !hasEnded() && program.Await([] { return UnitConnected; }, 20);
  if (isLinked) program.Pass(5);
  for (int tries = 0; tries < 3 && !hasEnded(); ++tries) {
    program.Window().close();
    program.Pass(1);
  }
  EXPECT_TRUE(hasEnded());
  if (isLinked) {
    for (const int output : {CMD_THR1, CMD_BRAKE1, CMD_BRAKE2}) EXPECT_LE(program.bench.LastValue(output), 0) << output;
    EXPECT_EQ(program.bench.Relays() & (1 << RELAY_START), 0);
  } else {
    hands.Note("no link at the end: outputs not checked");
  }

  if (!window->IsLoaded()) delete window;
  program.Restart();
  for (const QString& path : StoredTests()) {
    while (Tests.Count() > 0) Tests.Remove(0);
    const MessageAnswers complaints;
    EXPECT_TRUE(LoadTestFile(path)) << path.toStdString();
    for (const Message& message : complaints.shown) ADD_FAILURE() << (path + ": " + message.text).toStdString();
  }
  alarm(0);
}

}  // namespace
