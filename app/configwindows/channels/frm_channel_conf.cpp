/*
 * Shows the live channels as a table, with the details of the chosen one beside it and the groups
 * on a second tab. Channel n has row n + 1; a view does not take rows out but sets their height to
 * 0, and UseCell and Export go by that height to tell whether a row is shown. Text typed in a cell
 * goes through the channel and back, while picked colours wait in pickedColours. Import and reset
 * replace the channels' settings and then pass through TakeReloadedChannels, which builds the
 * table anew.
 */
#include "app/configwindows/channels/frm_channel_conf.h"

#include <QActionGroup>

#include "app/configwindows/channels/channel_files.h"
#include "app/configwindows/setup/frm_password.h"
#include "app/devices/devices.h"
#include "platform/settings_store.h"

namespace app {

using namespace platform;
using namespace shared;

// A switch of the Channels menu, the settings entry that keeps it and the flag it turns. The
// pointer to member lets ViewMenu and UpdateUserEnables handle the switches in one loop.
struct ViewOption {
  const char *entry, *caption;
  int text;
  const char *section, *key;
  bool ChannelView::*flag;
};

static constexpr ViewOption channelViewOptions[] = {
    {"mnShowOnlyActive", "Show Only Active Channels", 781, "frmChannelConf", "show_only_active",
     &ChannelView::onlyActive},
    {"mnShowInternal", "Show Internal Channels", 449, "main", "show_internal_channels", &ChannelView::internal},
    {"mnShowDebug", "Show Debug Channels", 629, "main", "show_debug_channels", &ChannelView::debug},
};

frmChannelConf::frmChannelConf()
    : ProgramWindow("frmChannelConf", "Channels Configuration", {}, Translated | Placed | EscCloses) {
  // Built first, because the table takes this menu for its right click.
  QMenu* mnChannels = ViewMenu();
  Menus({Menu("mnFile", "File", 22,
              {Entry("mnImport", "Import", 625, [this] { Import(); }),
               Entry("mnExport", "Export", 624, [this] { Export(); })}),
         mnChannels});
  grd1 = oGrd1.Table(this, "grd1", "txtGrd1", RightClick{mnChannels}, Growing);
  QScrollArea* details = ScrollPanel("fraDetails", panels.Controls());
  platform::Give(details, Chars{50});
  Content(Column{
      stab = Tabs("stab", {{"Channels", 48, Row{grd1, details}}, {"Groups", 630, groups.Controls()}},
                  [this] {
                    if (IsLoaded() && stab->currentIndex() == 1) groups.Fill();  // with the names as they are now
                  }),
      Row{lblEmpty = Label("lblEmpty", " ", Fore{colours::offline}), Spring,
          Button("cmdAceptar", "OK", 79, Confirms, [this] { Accept(); })},
  });
  ConnectTable();
  // Each side is cut to the screen on its own: with 1280 by 720 free, the window gets 1280 by 680.
  resize(QSize(1340, 680).boundedTo(screen()->availableSize()));
}

QMenu* frmChannelConf::ViewMenu() {
  std::vector<MenuItem> items;
  for (const ViewOption& option : channelViewOptions) {
    // The handler keeps a reference to option, which works because the table is static and
    // outlives the window; a local copy would be gone when the entry is clicked.
    items.push_back(Entry(option.entry, option.caption, option.text, Checkable, [this, &option] {
      view.*option.flag = !(view.*option.flag);
      Settings().Set(settingsOwner, option.section, option.key, QString::number(view.*option.flag));
      ApplyRowFilter();
    }));
  }
  // Puts the line after the first switch, so the order of channelViewOptions matters.
  items.insert(items.begin() + 1, Separator);
  items.push_back(Separator);
  // The position in this list is the group's number in ChannelView, so the order must follow that
  // numbering, or a caption would show the wrong channels.
  const std::pair<const char*, Tag> names[ChannelView::GroupCount] = {
      {"Show All Channels", 256},        {"Only Device Channels except CAN", 782},
      {"Only Device CAN Channels", 783}, {"Only Device Analogue Channels", {}},
      {"Only Calculated Channels", 784}, {"Only OBDII / kLN/ ECU / ext CAN", 785},
      {"Only VRX Channels (BT)", 786},   {"Only EGA && IR Channels", 787},
      {"Only WS Channels", 788},         {"Only Ext. Analog Channels", 789}};
  // An action group is exclusive by default, so choosing one view takes the mark from the view
  // before.
  auto* oneOf = new QActionGroup(this);
  for (int group = 0; group < ChannelView::GroupCount; ++group) {
    items.push_back(oneOf->addAction(Entry(At("mnShowGroup", group), names[group].first, names[group].second, Checkable,
                                           [this, group] { ShowGroup(group); })));
  }
  items.push_back(Separator);
  items.push_back(Entry("mnResetChannels", "Reset All Channels", [this] { ResetChannels(); }));
  return Menu("mnChannels", "Channels", 48, items);
}

// A cell that is not for typing cancels the editing, but its row is selected first, so the details
// follow in either case.
void frmChannelConf::ConnectTable() {
  oGrd1.EnterCell = [this](int row, int col, const QString&, bool& Cancel) {
    SelectRow(row);
    Cancel = !IsChannelCellTyped(row - 1, col);
  };
  // The cell takes the text the channel gives back after storing, so it shows what the channel
  // holds and not what was typed. Select is called even for the row already chosen, so that the
  // details follow the new value.
  oGrd1.ValidateCell = [this](int col, QString& text, bool&) {
    const int channel = grd1->Row() - 1;
    StoreChannelCell(channel, col, text);
    text = ChannelCellText(channel, col);
    panels.Select(channel);
  };
  // A click on a fixed column moves the current cell to COL_HIDDEN, the first one that is not
  // fixed. UseCell still gets the column under the mouse, so such a click does not switch the
  // hidden mark.
  connect(grd1, &FlexGrid::Clicked, this, [this] {
    if (grd1->MouseRow() < 1) return;
    if (grd1->MouseCol() < grd1->FixedCols()) grd1->Current(grd1->MouseRow(), COL_HIDDEN);
    SelectRow(grd1->Row());
    UseCell(grd1->Row(), grd1->MouseCol());
  });
  connect(grd1, &FlexGrid::KeyDown, this, [this](int key) {
    if (key == keys::Space) UseCell(grd1->Row(), grd1->Col());
  });
  connect(grd1, &FlexGrid::MouseMoved, this, [this] { ShowCellTip(); });
}

// The order counts. UpdateUserEnables sets the flags that the filter in BuildChannelTable reads,
// and the first build gives the columns their standard widths, so CargarColWidths comes after it.
void frmChannelConf::Load() {
  UpdateUserEnables();
  Find<QAction>("mnShowGroup", ChannelView::All)->setChecked(true);
  BuildChannelTable();
  panels.RestoreColumns();
  oGrd1.CargarColWidths();
  RequestChannelList();
  RestoreTab(this, stab);
}

void frmChannelConf::Unload() {
  SaveTab(this, stab);
}

void frmChannelConf::KeyDown(int& key, int shift) {
  if (key == keys::F1 && (shift & keys::WithCtrl)) panels.ShowCanFrames();
}

// Each call starts the 1500 ms of tmrStale again, so values that come faster keep it from running
// out. After a longer gap, the timer calls ShowLiveValue(false).
void frmChannelConf::UpdateChannels() {
  panels.ShowLiveValue(true);
  tmrStale.start();
}

void frmChannelConf::ChannelListChanged() {
  for (int channel = 0; channel < ChannelCount(); ++channel) FillChannelRow(channel);
  // Channels that have come are shown. One that has gone stays: it may be the one that is being worked on.
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    // A row is not brought in while a cell's text box is open, as the cells below it would move
    // away from the box. A later change of the list can still show it.
    if (view.Shows(channel) && grd1->RowHeight(channel + 1) == 0 && !oGrd1.txtGrd->isVisible()) ShowRow(channel, true);
  }
}

// --- The table -------------------------------------------------------------------------------------------------------

void frmChannelConf::UpdateUserEnables() {
  const bool isTechnician = Config.UserLevel >= ACCESS_TECHNICIAN;
  for (const ViewOption& option : channelViewOptions) {
    bool& flag = view.*option.flag;
    // Below technician the stored choice is not read: the flag keeps the value it has and its
    // entry is hidden. The present flag is also the default when nothing is stored.
    if (isTechnician)
      flag = TextValue(Settings().Get(settingsOwner, option.section, option.key, QString::number(flag))) != 0;
    Find<QAction>(option.entry)->setChecked(flag);
    Find<QAction>(option.entry)->setVisible(isTechnician);
  }
}

// Runs at loading and again after an import or reset. Colours picked but not yet accepted are
// dropped, since they are kept by channel index and the channels may have been replaced.
void frmChannelConf::BuildChannelTable() {
  if (LimitChannelRates()) ShowMessage(LangText(texts::ChannelsSlowedDown), MessageIcon::Warning);
  oGrd1.OcultarCajas();
  pickedColours.clear();
  {
    const Loading loading(this);
    // True for the first build, as the column count is set right below. Later builds then leave
    // the widths the user has set.
    const bool isNew = grd1->Cols() != COL_COUNT;
    grd1->Redraw(false);
    grd1->Cols(COL_COUNT);
    grd1->Rows(ChannelCount() + 1);
    grd1->FixedRows(1);
    grd1->FixedCols(COL_HIDDEN);
    grd1->wordWrap = true;
    grd1->RowHeight(0, 750);
    for (int col = 0; col < COL_COUNT; ++col) {
      grd1->Text(0, col, ChannelColumnHeading(col));
      grd1->ColAlignment(col, col > COL_UNIT ? Qt::AlignRight : Qt::AlignLeft);
      if (isNew) grd1->ColWidth(col, ChannelColumnWidth(col));
    }
    for (int channel = 0; channel < ChannelCount(); ++channel) FillChannelRow(channel);
    grd1->Redraw(true);
  }
  ApplyRowFilter();
  // Clears the details first, as the same index may now stand for other contents. The first row is
  // then chosen without SelectRow, which would mark its channel as changed though nobody touched
  // it.
  panels.Select(-1);
  if (const int first = grd1->NextRow(0, 1); first > 0) {
    const Loading loading(this);
    grd1->Current(first, COL_NAME);
    panels.Select(first - 1);
  }
  groups.Fill();
}

void frmChannelConf::FillChannelRow(int channel) {
  const QIcon unit = Icon("unit"), hidden = Icon("hidden");
  const int row = channel + 1;
  for (int col = 0; col < COL_COUNT; ++col) {
    grd1->Text(row, col, ChannelCellText(channel, col));
    grd1->CellBack(row, col, ChannelCellColour(channel, col));
    // Tab passes over a cell that has a text colour.
    if (col != COL_KEY && !IsChannelCellTyped(channel, col)) grd1->CellFore(row, col, colours::selected);
  }
  grd1->CellPicture(row, COL_SOURCE, IsOfferedByUnit(channel) ? unit : QIcon());
  grd1->CellPicture(row, COL_HIDDEN, ChannelNumber(channel, ch_hide) ? hidden : QIcon());
  // A picked colour goes before the stored one, so a refill after a change of the channel list
  // does not hide a choice still waiting for OK.
  const int colour = pickedColours.contains(channel) ? pickedColours[channel] : ChannelNumber(channel, ch_color);
  grd1->CellBack(row, COL_COLOUR, std::max(colour, 1));  // 0 would be none, not black
}

// Height 0 hides the row. Otherwise the height follows the font but is at least 285 twips: with 15
// twips to a pixel, a font 16 pixels high gives (16 + 5) * 15 = 315, while one of 12 gives 255 and
// so gets 285.
void frmChannelConf::ShowRow(int channel, bool shown) {
  grd1->RowHeight(channel + 1, shown ? std::max(285, (grd1->fontMetrics().height() + 5) * twipsPerPixel) : 0);
  if (shown) lblEmpty->setText(" ");
}

void frmChannelConf::ApplyRowFilter() {
  oGrd1.OcultarCajas();
  const Loading loading(this);
  // Written before the loop, since ShowRow clears it with the first row it shows; it stays if
  // there is none.
  lblEmpty->setText("No channel fits this view. The menu Channels shows others, also those that are not active.");
  grd1->Redraw(false);
  for (int channel = 0; channel < ChannelCount(); ++channel) ShowRow(channel, view.Shows(channel));
  grd1->Redraw(true);
}

void frmChannelConf::ShowGroup(int group) {
  view.group = group;
  Settings().Set(settingsOwner, objectName(), "ShowGroup", QString::number(group));
  // These two switches count for the views up to Device. In the others they are disabled but keep
  // their flags.
  for (const char* entry : {"mnShowInternal", "mnShowDebug"})
    Find<QAction>(entry)->setEnabled(group <= ChannelView::Device);
  ApplyRowFilter();
  // The chosen channel may have been filtered out, so the details are cleared.
  panels.Select(-1);
}

// Marks the channel as changed as soon as it is chosen, before any edit. Selecting the same row
// again leaves the details as they are.
void frmChannelConf::SelectRow(int row) {
  if (row < 1) return;
  EditChannel(row - 1, ch_changed, 1);
  if (row - 1 != panels.SelectedChannel()) panels.Select(row - 1);
}

// Called for any cell but acts on two columns. A row hidden by the filter is ignored, as it can
// still hold the current cell when Space is pressed.
void frmChannelConf::UseCell(int row, int col) {
  const int channel = row - 1;
  if (channel < 0 || grd1->RowHeight(row) == 0) return;
  if (col == COL_HIDDEN) EditChannel(channel, ch_hide, int(!ChannelNumber(channel, ch_hide)));
  if (col == COL_COLOUR) pickedColours[channel] = PickColour(grd1->CellBack(row, col));
  // The engine may be gone by the time a colour has been picked.
  if (EngineControl) FillChannelRow(channel);
}

void frmChannelConf::ShowCellTip() {
  const int row = grd1->MouseRow(), col = grd1->MouseCol();
  QString tip = grd1->Text(0, col) + ": " + grd1->Text(row, col);
  if (col == COL_KEY) tip = "Channel's code:" + grd1->Text(row, col);
  if (col == COL_SOURCE) {
    tip = ChannelNumber(row - 1, ch_available) ? "The channel is available" : "The channel is NOT available";
  }
  grd1->setToolTip(row < 1 || col == COL_NAME ? QString() : tip);
}

// --- Files, reset, OK ------------------------------------------------------------------------------------------------

QString frmChannelConf::AskFile(bool toSave) const {
  const QString title = "CAN-QVX Definition File";
  if (!toSave) return AskOpenFile(title, LangText(texts::CsvFileTypes), DefaultFolder);
  const bool isTitled = view.group == ChannelView::Can || view.group == ChannelView::Calculated;
  return AskSaveFile(isTitled ? title : QString(), LangText(texts::CsvFileTypes), DefaultFolder, "*.CSV");
}

void frmChannelConf::Export() {
  const QString path = AskFile(true);
  if (path.isEmpty() || !EngineControl) return;
  if (view.group == ChannelView::Can) return ExportCanDefinitions(path);
  std::vector<int> shown;
  // Goes by the rows on screen and not by view.Shows, so a channel that has left the view but
  // still has its row is exported too.
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    if (grd1->RowHeight(channel + 1) > 0) shown.push_back(channel);
  }
  // iconText gives the caption without the marks for underlined letters, so && comes out as a
  // single &.
  ExportChannelList(shown, Find<QAction>("mnShowGroup", view.group)->iconText(), path);
}

void frmChannelConf::Import() {
  const QString path = AskFile(false);
  if (path.isEmpty() || !EngineControl) return;
  // Keeps the user out of the table while its channels are being replaced. It is lifted before the
  // result is tested, or a failed import would leave the window disabled.
  setEnabled(false);
  const bool isImported = view.group == ChannelView::Can ? ImportCanDefinitions(path) : ImportChannelList(path);
  setEnabled(true);
  if (!isImported) return;
  SaveAllSettings();  // which channels the chart shows is loaded with them
  LoadChannelSettings();
  TakeReloadedChannels();
  ShowMessage(LangText(texts::Done));
}

void frmChannelConf::ResetChannels() {
  // IsLoaded is asked after the question, during which the window may have been closed.
  if (!AskBeforeDestroying(
          "Do you want to reset all channels? Their names, scales, tables and formulas will be lost.") ||
      !IsLoaded()) {
    return;
  }
  ResetChannelSettings();
  LoadLanguage();
  RegisterExternalChannels();
  TakeReloadedChannels();
  ShowMessage(LangText(texts::ChannelsReset));
}

// Some of their scales are not the operator's: they follow from the units and from the bench.
void frmChannelConf::TakeReloadedChannels() {
  ApplyUnits();
  ApplyLoadCellCalibration();
  ApplyPowerTorqueSides();
  RefreshAvailableChannels();
  // Comes after the four calls above, because the rows copy what those have put into the channels.
  BuildChannelTable();
  RequestChannelList();
}

// Picked colours reach the channels only here, so closing the window in another way drops them.
// The groups have already been changed in place; GroupsChanged just decides whether the main
// window's tabs are loaded again.
void frmChannelConf::Accept() {
  if (panels.HoldsFaultyFormula()) return;  // it stands there with its fault
  SaveChangedChannels(this);
  for (const auto& [channel, colour] : pickedColours) EngineControl->Gch(channel, ch_color, colour);
  if (!pickedColours.empty()) SaveChannelColours();
  if (groups.GroupsChanged) LoadChannelGroupTabs(MainWindow.optGroups);
  close();
}

}  // namespace app
