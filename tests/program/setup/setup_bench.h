#pragma once

#include <gmock/gmock.h>

#include <numeric>

#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/testsetup.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/app/mainwindow/whole_program.h"
#include "tests/support/looks.h"

// Works a window by the names of its controls, as an operator does.
struct Hands {
  QPointer<platform::Form> window;

  template <class T = QWidget>
  T& Control(const QString& name) const {
    return hands::Control<T>(*window, name);
  }
  std::string Text(const QString& name) const { return hands::Shown(*window, name); }

  // Brings its page to the front.
  QWidget& Reach(const QString& name) const {
    QWidget& control = *hands::Reach(*window, name);
    window->activateWindow();
    platform::WaitUntil([this] { return window->isActiveWindow(); }, 5);
    return control;
  }
  void Type(const QString& name, const QString& text, bool leaves = true) const {
    QWidget& box = Reach(name);
    box.setFocus();
    QTest::keyClick(&box, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&box, Qt::Key_Backspace);
    QTest::keyClicks(&box, text);
    if (leaves) box.clearFocus();
  }
  void Click(const QString& name) const { static_cast<QAbstractButton&>(Reach(name)).click(); }
  void Key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const { QTest::keyClick(window, key, modifiers); }
};

// The program with its set-up window open, and the vehicle's third gear as the fixed ratio.
struct SetupBench : WholeProgram, Hands {
  using Presets = std::vector<std::array<const char*, 3>>;
  using Sent = std::vector<std::pair<int, int>>;

  enum Opening { AtOnce, Later };

  explicit SetupBench(const Presets& presets = {}, const virtualbench::Options& options = {}, Opening opening = AtOnce)
      : WholeProgram(options) {
    Preset("dyno1", "ratio", QString::number(bench.model.Ratio(3)));
    Preset("menu", "ratio_mode", "2");
    for (const auto& [section, key, value] : presets) Preset(section, key, value);
    Start();
    EXPECT_TRUE(AwaitConnection());
    if (opening == AtOnce) Open();
  }

  void Open() {
    Pass(0.6);
    if (!platform::Loaded<app::frmTestData>()) Press(Qt::Key_F5);
    window = platform::Loaded<app::frmTestData>();
    Pass(1);
  }
  void ChooseType(int type) const { Click(platform::At("optTestType", type)); }

  // The parameters that the unit gets from an action, in order and rounded.
  Sent SentBy(const std::function<void()>& action) {
    Pass(0.2);
    const size_t before = bench.Log().size();
    action();
    Pass(0.2);
    Sent sent;
    for (size_t i = before; i < bench.Log().size(); ++i) {
      if (const int key = bench.Log()[i].key) sent.emplace_back(key, qRound(bench.Log()[i].value));
    }
    return sent;
  }

  app::MessageAnswers messages;
};
