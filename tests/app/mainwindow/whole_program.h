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
#include "virtualbench/bench/virtual_bench.h"

// Answers every question about unsaved tests.
struct AnswerQuestions {
  explicit AnswerQuestions(int answer) {
    timer.callOnTimeout([this, answer] {
      auto* question = dynamic_cast<app::frmMyMsgbox*>(QApplication::activeModalWidget());
      if (!question) return;
      ++asked;
      question->cmdButton[size_t(answer)]->click();
    });
    timer.start(10);
  }
  int asked = 0;

 private:
  QTimer timer;
};

// The whole program on a virtual bench. The test is its operator: it presses keys and buttons, and waits for what is to
// be seen. Whenever events run, time passes as fast as both can work, and alike for both.
class WholeProgram {
 public:
  explicit WholeProgram(const virtualbench::Options& options = {}) : bench(options) {
    QApplication::setQuitOnLastWindowClosed(false);
    platform::Settings().DeleteApplication(app::settingsOwner);
    QDir(platform::HomeFolder() + "DynoTests").removeRecursively();
    Preset("menu", "language", "English");
    Preset("COMMS", "Main_COMM", "0");
    Preset("COMMS", "TCP_RemoteHost", "127.0.0.1");
    Preset("COMMS", "TCP_port", QString::number(bench.ListenTcp()));
    Preset("TestData", "test_name", "Bench");
    Preset("TestData", "pressure", "1009");  // nothing to correct
    for (const char* set : {"0", "1", "2", "3"}) {
      Preset("dyno1", QString("teeth") + set, "60");
      Preset("dyno1", QString("inertia") + set, QString::number(bench.model.rollers.inertia));
      Preset("dyno1", QString("diameter") + set, QString::number(bench.model.rollers.diameter * 1000));
    }
    app::ProgramClosing = false;
    pump.callOnTimeout([this] { Step(); });
    pump.start(0);
  }

  ~WholeProgram() {
    while (app::Tests.Count() > 0) app::Tests.Remove(0);
    if (auto* window = platform::Loaded<app::frmMain>()) window->close();
    pump.stop();
    platform::RunEvents();
  }

  static void Preset(const QString& section, const QString& key, const QString& value) {
    platform::Settings().Set(app::settingsOwner, section, key, value);
  }

  void Start() {
    platform::Get<app::frmMain>()->show();
    EXPECT_TRUE(Window().supervisor.tmrRun.isActive());
    platform::RunEvents();
  }
  app::frmMain& Window() const { return *platform::Loaded<app::frmMain>(); }

  // The window that was in front before is not there any more: a desktop would bring the main window back.
  void Press(Qt::Key key) {
    Window().activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&Window()));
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

 private:
  void Step() {
    pump.start(0);  // so that it goes on inside handlers that wait
    platform::SkipAhead(std::max(last + 0.02 - platform::Now(), 0.0));
    const double time = platform::Now() - std::exchange(last, platform::Now());
    bench.Advance(time);
    auto* window = platform::Loaded<app::frmMain>();
    if (!window) return;
    app::EngineControl->Core().Tick();
    window->supervisor.tmrRun.stop();  // it would tick by another clock
    if ((sinceTick += time) < 0.5) return;
    sinceTick = 0;
    window->supervisor.Tick();
  }

  QTimer pump;
  double last = platform::Now(), sinceTick = 0;
};
