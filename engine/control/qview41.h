#pragma once

#include <QFont>
#include <QString>
#include <QVariant>
#include <QWidget>
#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "shared/slot.h"

class QPainter;

namespace engine {

class ChartView;
class DynoTest;
class Engine;
struct RunParts;

// The acquisition and test engine with its charts, as one widget. A property is read as Mode() and written as
// Mode(value); one with parameters as RecCtrl(item) and RecCtrl(item, value).
//
// Tests: -1 is the live test, -2 the simulation test, 0 and up the stored tests, newest first. A number beyond the last
// stored test means that one, or the live test while none is stored. Out-of-range input gives 0, -1, an empty text or
// an invalid QVariant and changes nothing. Colours are 0x00BBGGRR, positions count samples.
//
// The link to the unit is served by a timer that starts when the widget is painted for the first time.
class QVView41 : public QWidget {
  Q_OBJECT
 public:
  explicit QVView41(QWidget* parent = nullptr);
  ~QVView41() override;

  // --- Chart -------------------------------------------------------------------------------------------------------
  QString Xname() const;  // caption of the X axis
  void Xname(const QString& value);
  int Mode() const;  // X axis of the chart, GRAPH_MODE
  void Mode(int value);
  int AutoScale() const;  // bit 0: the range of the X axis comes from the data
  void AutoScale(int value);
  float zoomX() const;  // 1 to 32; below 1 it becomes 1 and the scroll positions go back
  void zoomX(float value);
  float scrollX() const;
  void scrollX(float value);
  float ScrollY() const;
  void ScrollY(float value);
  float offsetY() const;  // how much of the height the curves fill, 0.1 to 1.5
  void offsetY(float value);
  int HideNegative() const;  // leave out what follows the start of the coast-down
  void HideNegative(int value);
  int GroupChannelColors() const;  // GROUP_COLOURS
  void GroupChannelColors(int value);
  QString ChGroupFilter1() const;  // keys shown in the main chart, one character each; empty: all visible channels
  void ChGroupFilter1(const QString& value);
  QString ChGroupFilter2() const;  // keys shown in a second chart below; empty: there is none
  void ChGroupFilter2(const QString& value);
  QString ScalesQueue() const;  // keys of the channels with a scale, one character each, the main one last
  void ScalesQueue(const QString& value);
  int BlockScroll() const;
  void BlockScroll(int value);
  int BlockTracking() const;  // the cursor stands still
  void BlockTracking(int value);
  int LabelType() const;  // readout at the cursor: 0 none, 1 table, 2 one line
  void LabelType(int value);
  int CharSet() const;
  void CharSet(int value);
  uint32_t BackColor() const;
  void BackColor(uint32_t value);
  uint32_t ForeColor() const;
  void ForeColor(uint32_t value);
  QFont Font() const;  // of the readout table
  void Font(const QFont& value);

  // Under the cursor.
  int curPos() const;
  void curPos(int value);
  float curValueX() const;
  void curValueX(float value);
  float curValueY() const;
  void curValueY(float value);
  int curKey() const;  // the channel whose value that is

  // Selection.
  int SelCh() const;  // index of the selected live channel
  void SelCh(int value);
  int SelKey() const;
  void SelKey(int value);
  int TestSelCUR() const;  // the selected stored test, also one that the chart hides; -1 when there is none
  void TestSelCUR(int value);
  int TestSelCUR2() const;  // the one that it is compared with; -1 none
  void TestSelCUR2(int value);
  int TestComparison() const;
  void TestComparison(int value);

  // Averages over a range.
  int EnableAverageHP() const;  // 0 off, 1 engine speed range, 2 time range
  void EnableAverageHP(int value);
  float avRPMini() const;
  void avRPMini(float value);
  float avRPMend() const;
  void avRPMend(float value);
  float avTimeIni() const;
  void avTimeIni(float value);
  float avTimeEnd() const;
  void avTimeEnd(float value);

  void Refresh();      // redraws now
  void ScaleAdjust();  // takes the scales from the data again
  // Draws a test into `target`, or with null into the control itself: the whole chart with position 0, else the newest
  // samples of the selected test only. Test -2 is drawn by the simulation view, every other by the report view.
  void Render(int test, QPainter* target, int width, int height, int position);
  void SetViewOptions(int view, int option, const QVariant& value);  // VIEW_ITEM, VIEW_OPTIONS
  float GetScaleX(int test) const;                                   // pixels per unit of the X axis
  int ox(int test) const;                                            // pixel where the plot begins
  void ox(int test, float value);                                    // has no effect
  float ScaleInfo(int item) const;                                   // SI_ENUM, or the KEY of a live channel
  void ScaleInfo(int item, float value);                             // SI_ENUM, or the INDEX of a live channel

  // --- Tests and channels ------------------------------------------------------------------------------------------
  int TestCount() const;
  void TestCount(int value);  // has no effect
  void AddTest(int length);   // 0 is the longest; the new test is number 0
  void RemoveTest(int test);  // -1 removes all
  int testsize(int test) const;
  void testsize(int test, int value);
  QVariant Test(int test, int item) const;  // TD_ENUM
  void Test(int test, int item, const QVariant& value);
  float Xratio(int test) const;
  void Xratio(int test, float value);

  int AddCh(int test, int key, int count);  // answers the index; count 0 is the size of the test
  void RemoveCh(int test, int channel);
  int FindCh(int test, int key) const;  // -1 when absent
  int FindGch(int key) const;
  QVariant Info(int test, int channel, int item) const;  // CH_ENUM; refuses ch_color on all but the simulation test
  void Info(int test, int channel, int item, const QVariant& value);
  QVariant Gch(int channel, int item) const;  // live channel by index
  void Gch(int channel, int item, const QVariant& value);
  QVariant GchKey(int key, int item) const;  // live channel by key
  void GchKey(int key, int item, const QVariant& value);
  QString GetChType(int type) const;  // ChannelType in words
  int ShowInternalChannels() const;
  void ShowInternalChannels(int value);

  float DataMatrix(int test, int position, int channel) const;
  void DataMatrix(int test, int position, int channel, float value);
  float DataMatrixF(int test, int position, int channel) const;  // filtered
  void DataMatrixF(int test, int position, int channel, float value);
  float VoltageArray(int channel, int point) const;  // calibration table of a live channel, 20 points
  void VoltageArray(int channel, int point, float value);
  float ValueArray(int channel, int point) const;
  void ValueArray(int channel, int point, float value);
  float LossesRpmArray(int test, int point) const;  // table of static losses, 20 points
  void LossesRpmArray(int test, int point, float value);
  float LossesValueArray(int test, int point) const;
  void LossesValueArray(int test, int point, float value);

  // `error` tells in words why a file was not written.
  bool Save(int test, const QString& fileName, const QString& header, const QString& channels,
            QString* error = nullptr);
  // Into test 0. `complete` tells whether no sample was missing.
  bool Load(const QString& fileName, const QString& channels, bool* complete = nullptr);

  // --- Calculation -------------------------------------------------------------------------------------------------
  void HPcalculate(int test, int options);  // HPCalcOptions
  const RunParts& Parts(int test) const;    // what its run is made of
  void Process(int test, int position);
  float Evaluate(int test, int channel, int position, float voltage);
  float GetHisto(int test) const;  // the most frequent gear ratio
  float GetHistoV(int test, int position) const;
  int AddLoadCell() const;
  void AddLoadCell(int value);
  int RollerFilter() const;
  void RollerFilter(int value);
  int LPfilter() const;
  void LPfilter(int value);
  int HFfilter() const;
  void HFfilter(int value);
  int AlgorithmCompatib() const;
  void AlgorithmCompatib(int value);
  int OBDinterpolation() const;
  void OBDinterpolation(int value);
  int AddLosses() const;  // ADD_LOSSES_T
  void AddLosses(int value);
  int AddStaticLosses() const;
  void AddStaticLosses(int value);
  int GlitchFilter() const;
  void GlitchFilter(int value);
  float Constant(int index) const;  // 0 to 15: K0 to K15 of the formulas; -1 to -8: whole numbers, the colours of tests
  void Constant(int index, float value);

  // --- Link to the unit --------------------------------------------------------------------------------------------
  QString RemoteHost() const;
  void RemoteHost(const QString& value);
  int TCPport() const;
  void TCPport(int value);
  int PortOpen(int port);
  void PortClose();
  int PortOutput(const QString& data, int length);
  int PortInput();                            // one byte, -1 when none waits
  void PortInput(int value);                  // refused
  int Connected() const;                      // the link is open
  void Connected(int value);                  // refused
  QString EnumIPs(int infotype);              // IPinfoType, "|"-separated
  QString Broadcast(const QString& address);  // answers the address of the unit found

  QString GetCommsString();     // next text line from the unit
  float ReadCmdBuffer(int id);  // next command that the unit echoed: its value with id 0, else its key
  void SendCommand(int key, float value);
  float ReadCommand(int key, float unused = 0) const;  // the value sent last
  float SetConfig(int event, int key, float value);    // CFG_TYPE
  float ReadConfig(int event, int key) const;
  QString GetConfigName(int key) const;
  int EnquiryConfigData(int item);  // CONFIG_ID; the reply arrives as OnExtConfig
  int SendEthernetConfig(int item, const QString& value);
  int SetCanData(int channel, int field, int value);  // CAN_FIELD
  int GetCANdata(int channel, int field) const;

  float RecCtrl(int item) const;  // REC_CTRL_TYPE
  void RecCtrl(int item, float value);
  float Map(int type, int point, int unused = 0) const;  // MAP_TYPE_ENUM
  void Map(int type, int point, int unused, float value);
  float PID(int item) const;  // always -1
  void PID(int item, float value);
  int running() const;  // a run is in progress
  void running(int value);

  // Live values by channel key.
  float ChValue(int key) const;
  void ChValue(int key, float value);
  float ChRaw(int key) const;
  void ChRaw(int key, float value);
  int ChTimeout(int key) const;
  void ChTimeout(int key, int value);
  float SetChPeekAddr(int key, shared::ValueSlot* address);  // a value that another library publishes; null removes it
  const void* GetChPeekAddr(int key, int bank) const;  // 0 live value, 1 published value, 2 ticks until it is stale
  float FormulaOutput(const QString& expression);      // its value goes to the unit on every tick; empty: off

  int SimulationTime() const;        // microseconds
  void SimulationTime(int command);  // 1 starts the replay, 0 stops it, -2 pauses and resumes
  int SimulationInterval() const;
  void SimulationInterval(float value);
  int SimulationPosition() const;
  void SimulationPosition(float value);

  // --- Utilities ---------------------------------------------------------------------------------------------------
  intptr_t SubClass(QWidget* window, uint32_t colour);            // paints the window's background in a colour
  int RecycleBin(const QString& fileName);                        // 1 on success
  float GetTimer() const;                                         // seconds; wraps after 16777.216
  int InetGetFile(const QString& url, const QString& localFile);  // 0 on success
  int WebServer(int port);                                        // always 0

  std::optional<float> ValueAtCursor(int key) const;         // of the selected test, in shown units
  bool HasValue(int test, int position, int channel) const;  // false where nothing was measured

  // The same engine without the charts.
  Engine& Core() const { return *core; }

 Q_SIGNALS:
  void OnDataFrame(int pos);
  void OnCommand();
  void OnString();
  void OnRecModeChanged();
  void OnConnected();
  void OnDisconnected();
  void OnExtConfig(int ext_key, const QString& data);
  void OnConfigOK();
  void OnConfigNOK();
  void KeyDown(int& KeyCode, int Shift);
  // Button: 1 left, 2 right, 4 middle, added up while moving. Shift: 1 Shift, 2 Ctrl, 4 Alt. x and y in pixels.
  void MouseMove(int Button, int Shift, int x, int y);
  void MouseDown(int Button, int Shift, int x, int y);
  void MouseUp(int Button, int Shift, int x, int y);
  void DblClick();
  void TestSelected();  // TestSelCUR has changed, whoever did it
  void Drawn();         // anew: it may have chosen another SelKey, as it never selects a channel that it does not show

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  struct State;
  void Redraw();
  void RedrawSoon();
  void TellSelection();
  void AimMainChart();
  void RenderCharts();
  void ReconcileComparison();
  bool HasBottomChart() const;
  ChartView& ChartAt(int y) const;
  ChartView& Scaled(ChartView& view) const;
  void TrackCursor(const QPoint* pointer);
  void Zoom(float factor, QPointF point);
  QFont ReadoutFont() const;
  void SelectKeyOf(const DynoTest& test);
  void UpdateAverages();
  const ChartView& XChart(int test) const;

  std::unique_ptr<Engine> core;
  std::unique_ptr<State> state;
};

}  // namespace engine
