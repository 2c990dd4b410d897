#include "app/mainwindow/chart_popup.h"

#include <QActionGroup>

#include "app/channels/channels.h"
#include "app/mainwindow/frm_main.h"
#include "app/reports/reports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

void ChartPopup::Show() {
  if (QMenu* built = Build()) built->exec(QCursor::pos());
}

QMenu* ChartPopup::Build() {
  menu = window.pmLista;
  menu->clear();  // with the submenus' entries
  qDeleteAll(menu->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  if (EngineControl->TestCount() == 0) return nullptr;

  menu->addAction(LangText(texts::SaveImage) + "\tCtrl+I", [] { SaveChartPicture(); })->setObjectName("pmSavePic2");
  menu->addSeparator();
  menu->addAction(LangText(texts::DynoRuns))->setEnabled(false);
  AddTests();
  if (IsRecording()) {
    for (QAction* entry : menu->actions()) entry->setEnabled(false);
  }
  menu->addSeparator();
  menu->addAction(LangText(texts::Channels))->setEnabled(false);
  AddChannels();
  menu->addSeparator();
  QAction* compare = menu->addAction(LangText(texts::EnableComparison), [this] { window.chart.ToggleComparison(); });
  compare->setObjectName("mnTestComparison");
  compare->setCheckable(true);
  compare->setChecked(EngineControl->TestComparison());
  compare->setEnabled(!IsRecording());
  return menu;
}

static QString Plain(QString name) {
  return name.replace('&', "&&");
}

void ChartPopup::AddTests() {
  auto* tests = menu->findChild<QActionGroup*>();
  if (!tests) tests = new QActionGroup(menu);
  for (int test = 0; test < EngineControl->TestCount(); ++test) {
    QAction* entry = menu->addAction(Plain(EngineControl->Test(test, TD_Test_Name).toString()),
                                     [this, test] { window.tests.SelectTest(test); });
    entry->setObjectName(platform::At("pmTest0", test));
    entry->setCheckable(true);
    tests->addAction(entry);
    if (test != EngineControl->TestSelCUR()) continue;
    entry->setChecked(true);
    menu->setDefaultAction(entry);
  }
}

void ChartPopup::AddChannels() {
  struct Group {
    const char* name;
    int text;
    const char* caption;
    std::vector<int> kinds;
  };
  static const Group groups[] = {
      {"pmGroupCalculated", 0, "[Calculated]", {CT_UCC}},
      {"pmGroupInternal", 573, "", {CT_DCC, CT_DIC}},
      {"pmGroupAnalog", 574, "", {CT_A5V, CT_ATC}},
      {"pmGroupOBDII", 0, "[OBDII + KLN + ECU]", {CT_OBD}},
      {"pmGroupCAN", 0, "[CAN]", {CT_CAN}},
      {"pmGroupVRX", 0, "[VRX]", {CT_VRX}},
      {"pmGroupEGA", 0, "[EGA]", {CT_EGA}},
      {"pmGroupIR", 575, "", {CT_IR}},
      {"pmGroupWS", 576, "", {CT_WS}},
      {"pmGroupEXT_ANA", 0, "[EXT Analog]", {CT_EXT}},
  };
  std::array<QMenu*, std::size(groups)> submenus;
  for (size_t i = 0; i < submenus.size(); ++i) {
    submenus[i] = new QMenu(groups[i].text ? LangText(groups[i].text) : groups[i].caption, menu);
    submenus[i]->setObjectName(groups[i].name);
  }

  const int test = EngineControl->TestSelCUR(), channels = EngineControl->Test(test, TD_Channels).toInt();
  for (int channel = 0; channel < channels; ++channel) {
    const int key = EngineControl->Info(test, channel, ch_key).toInt();
    const auto live = [key](int item) { return EngineControl->GchKey(key, item).toInt(); };
    const bool isInternal = live(ch_IsInternal);
    if (live(ch_hide) || (isInternal && !Config.show_internal_channels)) continue;
    int kind = isInternal ? int(CT_DIC) : live(ch_chtype);
    if (key >= CH_OBD_BASE && key <= CH_OBD_LAST) kind = CT_OBD;  // ECU and CAN channels

    const auto group = std::find_if(std::begin(groups), std::end(groups), [kind](const Group& one) {
      return std::find(one.kinds.begin(), one.kinds.end(), kind) != one.kinds.end();
    });
    QMenu* target = group == std::end(groups) ? menu : submenus[size_t(group - groups)];
    QAction* entry = target->addAction(Plain(EngineControl->Info(test, channel, ch_name).toString()),
                                       [this, key] { ToggleChannel(key); });
    entry->setData(key);
    entry->setCheckable(true);
    entry->setChecked(key == EngineControl->SelKey());
  }
  for (QMenu* submenu : submenus) {
    if (!submenu->isEmpty()) menu->addMenu(submenu);
  }
}

void ChartPopup::ToggleChannel(int key) {
  if (key == EngineControl->SelKey()) {
    EngineControl->GchKey(key, ch_visible, 0);
    SelectNextVisibleChannel(1);
  } else {
    EngineControl->SelKey(key);
    EngineControl->GchKey(key, ch_visible, 1);
  }
  window.channels.LoadChannelListCtrl();
  EngineControl->Refresh();
}

}  // namespace app
