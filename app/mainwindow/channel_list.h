#pragma once

#include <QByteArray>
#include <QObject>
#include <QTreeWidget>

namespace app {

class frmMain;

// The live channels that the chart can show, with their values under its cursor, and the groups for its lower part.
class ChannelList : public QObject {
 public:
  explicit ChannelList(frmMain& window);

  void LoadChannelListCtrl();
  void ShowNames();  // those of the selected test
  void ShowValues();

  // Shows the listed channels with these keys and hides the other listed ones, or all others.
  void ShowChannelKeys(bool hideOthers, std::initializer_list<int> keys);
  void Select(int key);
  void ShowAll();
  void ShowHPTQ();
  void ShowPID();
  void HideAll();
  void ToggleInternal();

  void optGroups_Click();  // the chart's lower part shows the channels of the chosen group
  void RemoveCh();         // the selected channel, from the selected test

 private:
  void Check(QTreeWidgetItem* row);
  void SetVisible(QTreeWidgetItem* row, bool visible);
  void ShowSelected();  // the row of the chart's selected channel, which the tools take

  frmMain& window;
};

}  // namespace app
