#pragma once

#include <QString>

namespace app {

// A window that shows what the unit does and what it is. It is told while it is open, from its load step on.
class UnitWindow {
 public:
  // A parameter has changed. What one window corrects in the value, the windows after it see; none sends it back.
  virtual void UpdateSettings(int& /*key*/, float& /*value*/) {}
  virtual void UnitChanged() {}  // a unit has come or gone, see ConnectionState
  // The model found, 0 when it is as before, and the prescaler that goes with it.
  virtual void UnitModelReported(int /*model*/) {}
  virtual void UnitTextsChanged() {}                                       // UnitVersionText or UnitPidTypeText
  virtual void UnitItemReceived(int /*item*/, const QString& /*data*/) {}  // CONFIG_ID
  virtual void ChannelListChanged() {}                                     // the unit has told what it offers
  virtual void UpdateChannels() {}                                         // there are new live values

 protected:
  ~UnitWindow() = default;
};

UnitWindow* OpenUnitWindow(const char* name);  // null while it is closed

}  // namespace app
