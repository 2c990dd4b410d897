/*
 * Starts the program against the simulated unit and gives the relay tests their tools. The
 * constructor stores the settings before Start and returns some time after the link is up, so a
 * test begins with a connected, active window. Keys and clicks go in through the program's
 * windows, and bench tells what the unit received.
 */
#pragma once

#include <gmock/gmock.h>

#include "app/devices/devices.h"
#include "app/sequencer/sequencer.h"
#include "tests/app/mainwindow/whole_program.h"

// The whole program, connected to a unit whose relays are the PC's or its console's.
struct RelayBench : WholeProgram {
  enum Owner { Pc, Console };
  using Settings = std::vector<std::array<QString, 3>>;

  explicit RelayBench(Owner owner = Pc, const Settings& settings = {}, int model = shared::DEVICE_QV6)
      : WholeProgram({.model = model, .consoleRelays = owner == Console}) {
    app::Alarms = {};
    for (const auto& [section, key, value] : settings) Preset(section, key, value);
    Start();
    EXPECT_TRUE(AwaitConnection());
    Pass(1.5);
    Window().UpdateButtons();
    Front(Window());
  }

  static void Front(QWidget& window) {
    window.activateWindow();
    EXPECT_TRUE(Await([&] { return window.isActiveWindow(); }, 5));
  }
  // The key alone, as the desktop delivers it: QTest presses and releases the modifiers around it.
  static void Key(QWidget& window, QEvent::Type type, Qt::Key key, Qt::KeyboardModifiers with = {},
                  bool repeat = false) {
    // Goes to the focused widget if there is one, otherwise to the window itself.
    QKeyEvent event(type, key, with, {}, repeat);
    QApplication::sendEvent(window.focusWidget() ? window.focusWidget() : &window, &event);
  }
  void Type(Qt::Key key, Qt::KeyboardModifiers with = {}) {
    Front(Window());
    Key(Window(), QEvent::KeyPress, key, with);
    Key(Window(), QEvent::KeyRelease, key, with);
    Pass(0.3);
  }

  app::RelayButton* Button(int relay) const {
    return static_cast<app::RelayButton*>(Window().Find<QAbstractButton>("picRelay", relay));
  }
  // Relay numbers are bit positions: 0x88 has relays 7 and 3 on.
  bool IsOn(int relay) const { return bench.Relays() >> relay & 1; }
  // Counts over the whole log, whatever value was sent.
  int Orders(int key) const {
    return int(std::ranges::count_if(bench.Log(), [key](const auto& command) { return command.key == key; }));
  }
};
