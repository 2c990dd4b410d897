#pragma once

#include <QString>
#include <map>
#include <optional>

#include "app/devices/sources/source_settings.h"
#include "shared/slot.h"

// Which source feeds which channel.
namespace app {

struct SourceChannel {
  int source = 0;
  shared::ValueSlot* slot = nullptr;       // null while the source is not open
  QString name = {}, unit = {};            // without a name, those of the channel stay
  SourceDefinition* definition = nullptr;  // where its scale and offset are kept
  int query = -1;                          // of OBD-II
};
const std::map<int, SourceChannel>& SourceChannels();  // by key

std::optional<int> EcuSource();  // the one that has the ECU channels

void ForgetSourceChannels();  // the engine is a new one
bool BindSourceChannels();    // as sources and settings are now; true when the list of channels is another one
void KeepSlowChannelsFresh();

struct PidName {
  QString name, unit;
};
PidName NameOfPid(int pid);  // empty when its scaling is not known

}  // namespace app
