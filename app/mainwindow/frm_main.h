#pragma once

#include <array>

#include "app/analysis/analysis.h"
#include "app/config/config.h"
#include "app/mainwindow/bench_lamp.h"
#include "app/mainwindow/channel_list.h"
#include "app/mainwindow/chart_actions.h"
#include "app/mainwindow/chart_popup.h"
#include "app/mainwindow/commands.h"
#include "app/mainwindow/main_layout.h"
#include "app/mainwindow/results_grid.h"
#include "app/mainwindow/running_gauges.h"
#include "app/mainwindow/supervisor.h"
#include "app/mainwindow/test_grid.h"
#include "engine/control/qview41.h"
#include "gauge/dialix41.h"
#include "platform/forms/controls.h"

namespace app {

// The main window: the tests in a list and as a chart, the channels, the state of the bench, and all commands.
class frmMain : public platform::Form, public UnitWindow {
 public:
  frmMain();
  ~frmMain() override;

  // --- From start to end (start_up.cpp, program_parts.cpp, shut_down.cpp) -------------------------------------------
  void Load() override;
  void Activate() override;
  bool QueryUnload() override;
  void Unload() override;
  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::Main; }
  void ChannelListChanged() override { channels.LoadChannelListCtrl(); }
  Supervisor supervisor;

  // --- Refresh (refresh.cpp) ----------------------------------------------------------------------------------------
  // After a change of units, rollers, corrections or tests. An option above 0 (HPCalcOptions) calculates power anew, of
  // one test or with -1 of all.
  void UpdateAll(int option, int test);
  void TakeLanguage();       // texts and fonts of the configuration
  void ActualizaVentanas();  // what tells of the selected test
  void UpdateButtons();      // menus and toolbar, after a change of settings, tests or the run

  // --- Layout (frm_main.cpp, shut_down.cpp) -------------------------------------------------------------------------
  void Resize() override;
  void LayoutMainWindow(double dx = 0, double dy = 0);  // twips by which the bars are dragged
  void SaveMainWindowSplitters() const;
  void ToggleChartOnlyView();
  bool IsChartOnly() const { return chartOnly; }
  void ShowPicRec(bool show);  // the recording banner, in the place of the toolbar
  void ShowRelayPanel(bool show);

  // --- Keys (hot_keys.cpp) ------------------------------------------------------------------------------------------
  void KeyDown(int& key, int shift) override;
  void KeyPress(int& character) override;
  void KeyUp(int& key, int shift) override;

  // --- Controls -----------------------------------------------------------------------------------------------------
  QMenuBar* menuBar = nullptr;
  QWidget* client = new QWidget(this);  // what lies between the menus and the lower edge; it holds all others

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

  std::array<gauge::Dialix41*, 8> gauge = NewGauges();  // 0 and 1 in picGauges, the others in fraRealTime
  platform::PictureBox* picGauges = platform::Picture("picGauges", platform::Hidden);  // over the channels during a run
  QToolButton* cmdGaugesClose = nullptr;
  QGroupBox* fraRealTime = NewGaugePanel();
  QToolButton* cmdPIDConfigClose = nullptr;
  QGroupBox* fraRelay = NewRelayPanel();
  platform::PictureBox* picGPS =
      platform::Picture("picGPS", platform::Width{220}, platform::Height{160}, platform::Hidden);
  platform::PictureBox* picAUX = platform::Picture("picAUX", platform::Hidden);  // its background

  QWidget* fraSplitterH = nullptr;  // the bar beside the channels
  QWidget* fraSplitterV = nullptr;  // the bar above the chart
  platform::StatusBar* estado = platform::Status("estado");

  QMenu* mnShowChannels = nullptr;                         // of the channel list
  QMenu* pmLista = platform::Menu("pmLista", "", {}, {});  // of the chart

  // --- What works with them -----------------------------------------------------------------------------------------
  TestGrid tests{*this};
  grdProp editor;  // of the cells of grd
  ResultsGrid results{*this};
  ChannelList channels{*this};
  ChartActions chart{*this};
  ChartPopup popup{*this};
  RunningGauges gauges{*this};
  Commands commands{*this};

 private:
  static std::array<gauge::Dialix41*, 8> NewGauges();
  QGroupBox* NewGaugePanel();
  QGroupBox* NewRelayPanel();
  void RestoreBars();
  void FillWithChart();
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;

  MainPanels panels;
  bool chartOnly = false;
  bool wasActivated = false;

  friend class Commands;
};

void EndOnRequest();   // of the system: as if the operator left all questions unanswered and closed the main window
void EndUnattended();  // nobody can be asked any more: the bench is left safe, and what was never saved is saved

}  // namespace app
