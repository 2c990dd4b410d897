#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QTimer>
#include <numeric>

#include "app/config/config.h"
#include "app/mainwindow/mainwindow.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "engine/engine.h"
#include "platform/clock.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/support/pump.h"
#include "virtualbench/bench/virtual_bench.h"

// Answers every question about unsaved tests.
struct AnswerQuestions {
  explicit AnswerQuestions(int answer) : timer(10, [this, answer] { Answer(answer); }) { timer.start(); }
  int asked = 0;
  QStringList texts;

 private:
  void Answer(int answer) {
    auto* question = dynamic_cast<app::frmMyMsgbox*>(QApplication::activeModalWidget());
    if (!question) return;
    ++asked;
    texts << question->message;
    question->cmdButton[size_t(answer)]->click();
  }

  platform::Timer timer;
};

// The whole program on a virtual bench. The test is its operator: it presses keys and buttons, and waits for what is to
// be seen. Whenever events run, time passes as fast as both can work, and alike for both (see Pump).
class WholeProgram {
 public:
  // What the settings hold at the start: a bench that is set up, or nothing but the language and the link.
  enum Installation { SetUp, Fresh };

  explicit WholeProgram(const virtualbench::Options& options = {}, Installation installation = SetUp) : bench(options) {
    ForgetProgram();
    QApplication::setQuitOnLastWindowClosed(false);
    platform::Settings().DeleteApplication(app::settingsOwner);
    QDir(platform::HomeFolder() + "DynoTests").removeRecursively();
    Preset("menu", "language", "English");
    Preset("COMMS", "Main_COMM", "0");
    Preset("COMMS", "TCP_RemoteHost", "127.0.0.1");
    Preset("COMMS", "TCP_port", QString::number(bench.ListenTcp()));
    if (installation == Fresh) return;
    Preset("TestData", "test_name", "Bench");
    Preset("TestData", "pressure", "1009");  // nothing to correct
    for (int i = 0; i < 4; ++i) {
      const virtualbench::Rollers& set = bench.model.sets[size_t(i)];
      Preset("dyno1", "teeth" + QString::number(i), QString::number(set.teeth > 0 ? set.teeth : 60));
      Preset("dyno1", "inertia" + QString::number(i), QString::number(set.inertia));
      Preset("dyno1", "diameter" + QString::number(i), QString::number(set.diameter * 1000));
    }
  }

  ~WholeProgram() { End(); }

  static void Preset(const QString& section, const QString& key, const QString& value) {
    platform::Settings().Set(app::settingsOwner, section, key, value);
  }

  void Start() {
    platform::Get<app::frmMain>()->show();
    EXPECT_TRUE(Window().supervisor.tmrRun.isActive());
    platform::RunEvents();
  }
  // Ends the program and starts it again, with the settings and files that it left; `meanwhile` runs in between. It is
  // the same process: what an area does not set at its start, it keeps.
  void Restart(const std::function<void()>& meanwhile = [] {}) {
    End();
    ForgetProgram();
    Pass(5);  // every debounce is over
    meanwhile();
    Start();
  }
  app::frmMain& Window() const { return *platform::Loaded<app::frmMain>(); }

  // The window that was in front before is not there any more: a desktop would bring the main window back.
  void Press(Qt::Key key) {
    Window().activateWindow();
    EXPECT_TRUE(platform::WaitUntil([this] { return Window().isActiveWindow(); }, 5));
    QTest::keyClick(&Window(), key);
  }
  void Choose(const char* entry) {
    auto* action = Window().Find<QAction>(entry);
    ASSERT_TRUE(action && action->isVisible() && action->isEnabled()) << entry;
    action->trigger();
  }

  static bool Await(const std::function<bool()>& seen, double seconds = 60) {
    return platform::WaitUntil(seen, seconds);
  }
  static void Pass(double seconds) { platform::Wait(seconds); }
  static bool AwaitConnection() {
    return Await([] { return app::UnitConnected && app::ConnectionState >= app::LINK_STOPPED; }, 20);
  }
  static bool AwaitState(int state, double seconds = 60) {
    return Await([state] { return app::RunState() == state; }, seconds);
  }

  virtualbench::VirtualBench bench;
  Pump pump{[this](double seconds) { bench.Advance(seconds); }};

 private:
  static void End() {
    while (app::Tests.Count() > 0) app::Tests.Remove(0);
    if (auto* window = platform::Loaded<app::frmMain>()) window->close();
    platform::RunEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

  static void ForgetProgram() {
    app::Config = {};
    app::Bench = {};
    app::ConnectionState = app::LINK_DOWN;
    app::FourHubUnit = false;
    app::UnitConnected = app::KeepUnitRunning = app::ProgramClosing = false;
  }
};
