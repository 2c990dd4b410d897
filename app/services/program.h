#pragma once

#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTabBar>
#include <QToolBar>

#include "engine/control/qview41.h"
#include "gauge/dialix41.h"
#include "platform/forms/bars.h"
#include "platform/forms/flex_grid.h"

// What the whole program shares of its main window and of the unit. The main window sets it when it loads.
namespace app {

extern QPointer<engine::QVView41> EngineControl;  // null until the main window stands, and again after it
extern double FrameRate;                          // data frames per second of the unit
extern double UnitClockFrequency;                 // Hz, of the unit's roller pick-ups
extern bool ProgramClosing;                       // until the operator cancels that
extern QString TestFolder;                        // of the tests being loaded and saved; ends with "/"

// The engine's run-time settings (REC_CTRL_TYPE). Without an engine they read 0 and take nothing.
float RecCtrl(int item);
int RecCtrlInt(int item);
void RecCtrl(int item, float value);
int RunState();   // WAIT_STAT_ENUM
int UnitModel();  // DeviceModes, 0 while it is not known

float TestValue(int test, int item);  // a property of a test (TD_ENUM) that is a number

struct MainWindowControls {
  QPointer<QWidget> window;
  QPointer<QTabBar> optX;  // X axis of the chart: time, speed, engine speed
  QPointer<QToolBar> tbr;
  QPointer<QMenu> mnRecent;  // the recent files
  QPointer<platform::StatusBar> estado;
  QPointer<QPlainTextEdit> txtComments;          // of the current test
  QPointer<platform::FlexGrid> grd;              // the test list
  QPointer<QTabBar> optGroups;                   // each tab holds the number of its channel group
  std::vector<QPointer<gauge::Dialix41>> gauge;  // the dials and the gauges of its panel

  // What lower areas keep up to date or choose for the operator.
  QPointer<QWidget> fraRealTime = nullptr;  // the panel of gauges
  QPointer<QAction> mnRatio = nullptr, mnPIDmonitor = nullptr, mnWeatherConnect = nullptr;
  QPointer<QAction> cut = nullptr, manual = nullptr, hp_average = nullptr, hp = nullptr;  // buttons of tbr
};
extern MainWindowControls MainWindow;

}  // namespace app
