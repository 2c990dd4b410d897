// How the operator builds his dashboard with the mouse and its menu.
#include <QActionGroup>

#include "app/gauges/frm_box_properties.h"
#include "app/gauges/frm_gauge.h"
#include "app/gauges/gauges.h"
#include "app/gauges/mdi_gauge.h"
#include "engine/chart/colours.h"
#include "shared/channel_fields.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace platform;
using namespace shared;
using namespace gauge;

void frmGauge::MakeMenu() {
  const auto add = [this](int kind) { return [this, kind] { AddGaugeBox(kind); }; };
  // The selection is looked up when the command is chosen, not when the menu is built, and without
  // one nothing happens.
  const auto selected = [this](void (*command)(Box*)) {
    return [this, command] {
      if (sel_ctl) command(sel_ctl);
    };
  };
  const auto later = [this](void (frmGauge::*command)()) {  // a run may close window and menu during its dialog
    return [this, command] { Timer::singleShot(0, this, [this, command] { (this->*command)(); }); };
  };
  // The position is the style's number, so the order is fixed and the list must reach as far as
  // GS_USER. The combo box of the properties window lists the styles in the same order.
  const std::pair<const char*, Tag> styleNames[] = {
      {"Cyan", 715}, {"White / Green", 716}, {"Blue", 717},         {"Black", {}},
      {"Red", {}},   {"Blue / Short", {}},   {"Green / Short", {}}, {"User", {}}};
  std::vector<MenuItem> styles;
  // The group allows one tick at a time, so ticking the new style clears the last one.
  auto* oneStyle = new QActionGroup(this);
  for (int i = 0; i <= GS_USER; ++i) {
    styles.push_back(oneStyle->addAction(
        Entry(At("mnStyle_", i), styleNames[i].first, styleNames[i].second, Checkable, [this, i] { ChooseStyle(i); })));
  }
  const auto defaultBackground = [this] {
    back_str = bitmap = {};
    LoadBackground();
  };
  // Reads the tick when it runs; mnShowPeak itself is only assigned while the menu is put together
  // below.
  const auto showPeaks = [this] {
    for (Box* box : gauge) box->ShowPeak(mnShowPeak->isChecked());
  };
  const auto resetPeak = [](Box* box) {
    box->MaxPeak(0);
    box->MaxPeakWaitTime(Config.peak_wait_time);
  };
  // The box is hidden and not deleted, so it keeps its channels and looks until AddGaugeBox uses
  // it again.
  const auto remove = [this] {
    if (sel_ctl) sel_ctl->hide();
    cmbOptions->hide();
  };

  mnbox = PopupMenu(
      this, "mnbox",
      {Menu("mnAdd", "add", 702,
            {Entry("mnAddGauge", "new gauge", 703, add(E_GAUGE)), Entry("mnAddTemp", "new temp", 704, add(E_TERMO)),
             Entry("mnAddBox", "new box", 705, add(E_NUMBER)),
             Entry("mnAddScroller", "new scroller", 706, add(E_SCROLLER)),
             Entry("mnNewRepeat", "Repeat last one\tCtrl+V", [this] { RepeatLastBox(); })}),
       Entry("mnRemove", "Remove Box", 707, remove),
       Entry("mnFront", "Bring to Front", 708, selected([](Box* box) { box->raise(); })),
       Entry("mnBack", "Bring to Back", 709, selected([](Box* box) { box->lower(); })), Separator,
       Menu("mnBackground", "Background", 710,
            {Entry("mnDefaultBackground", "Default", 711, defaultBackground),
             mnPlainColour = Entry("mnPlainColour", "Plain Colour", 712, Checkable, [this] { LoadBackground(); }),
             Entry("mnBackgroundColour", "Background Colour", later(&frmGauge::ChooseBackgroundColour)),
             Entry("mnBitmap", "Bitmap (file)", 713, later(&frmGauge::ChooseBitmap))}),
       Menu("mnStyle", "Style", 714, styles),
       Menu("mnConfig", "Config", 47,
            {Entry("mnImport", "Import Config", 625, later(&frmGauge::Import)),
             Entry("mnExport", "Export Config", 624, later(&frmGauge::Export)),
             Entry("mnRemoveAll", "Remove All", 23, [this] { RemoveAll(); }),
             Entry("mnFindHiddenControls", "Find Hidden Controls", [this] { mnFindHiddenControls_Click(); })}),
       Separator, mnShowPeak = Entry("mnShowPeak", "Show Peak", Checkable, showPeaks),
       Entry("mnResetPeak", "Reset Peak", selected(resetPeak)),
       Entry("mnResetOdometer", "Reset Odometer", [] { RecCtrl(CTRL_Odometer, 0); }), Separator,
       mnShowRelays =
           Entry("mnShowRelays", "Show Relays Box", Checkable, [this] { ShowRelays(mnShowRelays->isChecked()); }),
       mnBlockGauges = Entry("mnBlockGauges", "Block Gauges", Checkable, [this] { BlockGauges(); }),
       Entry("mnProperties", "Box Properties", 82, selected([](Box* box) { Get<frmBoxProperties>()->ShowFor(box); }))});
}

// Commands for one box need the click to be on a box, while the peak commands need only a
// selection, which survives a click on the background. The actions are found by name, so these
// names must match those in MakeMenu.
void frmGauge::ShowMenu(bool forBox) {
  for (const char* name : {"mnRemove", "mnFront", "mnBack", "mnProperties"}) Find<QAction>(name)->setEnabled(forBox);
  for (const char* name : {"mnShowPeak", "mnResetPeak"}) Find<QAction>(name)->setEnabled(sel_ctl);
  // There is no entry to tick when the configured number is not one of the listed styles.
  if (auto* style = Find<QAction>("mnStyle_", Config.style)) style->setChecked(true);
  ShowPopupMenu(mnbox);
}

// --- Mouse -----------------------------------------------------------------------------------------------------------

void frmGauge::Select(Box* box) {
  sel_ctl = box;
  // ShowBoxOptions refills the list only while it is hidden, so leaving it open would show the
  // last box's options for this one.
  cmbOptions->hide();
}

void frmGauge::PressBox(Box* box, int button) {
  Select(box);
  if (button == Qt::RightButton) return ShowMenu(true);
  if (button != Qt::LeftButton) return;
  // The peak shows while the button is held; the MouseUp handler in NewBox sets it back to what
  // the menu says.
  box->ShowPeak(true);
  if (auto* properties = Loaded<frmBoxProperties>()) properties->UpdateProp(box);
}

void frmGauge::mousePressEvent(QMouseEvent* event) {
  cmbOptions->hide();
  if (event->button() == Qt::RightButton) ShowMenu(false);
}

void frmGauge::contextMenuEvent(QContextMenuEvent* event) {
  // The mouse is served by the press handlers, so only the keyboard's request is taken here, or
  // the menu would open twice.
  if (event->reason() == QContextMenuEvent::Keyboard) ShowMenu(sel_ctl && sel_ctl->hasFocus());
}

void frmGauge::mouseMoveEvent(QMouseEvent* event) {
  if (!Config.allow_hide_dataframe || !Frame()) return;
  // The lowest 100 pixels bring the data frame back. In a window 700 high, 601 restores it and 600
  // lets it hide.
  event->position().y() > height() - 100 ? Frame()->RestorefrmData() : Frame()->HideSetupSoon();
}

// --- Options of the selected box -------------------------------------------------------------------------------------

bool frmGauge::FillBoxOptions() {
  // Needs a selected box, which ShowBoxOptions has checked. The answer tells whether there is
  // anything to offer.
  const int key = sel_ctl->Key();
  if (EngineControl->FindGch(key) < 0) return false;
  if (EngineControl->GchKey(key, ch_IsRoller).toInt()) {
    cmbOptions->clear();
    cmbOptions->addItems({LangText(texts::Rpm), LangText(texts::Speed)});
    cmbOptions->setCurrentIndex(sel_ctl->Option());
    // The choice between engine speed and road speed is offered only while CTRL_vehicle is not 0.
    return RecCtrlInt(CTRL_vehicle) != 0;
  }
  if (!EngineControl->GchKey(key, ch_IsEngine).toInt()) return false;
  FillRpmDividerCombo(cmbOptions);
  return true;
}

void frmGauge::ShowBoxOptions() {
  // While a box is dragged this runs for each move; the list is filled once, and after that it
  // only follows the box.
  if (!sel_ctl || sel_ctl->isHidden() || (cmbOptions->isHidden() && !FillBoxOptions())) return;
  cmbOptions->adjustSize();
  // Lines up the right edges: a box at 200 that is 150 wide puts a list 60 wide at 290.
  cmbOptions->move(sel_ctl->x() + sel_ctl->width() - cmbOptions->width(), sel_ctl->y());
  cmbOptions->raise();
  cmbOptions->show();
}

void frmGauge::ChooseBoxOption(int option) {
  // A combo box reports -1 when it has no current entry, as after clear().
  if (!sel_ctl || option < 0) return;
  sel_ctl->Option(option);
  if (EngineControl->GchKey(sel_ctl->Key(), ch_IsRoller).toInt()) {
    ConfigureRollerGauge(sel_ctl);
  } else if (EngineControl->GchKey(sel_ctl->Key(), ch_IsEngine).toInt()) {
    // The divider is taken from the entry's text, whereas a roller box uses the position stored by
    // Option().
    SetRpmDivider(cmbOptions->itemText(option));
    TellWindows(&FollowingWindow::SettingsChanged);  // the set-up shows it too
  }
}

// --- Commands --------------------------------------------------------------------------------------------------------

// Hidden; where the first one is, and with its channel.
frmGauge::Box* frmGauge::NewBox() {
  // The number is the size before the box is added, hence its index in gauge. RemoveAll deletes
  // from the end only, so numbers stay unique. The window is the parent and owns the box.
  Box* box = Named(new Box(this), At("gauge", int(gauge.size())));
  box->hide();
  box->DoNotMove(mnBlockGauges->isChecked());
  box->Background(back_str);
  if (!gauge.empty()) {
    box->setGeometry(gauge[0]->geometry());
    // This is only a starting point: the caption stays empty, by which AddGaugeBox knows that the
    // channel's settings are still to be taken.
    box->Key(gauge[0]->Key());
  }
  connect(box, &Box::MouseDown, this, [this, box](int button) { PressBox(box, button); });
  connect(box, &Box::MouseMove, this, [this](int buttons) {
    if (buttons & Qt::LeftButton) ShowBoxOptions();
  });
  connect(box, &Box::MouseUp, this, [this, box] {
    box->ShowPeak(mnShowPeak->isChecked());
    ShowBoxOptions();
  });
  return gauge.emplace_back(box);
}

frmGauge::Box* frmGauge::AddGaugeBox(int kind) {
  lastKind = kind;
  const auto unused = std::find_if(gauge.begin(), gauge.end(), [](const Box* box) { return box->isHidden(); });
  // The limit matters only when no hidden box is left to use again. Callers must expect a null
  // pointer.
  if (unused == gauge.end() && gauge.size() >= mostGaugeBoxes) return nullptr;
  Box* box = unused == gauge.end() ? NewBox() : *unused;
  // The new box becomes the selected one, so a caller that still needs the old selection has to
  // read it first.
  Select(box);
  SetBoxKind(box, kind);
  ApplyGaugeStyle(box);
  if (box->Caption().isEmpty()) {  // it was never shown
    DefaultControlConfig(box);
    ApplyBoxChannelSettings(box);
    TakeChannelWarnings(box);
  }
  constexpr QSize sizes[] = {{150, 150}, {80, 60}, {60, 300}, {500, 250}};
  // The kind is the index, so E_GAUGE to E_SCROLLER must match the order of the sizes. Any other
  // kind keeps the size it had.
  if (kind >= E_GAUGE && kind <= E_SCROLLER) box->resize(sizes[kind]);
  // Moves the box 20 pixels on, but keeps it inside. In a window 1000 wide, a box 150 wide at 900
  // goes to 850 and not to 920; one wider than the window goes to 0.
  box->move(std::max(0, std::min(box->x() + 20, width() - box->width())),
            std::max(0, std::min(box->y() + 20, height() - box->height())));
  box->show();
  box->raise();
  UpdateGaugeValues();
  return box;
}

void frmGauge::RepeatLastBox() {
  // Must be read before AddGaugeBox changes the selection. If the selected box is hidden,
  // AddGaugeBox may return that same box, and CopyBoxSettings then does nothing. Without a
  // selection there has to be a first box.
  const Box* source = sel_ctl ? sel_ctl.data() : gauge[0];
  Box* box = AddGaugeBox(lastKind);
  if (!box) return;
  CopyBoxSettings(box, source);
  UpdateGaugeValues();
}

void frmGauge::RemoveAll() {
  // Comes first, so that the selection does not point to a box that is deleted below.
  Select(nullptr);
  for (Box* box : gauge) box->hide();
  // The predefined boxes are only hidden, so gauge[0], which other methods read without a check,
  // is not deleted here.
  for (; gauge.size() > predefinedBoxCount; gauge.pop_back()) delete gauge.back();
}

void frmGauge::ChooseStyle(int style) {
  Config.style = int16_t(style);
  for (Box* box : gauge) ApplyGaugeStyle(box);
  if (Config.gauges_apply_to_drive_label) ColourDriveLabel();
  // Read after the loop, when the first box already has the colours of the new style.
  BackColour(picRelays, int(gauge[0]->color(IDC_BG_CONTROL)));
  if (Config.gauges_apply_to_main_window) hooks::updateMyGaugesStyle();
}

// As the boxes' numbers, where that can be read.
void frmGauge::ColourDriveLabel() {
  const uint32_t numbers = gauge[0]->color(IDC_NUMBER), ground = uint32_t(BackColour(this));
  ForeColour(lblStatus, int(engine::ReadableColour(numbers, ground)));
}

void frmGauge::ShowRelays(bool show) {
  // Sets the tick as well, so that it agrees with the panel when the call does not come from the
  // menu.
  mnShowRelays->setChecked(show);
  picRelays->setVisible(show);
  picRelays->raise();
}

void frmGauge::BlockGauges() {
  Settings().Set(settingsOwner, "frmGauge", "do_not_move", mnBlockGauges->isChecked() ? "1" : "0");
  // Covers the boxes that exist now; NewBox reads the tick for later ones.
  for (Box* box : gauge) box->DoNotMove(mnBlockGauges->isChecked());
}

static void BringBoxIntoView(QWidget* control) {
  // The size is cut to the window first, so the subtractions below cannot go below 0. In a window
  // 800 wide, a control 200 wide at 700 moves to 600.
  const QSize room = control->parentWidget()->size(), size = control->size().boundedTo(room);
  control->setGeometry(std::min(control->x(), room.width() - size.width()),
                       std::min(control->y(), room.height() - size.height()), size.width(), size.height());
}

void frmGauge::mnFindHiddenControls_Click() {
  // Removed boxes are hidden too, but they are not meant here and stay where they are.
  for (Box* box : ShownBoxes()) BringBoxIntoView(box);
  picRelays->LayoutRelayPanel(picRelays->size());
  BringBoxIntoView(picRelays);
  BringBoxIntoView(lblStatus);
  // The label goes behind, so that it does not cover a box that was moved to the same place.
  lblStatus->lower();
}

void frmGauge::CheckHiddenBoxes() {
  // The frame is sized before the boxes are measured, because the test reads the window's width
  // and height.
  if (Frame()) Frame()->Resize();
  const auto isOutside = [this](const Box* box) {
    // A tenth of the box may stick out on the right or below. In a window 1000 wide, a box 100
    // wide passes at 905 (995) and is reported at 915 (1005).
    return box->x() + 0.9 * box->width() > width() || box->y() + 0.9 * box->height() > height();
  };
  if (Config.show_hidden_controls_message && std::ranges::any_of(ShownBoxes(), isOutside))
    hooks::WarnOfHiddenGauges(true);
}

}  // namespace app
