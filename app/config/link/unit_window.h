#pragma once

#include <QString>

namespace app {

// The order in which windows hear of a parameter. The dashboard hears only of what the program sends.
enum class EchoTurn { Main, Configuration, RoadSimulation, Monitor, SetUp, ParameterTable, Others, Dashboard };

// A window that shows what the unit does and what it is. It is told while it is open, from its load step on.
class UnitWindow {
 public:
  // A parameter has changed. What one window corrects in the value, the windows after it see; none sends it back.
  virtual void UpdateSettings(int& /*key*/, float& /*value*/) {}
  virtual EchoTurn Turn() const { return EchoTurn::Others; }
  virtual void UnitChanged() {}  // a unit has come or gone, see ConnectionState
  // The unit has told its model; 0 when that is as before. The prescaler may follow from it.
  virtual void UnitModelReported(int /*model*/) {}
  virtual void UnitTextsChanged() {}                                       // UnitVersionText or UnitPidTypeText
  virtual void UnitItemReceived(int /*item*/, const QString& /*data*/) {}  // CONFIG_ID
  virtual void ChannelListChanged() {}                                     // the unit has told what it offers
  virtual void FrameReceived() {}                                          // new live values, each time
  virtual void RefreshLiveValues() {}                                      // the same, ten times a second

 protected:
  ~UnitWindow() = default;
};

// While a window of this kind is open the unit is kept running.
class LiveWindow {
 protected:
  virtual ~LiveWindow() = default;
};

// Its gauges are switched on and off with the link, and follow the scales of their channels.
class GaugeWindow : public LiveWindow {};

// The operator's dashboard, frmGauge.
class DashboardWindow : public GaugeWindow {};

// frmAutoComms, which opens one port after the other: meanwhile a link is neither shown nor brought back.
class UnitSearchWindow {
 protected:
  virtual ~UnitSearchWindow() = default;
};

}  // namespace app
