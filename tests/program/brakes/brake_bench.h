#pragma once

#include "app/brakecontrol/brakecontrol.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/program/safety/safety_bench.h"
#include "tests/support/looks.h"

// The whole program, and a technician's hands on one of the windows of the brake control.
struct BrakeBench : SafetyBench {
  using SafetyBench::SafetyBench;

  platform::Form& Open(const char* name, const std::function<void()>& show) {
    show();
    window = platform::LoadedForm(name);
    if (!window) throw std::runtime_error(std::string(name) + " does not open");
    window->activateWindow();
    EXPECT_TRUE(Await([this] { return window->isActiveWindow(); }, 5));
    Pass(0.2);
    return *window;
  }
  platform::Form& OpenMonitor() { return Open("frmPIDMonitor", app::ShowPIDMonitor); }

  template <class T = QLineEdit>
  T& Control(const QString& name) const {
    return hands::Control<T>(*window, name);
  }
  std::string Shown(const QString& name) const { return hands::Shown(*window, name); }
  void Click(const QString& name) const { Control<QAbstractButton>(name).click(); }
  void Enter(const QString& name, const QString& text) const {
    QLineEdit& field = Control(name);
    field.setFocus();
    field.selectAll();
    QTest::keyClicks(&field, text);
    QTest::keyClick(&field, Qt::Key_Return);
    Pass(0.1);
  }
  void EnterCell(const QString& table, int row, int col, const QString& text) const {
    auto& grid = Control<platform::FlexGrid>(table);
    grid.Current(row == 1 ? 2 : 1, col);
    grid.Current(row, col);
    Enter("txtGrd", text);
  }

  static bool IsListed(int channel) {
    const auto& list = *platform::Loaded<app::frmMain>()->lstChannels;
    return !list.findItems(QString::number(channel), Qt::MatchExactly, 2).isEmpty();
  }

  // The parameters that have reached the unit since the last call: "210=3000 205=1".
  std::string Sent() {
    Pass(0.06);
    QStringList sent;
    for (; told < bench.Log().size(); ++told) {
      const virtualbench::Command& order = bench.Log()[told];
      if (order.key) sent << QString("%1=%2").arg(order.key).arg(order.value, 0, 'f', order.value < 10 ? 1 : 0);
    }
    return sent.join(' ').replace(".0", "").toStdString();
  }
  void LoseLinkAndReturn() {
    bench.Unplug();
    EXPECT_TRUE(Await([] { return !app::UnitConnected; }, 20));
    bench.Plug();
    EXPECT_TRUE(Await([] { return app::UnitConnected && app::ConnectionState >= app::LINK_STOPPED; }, 40));
    Pass(3);
  }

  QPointer<platform::Form> window;
  size_t told = 0;
};
