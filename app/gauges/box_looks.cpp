// Style and colours in the window of a box's properties.
#include "app/gauges/frm_box_properties.h"
#include "app/gauges/frm_gauge.h"
#include "gauge/dialix50/dialix50.h"

namespace app {

using namespace platform;
using namespace gauge;

// Wires the controls but leaves most of them empty: ShowLooks fills in style, colours and masks
// for the box being edited. Only the three switches for spreading take their state here, from
// Config.
Layout frmBoxProperties::LooksFields() {
  const Entries styles{{"Cyan", "White - Green", "Blue", "Black", "Red", "Blue - Short", "Green - Short", "USER"}};
  cmbStyle = Combo("cmbStyle", styles, [this] { ChooseStyle(); });
  // The index in chkMask is also the bit in the subtype, so the order here must not follow the
  // screen. Short Needle Type ticked alone gives 1 << 2 = 4.
  const auto mask = [this](size_t bit, const char* name, const char* caption) {
    return chkMask[bit] = Check(name, caption, [this] { ChooseMask(); });
  };
  const Fields masks{{mask(0, "chkArc", "Arc Bar"), mask(2, "chkShortNeddle", "Short Needle Type")},
                     {mask(1, "chkSphere", "Sphere Effect"), mask(3, "chkShortLines", "Short Lines (Gauge)")}};

  // One number serves as index of the swatch, of the option button and of the box's colour.
  // ShowLooks walks the swatches from 0 to boxColours - 1, so the slots listed below have to cover
  // that range.
  const auto slot = [this](int i, const char* caption) -> std::vector<Item> {
    PictureBox* swatch = picColor[size_t(i)] = Picture(At("picColor", i), [this, i] { optColor.Index(i); });
    swatch->setFixedSize(36, 22);
    swatch->border = true;
    return {optColor.Add(i, Option(At("optColor", i), caption)), swatch};
  };
  const Fields colourSlots{slot(IDC_BRIGHT_COL, "Edges - Bright"),
                           slot(IDC_SHADOW, "Edges - Shadow"),
                           slot(IDC_BG_CONTROL, "Gauge Background 1 (gradient)"),
                           slot(IDC_BG_CONTROL2, "Gauge Background 2 (gradient)"),
                           slot(IDC_BG_NUMBER, "Background Digital Value"),
                           slot(IDC_TEXT, "Line, Numbers and Text"),
                           slot(IDC_NUMBER, "Digital Number"),
                           slot(IDC_NEEDLE, "Needle / Arc Bar")};
  // The handler is assigned after this, so that restoring the slot cannot run SelectSlot before
  // PickerControls() has built its part.
  optColor.Index(sel_colour);
  optColor.chosen = [this](int i) { SelectSlot(i); };

  const auto spreads = [this](const char* name, const char* caption, int16_t& setting) {
    QCheckBox* box = Check(name, caption);
    box->setChecked(setting);
    // The capture refers to the Config member itself and not to the parameter, so it outlives this
    // call. It is connected after setChecked, which therefore starts no timer.
    connect(box, &QCheckBox::toggled, this, [this, &setting](bool on) {
      setting = on;
      if (on) Timer1.start();
    });
    return box;
  };
  const Column left{
      Row{Caption("Gauges Style", 714), cmbStyle, Spring},
      masks,
      colourSlots,
      spreads("chkApplyToAll", "Apply Changes to all controls", Config.ApplyToAll),
      spreads("chkApplyToDriveLabel", "Apply Changes to Drive Mode Label", Config.gauges_apply_to_drive_label),
      spreads("chkApplyToMainWindow", "Apply Changes Main Window", Config.gauges_apply_to_main_window)};
  const Column right{PickerControls(),
                     Button("cmdChangeColour", "Shift All Colours",
                            Tip{"Increases the colour Hue (tone) in all colours"}, [this] { ShiftAllColours(); })};
  Timer2.setSingleShot(true);
  // A running timer is not started again, so the wait counts from the first key typed and not from
  // the last.
  connect(txtColorHex, &QLineEdit::textEdited, this, [this] {
    if (!Timer2.isActive()) Timer2.start();
  });
  return Row{left, right};
}

void frmBoxProperties::ShowLooks() {
  const Loading loading(this);
  cmbStyle->setCurrentIndex(edit_ctl->Style());
  // The swatches take 24 bits: 0xFF102030 becomes 0x102030.
  for (int i = 0; i < boxColours; ++i) BackColour(picColor[size_t(i)], int(edit_ctl->color(i) & 0xFFFFFF));
  // The shift binds tighter than the mask: a subtype of 5 ticks boxes 0 and 2.
  for (size_t bit = 0; bit < chkMask.size(); ++bit) chkMask[bit]->setChecked(edit_ctl->Subtype() >> bit & 1);
  SelectSlot(sel_colour);
}

void frmBoxProperties::SelectSlot(int slot) {
  if (!cargando) ApplyHexText();  // what was typed is for the last slot
  sel_colour = slot;
  const int colour = BackColour(picColor[size_t(slot)]);
  ShowPickerColour(*this, colour);
  ShowHexColour(colour);
}

// The colour is kept in UserColours even without a box or under another style, and comes into use
// with GS_USER.
void frmBoxProperties::ApplyPickedColour(int colour) {
  UserColours[size_t(sel_colour)] = uint32_t(colour);
  for (QWidget* swatch : {picColor[size_t(sel_colour)], picSample}) BackColour(swatch, colour);
  ShowHexColour(colour);
  if (edit_ctl) SetBoxColour(edit_ctl, sel_colour, uint32_t(colour));
  SpreadSoon();
}

// The style may bring other colours, so the swatches are read again from the box afterwards.
void frmBoxProperties::ChooseStyle() {
  if (!IsEditing()) return;
  SetBoxStyle(edit_ctl, cmbStyle->currentIndex());
  if (Config.ApplyToAll) Config.style = int16_t(edit_ctl->Style());
  ShowLooks();
  SpreadSoon();
}

void frmBoxProperties::ChooseMask() {
  if (!IsEditing()) return;
  Config.subtype = 0;
  for (size_t bit = 0; bit < chkMask.size(); ++bit) Config.subtype |= int16_t(chkMask[bit]->isChecked() << bit);
  edit_ctl->Subtype(Config.subtype);
  SpreadSoon();
}

void frmBoxProperties::ShiftAllColours() {
  if (!edit_ctl) return;
  float hue = 0, saturation = 0, lightness = 0;
  for (int i = 0; i < boxColours; ++i) {
    DD_RGBtoHSL(int(edit_ctl->color(i) & 0xFFFFFF), &hue, &saturation, &lightness);
    // Steps by 10 and starts again at 0 past 300: 290 becomes 300, and 295 becomes 0.
    hue = hue + 10 > 300 ? 0 : hue + 10;
    UserColours[size_t(i)] = uint32_t(DD_HSLtoRGB(hue, saturation, lightness));
  }
  Config.style = GS_USER;
  // This copies UserColours into the box, so the loop above must have filled them.
  SetBoxStyle(edit_ctl, GS_USER);
  // Tells Spread to send all the colours and not just the chosen slot; it stays set until Spread
  // has done so.
  all_colours_changed = true;
  ShowLooks();
  SpreadSoon();
}

void frmBoxProperties::SpreadSoon() {
  if (Config.ApplyToAll) Timer1.start();
}

void frmBoxProperties::Spread() {
  auto* dashboard = Loaded<frmGauge>();
  if (!dashboard) return;
  Timer1.stop();
  if (!Config.ApplyToAll || !edit_ctl) return;
  const uint32_t colour = edit_ctl->color(sel_colour);
  for (Dialix41* box : dashboard->gauge) {
    // Setting GS_USER again would put UserColours over a box's own colours, so a box that already
    // has the style is left alone.
    if (box->Style() != edit_ctl->Style()) SetBoxStyle(box, edit_ctl->Style());
    box->Subtype(Config.subtype);
    SetBoxColour(box, sel_colour, colour);
    for (int i = 0; all_colours_changed && i < boxColours; ++i) SetBoxColour(box, i, UserColours[size_t(i)]);
  }
  all_colours_changed = false;
  if (Config.gauges_apply_to_drive_label) dashboard->ColourDriveLabel();
  if (Config.gauges_apply_to_main_window) hooks::updateMyGaugesStyle();
}

}  // namespace app
