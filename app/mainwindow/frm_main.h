#pragma once

#include <array>

#include "app/config/config.h"
#include "app/mainwindow/bench_lamp.h"
#include "app/mainwindow/main_layout.h"
#include "app/mainwindow/supervisor.h"
#include "engine/qview41.h"
#include "gauge/dialix41.h"
#include "platform/forms/controls.h"

namespace app {

// The main window: the tests in a list and as a chart, the channels, the state of the bench, and all commands.
class frmMain : public platform::Form, public UnitWindow {
 public:
  frmMain();
  ~frmMain() override;

  // --- From start to end (start_up.cpp, shut_down.cpp) --------------------------------------------------------------
  void Load() override;
  void Activate() override;
  bool QueryUnload() override;
  void Unload() override;
  void UpdateSettings(int& key, float& value) override;
  Supervisor supervisor;

  // --- Layout (frm_main.cpp) ----------------------------------------------------------------------------------------
  void Resize() override;
  void LayoutMainWindow(double dx = 0, double dy = 0);  // twips by which the bars are dragged
  void ToggleChartOnlyView();
  void ShowPicRec(bool show);  // the recording banner, in the place of the toolbar

  // --- Controls -----------------------------------------------------------------------------------------------------
  QWidget* client = new QWidget;  // what lies between the menus and the lower edge; it holds all others

  QToolBar* tbr = platform::ToolBar("tbr");
  BenchLamp* lamp = platform::Named(new BenchLamp, "lamp");
  QComboBox* cmbProfiles = platform::Combo("cmbProfiles");
  platform::PictureBox* picREC = platform::Picture("picREC", platform::Hidden);
  QLabel* lblREC = platform::Label("lblREC", "REC");

  platform::FlexGrid* grd = platform::Grid("grd");  // the tests
  QTreeWidget* lstChannels = platform::Named(new QTreeWidget, "lstChannels");
  QTabBar* optX = platform::Named(new QTabBar, "optX");  // X axis of the chart: time, speed, engine speed; comments
  engine::QVView41* oGraphs = platform::Named(new engine::QVView41, "oGraphs");
  QTabBar* optGroups = platform::Named(new QTabBar, "optGroups");
  QPlainTextEdit* txtComments = platform::Memo("txtComments", platform::Hidden);  // of the current test, over the chart

  std::array<gauge::Dialix41*, 8> gauge;  // 0 and 1 in picGauges, the others in fraRealTime
  platform::PictureBox* picGauges = platform::Picture("picGauges", platform::Hidden);  // over the channels during a run
  QGroupBox* fraRealTime = nullptr;
  QGroupBox* fraRelay = platform::Frame("fraRelay", "Relays", 331, platform::Hidden);
  platform::PictureBox* picGPS = platform::Picture("picGPS", platform::Hidden);
  platform::PictureBox* picAUX = platform::Picture("picAUX", platform::Hidden);  // its background

  QWidget* fraSplitterH = nullptr;  // the bar that stands beside the list
  QWidget* fraSplitterV = nullptr;  // and the one above the chart
  platform::StatusBar* estado = platform::Status("estado");

 private:
  void RestoreBars();
  void SaveMainWindowSplitters() const;
  void BuildMenus();
  void BuildGauges();
  QWidget* NewBar(const char* name, Qt::Orientation orientation);

  MainPanels panels;
  bool chartOnly = false;
  bool wasActivated = false;
};

}  // namespace app
