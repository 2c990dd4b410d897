#pragma once

#include <QByteArray>
#include <QString>
#include <QTabBar>
#include <array>

namespace app {

// Channels that the operator looks at together. Group 0 is all of them; a group without a name is free.
struct ChannelGroup {
  QString name;
  QByteArray keys;  // one byte each
};
extern std::array<ChannelGroup, 21> ChannelGroups;
extern int CurrentChannelGroup;  // of the tab chosen last; the first tab does not count
extern int CurrentGroupTab;      // its position, from 1

void BuildChannelGroups();                 // the groups of a new installation
void LoadChannelGroupTabs(QTabBar* tabs);  // reads the stored groups and shows one tab for each
void SaveChannelGroups();
void RenameChannelGroup();  // asks for a new name of the current group

}  // namespace app
