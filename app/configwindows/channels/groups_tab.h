#pragma once

#include "app/channels/channels.h"
#include "app/services/services.h"

namespace app {

// The second tab of the channel editor. It works on ChannelGroups itself: a position in its list is a slot there.
class GroupsTab {
 public:
  explicit GroupsTab(platform::Form* window) : window(window) {}
  platform::Layout Controls();  // makes them
  void Fill();

  bool GroupsChanged = false;

 private:
  ChannelGroup* EditedGroup() const;  // null while there is none
  void ShowGroup();
  void Rename(const QString& name);
  void AddGroup();
  void RemoveGroup();
  void AddChannel();
  void RemoveChannel();

  platform::Form* const window;
  QComboBox* cmbGroups = nullptr;
  QListWidget *lstChannels = nullptr, *lstChGroup = nullptr;
  QPushButton *cmdAddCh = nullptr, *cmdRemoveCh = nullptr, *cmdAddGroup = nullptr, *cmdRemoveGroup = nullptr;
};

}  // namespace app
