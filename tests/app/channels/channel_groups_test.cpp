#include "tests/app/channels/live_table.h"

using namespace app;

namespace {

struct Groups : LiveTable {
  QStringList Tabs() {
    ChannelGroups = {};
    BuildChannelGroups();
    LoadChannelGroupTabs(&tabs);
    QStringList texts;
    for (int i = 0; i < tabs.count(); ++i) texts += tabs.tabText(i);
    return texts;
  }
  QTabBar tabs;
  const QStringList usual{"All", "Lambda", "Roller", "RPM", "OBDII", "Analog", "Thermo", "CAN", "PID && Brk", "Cells"};
};

TEST_F(Groups, HaveTabsUpToTheFirstFreeSlot) {
  int clicks = 0;
  hooks::optGroups_Click = [&] { ++clicks; };
  EXPECT_EQ(Tabs(), usual);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(tabs.tabData(1), 2) << "the second group has no tab";
  Config.enable_external_sources = 1;
  EXPECT_EQ(Tabs(), usual + QStringList({"EGA", "VRX", "IR", "Other"}));

  Config.enable_external_sources = 0;
  Tabs();
  SaveChannelGroups();
  Config.enable_external_sources = 1;
  EXPECT_EQ(Tabs(), usual) << "stored empty names win over new defaults";

  Store("groups", "group5", "");
  Store("groups", "group6", "Kept");
  EXPECT_EQ(Tabs(), usual.mid(0, 4));
  SaveChannelGroups();
  EXPECT_EQ(Stored("groups", "group6"), "Kept") << "behind a free slot";
  EXPECT_EQ(Stored("groups", "group9"), "PID && Brk") << "as former versions have it on their tab";
  EXPECT_EQ(Stored("groups", "group1"), "HP & TQ") << "they have no tab for it";
}

TEST_F(Groups, KeepEveryKey) {
  QByteArray all;
  for (int key = 1; key < 256; ++key) all += char(key);
  ChannelGroups[3].keys = all;
  SaveChannelGroups();
  platform::Settings().Save();
  platform::SettingsStore written(platform::DataFolder());
  platform::Settings().DeleteSection(settingsOwner, "groups");
  Store("groups", "ch_group3", written.Get(settingsOwner, "groups", "ch_group3"));
  Tabs();
  EXPECT_EQ(ChannelGroups[3].keys, all);
}

TEST_F(Groups, AreRenamedUnlessTheAnswerIsEmpty) {
  Tabs();
  MainWindow.optGroups = &tabs;
  CurrentChannelGroup = 3;
  CurrentGroupTab = 3;
  for (const auto& [typed, name] : {std::pair("", "Roller"), std::pair("Drums", "Drums")}) {
    const TextAnswers answer{QString(typed)};
    RenameChannelGroup();
    EXPECT_EQ(ChannelGroups[3].name, name);
    EXPECT_EQ(tabs.tabText(2), name);
  }
  EXPECT_EQ(Stored("groups", "group3"), "Drums");
}

}  // namespace
