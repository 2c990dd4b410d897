#include "app/mainwindow/channel_list.h"

#include <QHeaderView>

#include "app/channels/channels.h"
#include "app/mainwindow/frm_main.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/text.h"
#include "platform/wait.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"

namespace app {

using namespace shared;

enum { NameColumn, ValueColumn, KeyColumn };

static int KeyOf(const QTreeWidgetItem* row) {
  return row->text(KeyColumn).toInt();
}

ChannelList::ChannelList(frmMain& window) : window(window) {
  QTreeWidget* list = window.lstChannels;
  list->setColumnCount(3);
  list->setRootIsDecorated(false);
  list->setUniformRowHeights(true);
  list->setColumnHidden(KeyColumn, true);
  list->header()->setStretchLastSection(false);
  list->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* row, int column) {
    if (column == NameColumn) Check(row);
  });
  connect(list, &QTreeWidget::itemSelectionChanged, this, [this, list] {
    const auto rows = list->selectedItems();
    const bool isOnChart = !rows.isEmpty() && EngineControl->GchKey(KeyOf(rows[0]), ch_visible).toInt();
    isOnChart ? Select(KeyOf(rows[0])) : ShowSelected();
  });
  connect(window.oGraphs, &engine::QVView41::Drawn, this, &ChannelList::ShowSelected, Qt::QueuedConnection);
  connect(list, &QWidget::customContextMenuRequested, this,
          [this] { this->window.mnShowChannels->exec(QCursor::pos()); });
  connect(window.optGroups, &QTabBar::currentChanged, this, &ChannelList::optGroups_Click);
  connect(window.optGroups, &QTabBar::tabBarClicked, this, [this](int tab) {
    if (tab == this->window.optGroups->currentIndex()) optGroups_Click();
  });
  connect(window.optGroups, &QTabBar::tabBarDoubleClicked, this, [](int tab) {
    if (tab > 0) RenameChannelGroup();  // the first tab, of all channels, is no group
  });
}

// --- The list --------------------------------------------------------------------------------------------------------

void ChannelList::LoadChannelListCtrl() {
  QTreeWidget* list = window.lstChannels;
  const QSignalBlocker filling(list);
  const int scrolled = list->verticalScrollBar()->value();
  const int current = list->currentItem() ? KeyOf(list->currentItem()) : 0;
  list->clear();
  list->setHeaderLabels({LangText(texts::Channel), LangText(texts::Value), "key"});
  list->header()->setSectionResizeMode(NameColumn, QHeaderView::Stretch);
  list->header()->setSectionResizeMode(ValueColumn, QHeaderView::Fixed);
  const auto width = [list](const QString& text) { return list->fontMetrics().horizontalAdvance(text); };
  const int widest = std::max(width(" 18888 RPM "), width(" 1888.88 " + MeasurementUnits.TorqueUnitText + ' '));
  list->setColumnWidth(ValueColumn, std::max(1000 / platform::twipsPerPixel, widest));
  QList<QTreeWidgetItem*> rows;
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const auto item = [channel](int item) { return EngineControl->Gch(channel, item); };
    // What a tool has shown can be taken away again.
    const bool isWanted = Config.show_internal_channels || !item(ch_IsInternal).toInt() || item(ch_visible).toInt();
    const bool isListed = item(ch_available).toInt() >= 1 && !item(ch_hide).toInt() && isWanted;
    if (!isListed) continue;
    auto* row = new QTreeWidgetItem({{}, {}, item(ch_key).toString()});
    row->setCheckState(NameColumn, item(ch_visible).toInt() ? Qt::Checked : Qt::Unchecked);
    row->setSizeHint(NameColumn, {0, list->fontMetrics().height() + 5});
    row->setTextAlignment(ValueColumn, Qt::AlignRight | Qt::AlignVCenter);
    rows << row;
  }
  list->addTopLevelItems(rows);
  for (QTreeWidgetItem* row : rows)
    if (KeyOf(row) == current) list->setCurrentItem(row, NameColumn, QItemSelectionModel::NoUpdate);
  list->doItemsLayout();  // it can not be scrolled before
  list->verticalScrollBar()->setValue(scrolled);
  ShowNames();
  ShowSelected();
  const bool hasPointed = !window.estado->Text("channel").isEmpty();  // at the chart
  if (hasPointed && window.oGraphs->TestCount() > 0) ShowValues();
}

void ChannelList::ShowNames() {
  QTreeWidget* list = window.lstChannels;
  const QSignalBlocker filling(list);
  for (int i = 0; i < list->topLevelItemCount(); ++i) {
    QTreeWidgetItem* row = list->topLevelItem(i);
    const QString name = ChannelItem(window.oGraphs->TestSelCUR(), KeyOf(row), ch_name).toString();
    if (row->text(NameColumn) != name) row->setText(NameColumn, name);
  }
}

void ChannelList::ShowSelected() {
  QTreeWidget* list = window.lstChannels;
  const auto rows = list->selectedItems();
  if (rows.size() == 1 && KeyOf(rows[0]) == window.oGraphs->SelKey()) return;  // as after nearly every drawing
  const QSignalBlocker filling(list);
  for (int i = 0; i < list->topLevelItemCount(); ++i) {
    QTreeWidgetItem* row = list->topLevelItem(i);
    if (const bool selected = KeyOf(row) == window.oGraphs->SelKey(); row->isSelected() != selected)
      row->setSelected(selected);
  }
}

void ChannelList::ShowValues() {
  const engine::QVView41& engine = *window.oGraphs;
  const int test = engine.TestSelCUR();
  QTreeWidget* list = window.lstChannels;
  const QSignalBlocker filling(list);
  for (int i = 0; i < list->topLevelItemCount(); ++i) {
    QTreeWidgetItem* row = list->topLevelItem(i);
    const int channel = engine.FindCh(test, KeyOf(row));
    QString text;
    if (channel >= 0) {
      const std::optional<float> value = engine.ValueAtCursor(KeyOf(row));
      text = (value ? NumberOrDash(*value, engine.Info(test, channel, ch_decs).toInt()) : "N/D") + ' ' +
             UnitOf(test, channel).text;
    }
    if (row->text(ValueColumn) != text) row->setText(ValueColumn, text);
  }
  list->viewport()->update();
}

void ChannelList::Check(QTreeWidgetItem* row) {
  const bool isChecked = row->checkState(NameColumn) == Qt::Checked;
  EngineControl->GchKey(KeyOf(row), ch_visible, isChecked ? 1 : 0);
  const QByteArray scales = platform::ToBytes(EngineControl->ScalesQueue());
  if (isChecked) {
    EngineControl->SelKey(KeyOf(row));
  } else if (!scales.isEmpty()) {
    EngineControl->SelKey(uint8_t(scales[0]));
  }
  EngineControl->Refresh();
}

// --- Many channels at once -------------------------------------------------------------------------------------------

void ChannelList::SetVisible(QTreeWidgetItem* row, bool visible) {
  row->setCheckState(NameColumn, visible ? Qt::Checked : Qt::Unchecked);
  EngineControl->GchKey(KeyOf(row), ch_visible, visible ? 1 : 0);
}

void ChannelList::Select(int key) {
  EngineControl->SelKey(key);
  EngineControl->Refresh();
}

void ChannelList::ShowChannelKeys(bool hideOthers, std::initializer_list<int> keys) {
  EngineControl->ChGroupFilter1({});
  if (hideOthers) HideAllChannels();
  QTreeWidget* list = window.lstChannels;
  const QSignalBlocker filling(list);
  for (int i = 0; i < list->topLevelItemCount(); ++i) {
    QTreeWidgetItem* row = list->topLevelItem(i);
    if (EngineControl->FindGch(KeyOf(row)) < 0) continue;
    SetVisible(row, std::find(keys.begin(), keys.end(), KeyOf(row)) != keys.end());
  }
  // Internal ones too, which the list may leave out.
  for (const int key : keys)
    if (EngineControl->FindGch(key) >= 0) EngineControl->GchKey(key, ch_visible, 1);
  LoadChannelListCtrl();
}

void ChannelList::ShowAll() {
  HideAllChannels();
  QTreeWidget* list = window.lstChannels;
  const QSignalBlocker filling(list);
  for (int i = 0; i < list->topLevelItemCount(); ++i) SetVisible(list->topLevelItem(i), true);
  list->viewport()->update();
  Select(CH_POWER);
}

void ChannelList::ShowHPTQ() {
  if (Config.show_only_whp)
    ShowChannelKeys(true, {CH_POWER, CH_AUX_TQ});
  else
    ShowChannelKeys(true, {CH_POWER, CH_TORQUE, CH_ENGINE_HP});
  Select(CH_TORQUE);  // both get a scale
  Select(CH_POWER);
}

void ChannelList::ShowPID() {
  ShowChannelKeys(true, {CH_ENGINE, CH_CALC_RPM, CH_PID_REF, CH_BRAKE1, CH_BRAKE2});
  Select(CH_PID_REF);
}

void ChannelList::HideAll() {
  ShowChannelKeys(true, {});
  Select(CH_POWER);
}

void ChannelList::ToggleInternal() {
  Config.show_internal_channels = !Config.show_internal_channels;
  window.commands.ShowStates();
  LoadChannelListCtrl();
}

// --- Groups ----------------------------------------------------------------------------------------------------------

void ChannelList::optGroups_Click() {
  QTabBar* tabs = window.optGroups;
  window.lstChannels->setEnabled(true);
  if (tabs->count() == 0) tabs->addTab({});
  EngineControl->ChGroupFilter1({});
  if (tabs->currentIndex() <= 0) {
    EngineControl->ChGroupFilter2({});
    platform::RunEvents();
    EngineControl->Refresh();
    return;
  }
  CurrentGroupTab = tabs->currentIndex() + 1;
  CurrentChannelGroup = tabs->tabData(tabs->currentIndex()).toInt();
  const QString keys = platform::FromBytes(ChannelGroups[size_t(CurrentChannelGroup)].keys);
  EngineControl->ChGroupFilter2(keys);
  EngineControl->SetViewOptions(VI_BOTTOM, VO_SCALES_QUEUE, keys.left(2));
}

void ChannelList::RemoveCh() {
  const int test = EngineControl->TestSelCUR(), key = EngineControl->SelKey();
  const TestId id = Tests.Id(test);
  const QString title = LangText(texts::RemoveChannel);
  if (id == TestId::None || !HasChannelOrSaysSo(test, key, title) || !MayLoseChannelOrSaysSo(test, key, title)) return;
  const int channel = EngineControl->FindCh(test, key);
  const QString question = QString(LangText(texts::AskToRemoveChannel))
                               .replace("%s1", EngineControl->Info(test, channel, ch_name).toString())
                               .replace("%s2", Tests.Text(test, column::Name));
  if (!AskBeforeDestroying(question) || Tests.IndexOf(id) != test) return;
  EngineControl->RemoveCh(test, channel);
  Tests.Text(test, column::Channels, platform::FromBytes(GetTestChannelString(test)));
  MarkTestEdited(test);
  EngineControl->SelCh(0);
  window.tests.ActualizaGrid(false);
  EngineControl->Refresh();
}

}  // namespace app
