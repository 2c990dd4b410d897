#include "app/channels/channel_groups.h"

#include <QSignalBlocker>

#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/text.h"

namespace app {

using platform::Settings;

std::array<ChannelGroup, 21> ChannelGroups;
int CurrentChannelGroup = 0;
int CurrentGroupTab = 0;

static const QString groupSection = "groups";
constexpr int groupWithoutTab = 1;

void BuildChannelGroups() {
  static const ChannelGroup always[] = {
      {"All", "*"},    {"HP & TQ", "234"},      {"Lambda", "JK"},       {"Roller", ",-./"},
      {"RPM", "15<"},  {"OBDII", "\x90"},       {"Analog", "JKLMNOPQ"}, {"Thermo", "ABCDEFGH"},
      {"CAN", "`abc"}, {"PID & Brk", "=?WX5<"}, {"Cells", "ITUV"},
  };
  static const ChannelGroup external[] = {
      {"EGA", "\xC8\xC9\xCA\xCB\xCC\xCD\xCE\xCF"},
      {"VRX", "\xC0\xC1\xC2\xC3\xC4"},
      {"IR", "\xD0\xD1\xD2\xD3"},
      {"Other", ""},
  };
  const auto next = std::copy(std::begin(always), std::end(always), ChannelGroups.begin());
  if (Config.enable_external_sources) std::copy(std::begin(external), std::end(external), next);
}

// A single "&" would mark an Alt key.
static QString TabText(QString name) {
  return name.replace('&', "&&");
}

void LoadChannelGroupTabs(QTabBar* tabs) {
  const QSignalBlocker blocker(tabs);
  while (tabs && tabs->count()) tabs->removeTab(0);

  bool isShown = true;  // up to the first free slot
  for (int i = 0; i < int(ChannelGroups.size()); ++i) {
    ChannelGroup& group = ChannelGroups[i];
    const QString number = QString::number(i);
    group.name = Settings().Get(settingsOwner, groupSection, "group" + number, group.name).replace("&&", "&");
    group.keys = platform::ToBytes(
        Settings().Get(settingsOwner, groupSection, "ch_group" + number, platform::FromBytes(group.keys)));
    if (group.name.isEmpty() && i > 1) isShown = false;
    if (tabs && isShown && !group.name.isEmpty() && i != groupWithoutTab)
      tabs->setTabData(tabs->addTab(TabText(group.name)), i);
  }
  hooks::optGroups_Click();
}

// Names are stored as former versions read them: those of the tabs as the tabs take them.
void SaveChannelGroups() {
  for (int i = 0; i < int(ChannelGroups.size()); ++i) {
    const QString number = QString::number(i), name = ChannelGroups[i].name;
    Settings().Set(settingsOwner, groupSection, "group" + number, i == groupWithoutTab ? name : TabText(name));
    Settings().Set(settingsOwner, groupSection, "ch_group" + number, platform::FromBytes(ChannelGroups[i].keys));
  }
}

void RenameChannelGroup() {
  ChannelGroup& group = ChannelGroups[CurrentChannelGroup];
  const QString name = AskText(LangText(texts::AskGroupName), LangText(texts::Groups), group.name).value_or("");
  if (name.isEmpty()) return;
  group.name = name;
  if (MainWindow.optGroups) MainWindow.optGroups->setTabText(CurrentGroupTab - 1, TabText(name));
  SaveChannelGroups();
}

}  // namespace app
