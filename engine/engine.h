#pragma once

#include <QObject>
#include <QString>
#include <QVariant>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace engine {

class ChannelSeries;
class DaqLink;
class DynoTest;
class ElmServer;
class SimulationReplay;
class UnitParamStore;
class UnitTransport;

// What the host sets on the control and calculation, link and chart read. Names are those of the interface.
struct EngineOptions {
  QString Xname = "RPM", RemoteHost, ChGroupFilter1, ChGroupFilter2;
  int16_t AddLoadCell = 0, RollerFilter = 0, LPfilter = 20, HFfilter = 7, LabelType = 0, running = 0, Mode = 0;
  int16_t EnableAverageHP = 0, CharSet = 0, TestSelCUR = 0, TestComparison = 0, TestSelCUR2 = 0;
  int16_t AlgorithmCompatib = 1, ShowInternalChannels = 0, BlockScroll = 0, BlockTracking = 0, OBDinterpolation = 0;
  int16_t AddStaticLosses = 0, GlitchFilter = 1, HideNegative = 0, TCPport = 31099;
  int32_t AddLosses = 0, GroupChannelColors = 0;
  float avRPMini = 0, avRPMend = 0, avTimeIni = 0, avTimeEnd = 0;
  std::array<float, 16> constants{};     // K0 to K15 of the formulas
  std::array<int32_t, 8> numberSlots{};  // colours of tests among others
};

// The acquisition and test engine without any widget: its tests, its link to the unit, its parameters.
// QVView41 wraps it and adds the charts.
class Engine : public QObject {
  Q_OBJECT
 public:
  Engine();
  ~Engine() override;

  // A number at or beyond the count means the last stored test; then -2 is the simulation test, -1 the live test, which
  // also stands for every other number while nothing is stored. Null below -2.
  DynoTest* Test(int number) const;
  DynoTest& Live() const { return *live; }
  DynoTest& Simulation() const { return *simulation; }

  void AddTest(int32_t length);  // the new test is number 0; a length of 0 is the longest that a run may take
  void RemoveTest(int number);   // -1 removes every stored test
  int AddCh(int testNumber, int key, int32_t count);  // index of the channel; a count of 0 is the test's own size
  void RemoveCh(int testNumber, int channelIndex);
  void Process(int testNumber, int32_t position);  // one sample; a negative position starts a run anew
  void RefreshAvailability();                      // which live channels some stored test has

  // An attribute of a live channel (CH_ENUM), which stored tests take over where it concerns how a channel looks.
  // An index beyond the last channel appends channels up to it.
  void LiveChannelInfo(int channelIndex, int item, const QVariant& value);

  void Tick();  // one 15 ms step of the link: DaqLink::Tick

  EngineOptions options;
  std::vector<std::unique_ptr<DynoTest>> stored;  // newest first
  std::unique_ptr<UnitParamStore> parameters;
  std::unique_ptr<UnitTransport> transport;
  std::unique_ptr<DaqLink> link;
  std::unique_ptr<SimulationReplay> replay;
  std::unique_ptr<ElmServer> elmServer;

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
  void RedrawNeeded();                // the chart shows something that changed
  void Warning(const QString& text);  // to be shown to the operator

 private:
  void RefreshAvailability(ChannelSeries& channel);

  std::unique_ptr<DynoTest> live, simulation;
};

}  // namespace engine
