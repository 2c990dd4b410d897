/*
 * Edits the channel groups in place in ChannelGroups, where the used slots stand first and the
 * first slot without a name ends the list. An index in the combo is also the index of the slot, so
 * adding and removing must keep both in step. A group's keys hold one channel key per byte, in the
 * order of the right-hand list. Changes set GroupsChanged, and ShowGroup redraws the list and the
 * buttons from the stored group.
 */
#include "app/configwindows/channels/groups_tab.h"

#include "app/configwindows/channels/channel_table.h"

namespace app {

using namespace platform;
using namespace shared;

// Counts only as the whole content of keys. The same byte, 42, is also the key of channel 2A, so a
// group of 2A and 30 is an ordinary one.
static const QByteArray allChannelsGroup = "*";

Layout GroupsTab::Controls() {
  const Layout picture = Column{
      Row{Caption("Groups", 630),
          cmbGroups = Combo("cmbGroups", Editable, Chars{24}, Tip{"Choose a group, or type to rename the one shown"},
                            [this] { ShowGroup(); }),
          cmdAddGroup = Button("cmdAddGroup", "+", 213, Tip{"Add configuration"}, [this] { AddGroup(); }),
          cmdRemoveGroup = Button("cmdRemoveGroup", "-", 214, Tip{"Remove configuration"}, [this] { RemoveGroup(); })},
      Row{Column{"Channels", lstChannels = List("lstChannels", Growing)},
          Column{
              Spring, cmdAddCh = Button("cmdAddCh", ">>>", Tip{"Add Channel to Group"}, [this] { AddChannel(); }),
              cmdRemoveCh = Button("cmdRemoveCh", "<<<", Tip{"Remove Channel from Group"}, [this] { RemoveChannel(); }),
              Spring},
          Column{Caption("Channels in the Group", 697), lstChGroup = List("lstChGroup", Growing)}}};
  // Typing renames the group shown, so Enter must not add an entry, and no completer may put
  // another group's name in.
  cmbGroups->setInsertPolicy(QComboBox::NoInsert);
  cmbGroups->setCompleter(nullptr);
  QObject::connect(cmbGroups->lineEdit(), &QLineEdit::textEdited, window,
                   [this](const QString& name) { Rename(name); });
  QObject::connect(lstChannels, &QListWidget::itemDoubleClicked, window, [this] { AddChannel(); });
  // Queued, because RemoveChannel clears this list and would delete the clicked item while the
  // list is still handling the double click.
  QObject::connect(
      lstChGroup, &QListWidget::itemDoubleClicked, window, [this] { RemoveChannel(); }, Qt::QueuedConnection);
  return picture;
}

// Row n of the left list is channel n, which AddChannel relies on.
void GroupsTab::Fill() {
  lstChannels->clear();
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    lstChannels->addItem(ChannelEntry(ChannelNumber(channel, ch_key), ChannelText(channel, ch_name)));
  }
  const int shown = cmbGroups->currentIndex();
  cmbGroups->clear();
  for (const ChannelGroup& group : ChannelGroups) {
    if (group.name.isEmpty()) break;
    cmbGroups->addItem(group.name);
  }
  // Keeps the place within the new list: if index 3 was shown and three groups are left, it
  // becomes 2. With no groups it is -1.
  cmbGroups->setCurrentIndex(std::min(std::max(shown, 0), cmbGroups->count() - 1));
  ShowGroup();
}

ChannelGroup* GroupsTab::EditedGroup() const {
  return cmbGroups->currentIndex() < 0 ? nullptr : &ChannelGroups[size_t(cmbGroups->currentIndex())];
}

void GroupsTab::ShowGroup() {
  const QByteArray keys = EditedGroup() ? EditedGroup()->keys : QByteArray();
  const bool isLocked = keys == allChannelsGroup;
  lstChGroup->clear();
  for (const char byte : isLocked ? QByteArray() : keys) {
    // A char may be signed: the byte C9 would read as -55 instead of 201.
    const int key = uint8_t(byte);
    lstChGroup->addItem(ChannelEntry(key, EngineControl->GchKey(key, ch_name).toString()));
  }
  lstChGroup->setCurrentRow(0);
  if (isLocked) lstChGroup->addItem("This group always holds all channels.\nChoose another one, or add one.");
  for (QWidget* control : std::initializer_list<QWidget*>{lstChannels, lstChGroup, cmdAddCh, cmdRemoveCh}) {
    control->setEnabled(!isLocked);
  }
  cmdAddGroup->setEnabled(cmbGroups->count() < int(ChannelGroups.size()));
  cmdRemoveGroup->setEnabled(cmbGroups->count() > 1);
}

// A slot without a name is free, and would hide all groups after it.
void GroupsTab::Rename(const QString& name) {
  if (!EditedGroup() || name.trimmed().isEmpty()) return;
  EditedGroup()->name = name;
  GroupsChanged = true;
  // setItemText rewrites the edit line and moves the caret to its end, which would disturb typing
  // in the middle of a name.
  const int caret = cmbGroups->lineEdit()->cursorPosition();
  cmbGroups->setItemText(cmbGroups->currentIndex(), name);
  cmbGroups->lineEdit()->setCursorPosition(caret);
}

void GroupsTab::AddGroup() {
  const int slot = cmbGroups->count();
  if (slot >= int(ChannelGroups.size())) return;
  // Filled before the combo grows, since the combo's handler reads the slot of the chosen index.
  ChannelGroups[size_t(slot)] = {"other", {}};
  GroupsChanged = true;
  cmbGroups->addItem("other");
  cmbGroups->setCurrentIndex(slot);
  cmbGroups->setFocus();
  cmbGroups->lineEdit()->selectAll();
}

void GroupsTab::RemoveGroup() {
  const int slot = cmbGroups->currentIndex();
  if (slot < 0 || !AskBeforeDestroying("Do you want to remove Group '" + EditedGroup()->name + "' ?")) return;
  if (!EngineControl) return;
  // Closes the gap, so no free slot stands between used ones: with A, B, C and slot 1, C moves to
  // slot 1. The last slot is then emptied, as the move leaves an old value there.
  std::move(ChannelGroups.begin() + slot + 1, ChannelGroups.end(), ChannelGroups.begin() + slot);
  ChannelGroups.back() = {};
  GroupsChanged = true;
  Fill();
}

void GroupsTab::AddChannel() {
  if (!EditedGroup()) AddGroup();
  GroupsChanged = true;
  // With no row chosen, the first channel is taken. At the end the choice moves on by one, so
  // repeated clicks add channels in turn.
  const int channel = std::max(lstChannels->currentRow(), 0);
  const char key = char(ChannelNumber(channel, ch_key));
  QByteArray& keys = EditedGroup()->keys;
  if (keys.contains(key)) return;
  // One channel's key is the mark of the group of all: alone, it would lock the group for good.
  if (keys + key == allChannelsGroup)
    return ShowMessage("This channel cannot be the only one of a group. Add another one first.");
  keys += key;
  ShowGroup();
  lstChannels->setCurrentRow(std::min(channel + 1, lstChannels->count() - 1));
}

void GroupsTab::RemoveChannel() {
  if (!EditedGroup() || EditedGroup()->keys.isEmpty()) return;
  GroupsChanged = true;
  QByteArray& keys = EditedGroup()->keys;
  keys.remove(std::max(lstChGroup->currentRow(), 0), 1);
  // Taking 30 from a group of 2A and 30 would leave just the mark and lock the group, so 2A goes
  // as well.
  if (keys == allChannelsGroup) keys.clear();
  ShowGroup();
}

}  // namespace app
