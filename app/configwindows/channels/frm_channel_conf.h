#pragma once

#include <map>

#include "app/config/config.h"
#include "app/configwindows/channels/channel_panels.h"
#include "app/configwindows/channels/groups_tab.h"

namespace app {

// The editor of the live channels and their groups. Edits act at once, colours with OK, which also stores them all.
class frmChannelConf : public ProgramWindow, public UnitWindow {
 public:
  frmChannelConf();
  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void RefreshLiveValues() override { UpdateChannels(); }
  void UpdateChannels();
  void ChannelListChanged() override;

  platform::FlexGrid* grd1;

 private:
  QMenu* ViewMenu();
  void ConnectTable();
  void UpdateUserEnables();
  void BuildChannelTable();
  void FillChannelRow(int channel);
  void ShowRow(int channel, bool shown);
  void ApplyRowFilter();
  void ShowGroup(int group);
  void SelectRow(int row);
  void UseCell(int row, int col);  // that is not typed into: the hidden mark, the colour
  void ShowCellTip();

  QString AskFile(bool toSave) const;
  void Export();
  void Import();
  void ResetChannels();
  void TakeReloadedChannels();
  void Accept();

  QTabWidget* stab;
  QLabel* lblEmpty;
  grid oGrd1;
  ChannelView view;
  std::map<int, int> pickedColours;  // by channel
  ChannelPanels panels{this, [this] { FillChannelRow(panels.SelectedChannel()); }};
  GroupsTab groups{this};
  platform::Timer tmrStale{this, 1500, [this] {
                             if (EngineControl) panels.ShowLiveValue(false);
                           }};
};

}  // namespace app
