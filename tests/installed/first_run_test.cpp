// The README's first run, by the installed program beside the virtual bench: real processes, real keys, real time.
#include <sys/prctl.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>

#include "app/mainwindow/file_commands.h"
#include "platform/files.h"
#include "tests/app/mainwindow/whole_program.h"

using namespace app;

namespace {

// A process that takes its children along when the test ends, however it ends.
class Started : public QProcess {
 public:
  Started(const QString& program, const QStringList& arguments) {
    // Error output is read together with normal output, so failure messages show both.
    setProcessChannelMode(MergedChannels);
    setChildProcessModifier([] {
      // Runs in the child before the program starts. A group of its own lets one signal reach the
      // program and whatever it starts in turn.
      setpgid(0, 0);
      prctl(PR_SET_PDEATHSIG, SIGTERM);  // after a crash; the program goes with its display
    });
    start(program, arguments);
    EXPECT_TRUE(waitForStarted()) << qPrintable(program);
    group = pid_t(processId());
  }
  ~Started() override {
    // A negative number addresses the whole group. The check matters: with a group of 0 the signal
    // would go to the test's own group.
    if (group > 0) ::kill(-group, SIGTERM);
    waitForFinished(5000);
    // Whatever has ignored the polite signal for up to 5 seconds is ended by force.
    if (group > 0) ::kill(-group, SIGKILL);
  }
  const QByteArray& Said() {
    // No event loop runs here, so QProcess has to be told to fetch what has arrived; 0 means
    // without waiting.
    waitForReadyRead(0);
    // Collects everything since the start, so callers can search or count in the whole output at
    // each call.
    return said += readAll();
  }

 private:
  pid_t group = 0;
  QByteArray said;
};

QString Output(const QString& program, const QStringList& arguments) {
  Started process(program, arguments);
  process.waitForFinished(60000);
  return process.Said().trimmed();
}

bool Eventually(const std::function<bool()>& seen) {
  // Looks about every 100 ms for up to a minute. The condition runs many times, so anything it
  // does besides looking is repeated.
  for (const QDeadlineTimer deadline(60000); !deadline.hasExpired(); QThread::msleep(100)) {
    if (seen()) return true;
  }
  return false;
}

bool IsInFront(const QString& title) {
  return Output("xdotool", {"getactivewindow", "getwindowname"}).startsWith(title);
}

void Press(const QString& key) {
  // xdotool is silent when it succeeds; any text is an error message and fails the test.
  EXPECT_EQ(Output("xdotool", {"key", key}), "");
}

// Two runs into the folder of settings.
void OperateInstalledProgram(const QString& prefix, const QString& settings) {
  // Xvfb picks a free display and writes its number to descriptor 1, its standard output. It is
  // started first and so, as a local, ended last.
  Started screen("Xvfb", {"-displayfd", "1", "-noreset", "-screen", "0", "1366x768x24"});
  QRegularExpressionMatch display;
  ASSERT_TRUE(Eventually([&] {
    // The line break is part of the pattern, so that a half-read number is not taken, such as the
    // 1 of "12".
    return (display = QRegularExpression("(?m)^(\\d+)\n").match(screen.Said())).hasMatch();
  })) << screen.Said().data();
  // Changes the test's own environment, which the processes started from here on inherit.
  qputenv("DISPLAY", ':' + display.captured(1).toLatin1());
  qputenv("QT_QPA_PLATFORM", "xcb");
  qputenv("ASAN_OPTIONS", "detect_leaks=0");
  qputenv("HOME", settings.toUtf8());
  Started windowManager("openbox", {"--startup", "echo managing"});
  ASSERT_TRUE(Eventually([&] { return windowManager.Said().contains("managing"); })) << windowManager.Said().data();

  Started run(TORVANE_SOURCE_DIR "/run", {"--built", prefix + "/lib/torvane", settings, "--no-discovery", "--log"});
  const auto keptAlive = [&run] { return run.Said().count("  D\n"); };  // what a connected, resting unit is told
  for (const QString name : {"Coupe_001.qvx", "Coupe_002.qvx"}) {
    const auto before = keptAlive();
    // Waits for more than three new messages, not old ones, so the unit is connected and at rest
    // before each run.
    ASSERT_TRUE(Eventually([&] { return keptAlive() > before + 3 && IsInFront("Torvane"); })) << run.Said().data();
    Press("F5");
    ASSERT_TRUE(Eventually([] { return IsInFront("Gauges"); })) << run.Said().data();
    QThread::sleep(1);  // a quicker second press counts as a bounce
    Press("F5");
    ASSERT_TRUE(Eventually([&] { return QFile::exists(settings + "/DynoTests/" + name); })) << run.Said().data();
  }

  ASSERT_TRUE(Eventually([] { return IsInFront("Torvane"); }));
  // The process is found through its window, because `run` is what was started here and need not
  // be the program itself.
  QFile maps("/proc/" + Output("xdotool", {"getactivewindow", "getwindowpid"}) + "/maps");
  ASSERT_TRUE(maps.open(QIODevice::ReadOnly));
  const QString loaded = maps.readAll();
  EXPECT_TRUE(loaded.contains(prefix + "/lib/torvane/libQVView41.so"));
  // A library mapped from the build folder would mean that the installation does not stand on its
  // own.
  EXPECT_FALSE(loaded.contains(TORVANE_BUILD_DIR "/"));

  // The window with the results may come in between, and closes first.
  ASSERT_TRUE(Eventually([&run] { return Press("alt+F4"), run.waitForFinished(10000); })) << run.Said().data();
  EXPECT_EQ(run.exitCode(), 0) << run.Said().data();
  const QByteArray throttle = "  " + QByteArray::number(shared::CMD_THR1) + " = ";
  EXPECT_TRUE(run.Said().contains(throttle + "100\n"));
  // Both searches find the same place only if the last throttle command in the output was the one
  // that sets 0.
  EXPECT_EQ(run.Said().lastIndexOf(throttle), run.Said().lastIndexOf(throttle + "0\n"));
}

TEST(FirstRun, OfTheInstalledProgramIsSavedAsTheReadmeSays) {
  const QTemporaryDir folder;
  const QString prefix = folder.path() + "/prefix", settings = folder.path() + "/settings";
  const QString installed = Output("cmake", {"--install", TORVANE_BUILD_DIR, "--prefix", folder.path() + "/elsewhere"});
  // Installing to one place and moving it shows up paths that were fixed at installation.
  ASSERT_TRUE(QDir().rename(folder.path() + "/elsewhere", prefix)) << qPrintable(installed);
  EXPECT_EQ(QFileInfo(prefix + "/bin/Torvane41").canonicalFilePath(),
            QFileInfo(prefix + "/lib/torvane/Torvane41").canonicalFilePath());
  // The program hands its icon to the desktop: a marked one tells whose resources it reads.
  const QString icon = prefix + "/lib/torvane/resources/icons/torvane.svg";
  ASSERT_TRUE(platform::WriteFile(icon, platform::ReadFile(icon) + "<!-- installed -->"));

  // An ASSERT in a helper leaves only the helper; this wrapper ends the test as well.
  ASSERT_NO_FATAL_FAILURE(OperateInstalledProgram(prefix, settings));
  // HOME was the settings folder, so the icon arrives there. The mark appended above proves that
  // it came from the moved installation.
  EXPECT_EQ(platform::ReadFile(settings + "/share/icons/hicolor/scalable/apps/torvane.svg"), platform::ReadFile(icon));
  EXPECT_FALSE(QFile::exists(settings + "/errors.log")) << platform::ReadFile(settings + "/errors.log").data();

  WholeProgram reader;
  reader.Start();
  for (const QString name : {"Coupe_001.qvx", "Coupe_002.qvx"}) {
    SCOPED_TRACE(qPrintable(name));
    OpenTestFiles(settings + "/DynoTests/" + name);
    // Dropping the four characters of ".qvx" and raising the rest gives COUPE_001.
    ASSERT_EQ(Tests.Text(0, column::Name), name.chopped(4).toUpper());
    EXPECT_FALSE(Tests.Is(0, TestList::Damaged));
    EXPECT_NEAR(Tests.Number(0, column::PeakPower), 150, 7);
    EXPECT_NEAR(Tests.Number(0, column::MaxEngineRpm), 6050, 200);
    EXPECT_NEAR(Tests.Number(0, column::Ratio), 3.05, 0.01);
    EXPECT_LT(Tests.Number(0, column::Length), 400);  // samples: the one pull, and no gear change before it
  }
}

}  // namespace
