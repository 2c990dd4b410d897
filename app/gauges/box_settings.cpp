/*
 * Carries a channel's range, texts, unit and timing into a dashboard box, changes the box's looks,
 * and turns a box into a layout record and back. Loading and copying keep one order: channels are
 * bound first, then the defaults of the main channel are taken, and what was recorded or typed is
 * laid over them. The range taken from a channel is remembered on the box itself, which is how
 * later refreshes and saving tell it from a typed one. A style goes on before single colours,
 * because the user's style replaces them.
 */
#include "app/gauges/box_settings.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;
using namespace gauge;

// A key above 0 is not enough: a layout can name a channel that the engine does not have.
static bool HasChannel(const Dialix41* box) {
  return box->Key() > 0 && EngineControl->FindGch(box->Key()) >= 0;
}

static QVariant OfChannel(const Dialix41* box, int item) {
  return EngineControl->GchKey(box->Key(), item);
}

// 0 when nobody knows.
static float LargestShownValue(int key) {
  // An unknown maximum stays out of the conversion, since a unit with an offset would turn 0 into
  // a number that looks real.
  const float stored = EngineControl->GchKey(key, ch_maxv).toFloat();
  return stored == 0 ? 0 : LiveUnitOf(key).Shown(stored);
}

// The range that a box last had from its channel. Any other one was typed for it.
static constexpr char rangeOfChannel[] = "rangeOfChannel";

// Both ends in one value, so that a single property can hold and compare them.
static QPointF Range(const Dialix41* box) {
  return {box->Min(), box->Max()};
}

// A box that never took a range has no such property and counts as typed. After taking 0 to 500, a
// box set to 0 to 300 no longer matches.
bool HasRangeOfChannel(const Dialix41* box) {
  return box->property(rangeOfChannel) == Range(box);
}

static void TakeRangeOfChannel(Dialix41* box) {
  constexpr float usualEnd = 500;  // in the chosen unit, where nobody knows it: of power and torque
  const float upper = OfChannel(box, ch_uppb).toFloat();
  const float largest = MaxSingle(LargestShownValue(box->Keys(0)), LargestShownValue(box->Keys(1)));
  // The channel's own limit comes first, then the larger maximum of the first two channels, then
  // the usual end. With no limit and maxima of 120 and 0, the scale ends at 120.
  box->Max(upper != 0 ? upper : largest != 0 ? largest : usualEnd);
  box->Min(OfChannel(box, ch_lowb).toFloat());
  // Read back from the box, so it has to follow both ends.
  box->setProperty(rangeOfChannel, Range(box));
}

// This replaces a typed range and caption too, so callers put theirs back afterwards.
void DefaultControlConfig(Dialix41* box) {
  if (!HasChannel(box)) return;
  TakeRangeOfChannel(box);
  box->Caption(OfChannel(box, ch_name).toString());
  box->decs(OfChannel(box, ch_decs).toInt());
  TakeChannelUnit(box);
  box->SlowDivider(Config.gauges_divider);
  box->MaxPeakWaitTime(Config.peak_wait_time);
  box->MaxPeakDecayPct(Config.peak_decay_pct);
  box->CharSet(LanguageSettings.currentCharset);
}

void ApplyBoxChannelSettings(Dialix41* box) {
  if (!HasChannel(box)) return;
  TakeChannelUnit(box);
  if (HasRangeOfChannel(box)) TakeRangeOfChannel(box);
  if (RecCtrlInt(CTRL_vehicle) != 0) ConfigureRollerGauge(box);
  // Comes after the range, so that the configured engine speed wins even over a typed maximum.
  if (OfChannel(box, ch_IsEngine).toInt() && Config.max_engine_rpm > 0) box->Max(float(Config.max_engine_rpm));
  box->Caption(OfChannel(box, ch_name).toString());
}

void TakeTraceColours(Dialix41* box) {
  for (int id = 0; box->Type() == E_SCROLLER && id < boxValues; ++id) {
    if (box->Keys(id) > 0) box->GraphColour(id, EngineControl->GchKey(box->Keys(id), ch_color).toUInt());
  }
}

// --- Looks -----------------------------------------------------------------------------------------------------------

void SetBoxKind(Dialix41* box, int kind) {
  // Taken before the kind changes; channels, colours, subtype and option are then put back from
  // it.
  const GaugeLayoutRecord before = SaveGaugeBox(box);
  box->Type(kind);
  for (int id = 0; id < boxValues; ++id) box->Keys(id, before.keys[size_t(id)]);
  for (size_t i = 0; i < before.colours.size(); ++i) box->color(recordedColours[i], before.colours[i]);
  box->color(IDC_NUMBER, before.numberColour);
  box->color(IDC_HIGHLIGHT, HighlightColour);
  box->Subtype(before.subtype);
  box->Option(before.option);
  TakeTraceColours(box);
}

void SetBoxColour(Dialix41* box, int slot, uint32_t colour) {
  box->color(slot, colour);
  // The text colour follows the digital number's slot, whichever slot was changed.
  box->ForeColor(box->color(IDC_NUMBER));
}

void SetBoxStyle(Dialix41* box, int style) {
  box->Style(style);
  for (int i = 0; style == GS_USER && i < boxColours; ++i) box->color(i, UserColours[size_t(i)]);
  // Going through SetBoxColour also refreshes the text colour after the loop has changed the
  // number's slot.
  SetBoxColour(box, IDC_HIGHLIGHT, HighlightColour);
}

void ApplyGaugeStyle(Dialix41* box) {
  SetBoxStyle(box, Config.style);
  box->Subtype(Config.subtype);
}

void CopyBoxSettings(Dialix41* to, const Dialix41* from) {
  // Taking the defaults below would wipe the box's own typed range before it could be read.
  if (to == from) return;
  to->Type(from->Type());
  to->Style(from->Style());
  to->Subtype(from->Subtype());
  to->resize(from->size());
  for (int id = 0; id < 4; ++id) BindGaugeChannel(to, id, from->Keys(id));
  // Or it would show the new channel in the units and with the limits of its last one.
  DefaultControlConfig(to);
  TakeChannelWarnings(to);
  TakeTraceColours(to);
  to->Option(from->Option());
  ApplyBoxChannelSettings(to);
  // The calls above wrote the channel's caption and range, so the source's own go on after them.
  to->Caption(from->Caption());
  to->Max(from->Max());
  to->Min(from->Min());
  // Style() was called directly above, so the colours of a user style come from the source box and
  // not from UserColours.
  for (int slot = 0; slot <= IDC_HIGHLIGHT; ++slot) SetBoxColour(to, slot, from->color(slot));
}

// --- Values ----------------------------------------------------------------------------------------------------------

void FeedBox(Dialix41* box) {
  box->enabled(box->Key() > 0 && EngineControl->ChTimeout(box->Key()) > 0);
  for (const int id : {1, 0}) {
    const int key = box->Keys(id);
    if (key <= 0) continue;
    // The two load cells show their mean, other channels their present value.
    box->Value(id, key == CH_LCELL1   ? LoadCellMean[0]
                   : key == CH_LCELL2 ? LoadCellMean[1]
                                      : EngineControl->ChValue(key));
  }
  if (box->Type() == E_SCROLLER && box->EnableFifo()) box->Value(-1, 0);
}

// --- Records ---------------------------------------------------------------------------------------------------------

void LoadGaugeBox(Dialix41* box, const GaugeLayoutRecord& record) {
  box->Type(record.kind);
  box->setGeometry(record.place);
  for (int id = 0; id < boxValues; ++id) BindGaugeChannel(box, id, record.keys[size_t(id)]);
  box->Caption({});  // of the channel that it had before
  box->Units({});
  DefaultControlConfig(box);
  // A 0 leaves the channel's end in place. A record of 300 and 0 over a channel's 0 to 500 gives 0
  // to 300, which then counts as typed.
  if (HasChannel(box) && record.max != 0) box->Max(record.max);
  if (HasChannel(box) && record.min != 0) box->Min(record.min);
  TakeChannelWarnings(box);
  TakeTraceColours(box);
  box->WarningTime(record.warningTime);
  box->Option(record.option);

  SetBoxStyle(box, record.style.value_or(Config.style));
  if (record.style) box->Subtype(record.subtype);
  // The user's style has just brought UserColours, and the recorded colours must not replace them.
  if (box->Style() == GS_USER) return;
  for (size_t i = 0; i < record.colours.size(); ++i) box->color(recordedColours[i], record.colours[i]);
  SetBoxColour(box, IDC_NUMBER, record.numberColour);
}

GaugeLayoutRecord SaveGaugeBox(const Dialix41* box) {
  GaugeLayoutRecord record;
  record.name = "gauge" + BoxNumber(box);
  record.kind = box->Type();
  record.place = box->geometry();
  record.numberColour = box->color(IDC_NUMBER);
  record.speed = box->Speed();
  for (int id = 0; id < boxValues; ++id) record.keys[size_t(id)] = box->Keys(id);
  // A range that came from the channel is left out, so that after loading it follows the channel
  // again.
  if (!HasRangeOfChannel(box)) {
    record.max = box->Max();
    record.min = box->Min();
  }
  record.warningMax = OfChannel(box, ch_alarm_max).toFloat();
  record.warningMin = OfChannel(box, ch_alarm_min).toFloat();
  record.warningTime = box->WarningTime();
  record.option = box->Option();
  record.style = box->Style();
  record.subtype = box->Subtype();
  // Stored in the order of recordedColours; loading and SetBoxKind pair them by position.
  for (const int slot : recordedColours) record.colours.push_back(box->color(slot));
  return record;
}

QString BoxNumber(const Dialix41* box) {
  // "gauge(3)" gives "3)" and then "3"; a name without a bracket gives an empty text.
  return box->objectName().section('(', 1).remove(')');
}

}  // namespace app
