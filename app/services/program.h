#pragma once

#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTabBar>
#include <QToolBar>

#include "engine/control/qview41.h"
#include "platform/forms/bars.h"

// What the whole program shares of its main window and of the unit. The main window sets it when it loads.
namespace app {

extern QPointer<engine::QVView41> EngineControl;  // null until the main window stands, and again after it
extern double FrameRate;                          // data frames per second of the unit
extern double UnitClockFrequency;                 // Hz, of the unit's roller pick-ups
extern bool ProgramClosing;                       // never cleared
extern QString TestFolder;                        // of the tests being loaded and saved; ends with "/"

struct MainWindowControls {
  QPointer<QWidget> window;
  QPointer<QTabBar> optX;  // X axis of the chart: time, speed, engine speed
  QPointer<QToolBar> tbr;
  QPointer<QMenu> mnRecent;  // the recent files
  QPointer<QAction> mnRestoreBackup;
  QPointer<platform::StatusBar> estado;
  QPointer<QPlainTextEdit> txtComments;  // of the current test
};
extern MainWindowControls MainWindow;

}  // namespace app
