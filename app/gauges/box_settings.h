#pragma once

#include "app/gauges/gauge_layout.h"
#include "gauge/dialix41.h"

// What is done to one box of a dashboard.
namespace app {

constexpr int boxValues = 6, boxColours = 8;

// Both leave a box alone whose channel the engine does not know.
void DefaultControlConfig(gauge::Dialix41* box);     // scale, texts and timing from its channel and the settings
void ApplyBoxChannelSettings(gauge::Dialix41* box);  // what changes with units and bench; a typed range stays
bool HasRangeOfChannel(const gauge::Dialix41* box);  // and follows it
void TakeTraceColours(gauge::Dialix41* box);         // a scroller's, from its channels

void SetBoxKind(gauge::Dialix41* box, int kind);  // it keeps its channels and looks
void SetBoxColour(gauge::Dialix41* box, int slot, uint32_t colour);
void SetBoxStyle(gauge::Dialix41* box, int style);  // the user's style brings the user's colours
void ApplyGaugeStyle(gauge::Dialix41* box);         // style and subtype of the settings
void CopyBoxSettings(gauge::Dialix41* to, const gauge::Dialix41* from);

void FeedBox(gauge::Dialix41* box);  // one that does not read the live values itself

void LoadGaugeBox(gauge::Dialix41* box, const GaugeLayoutRecord& record);
GaugeLayoutRecord SaveGaugeBox(const gauge::Dialix41* box);

QString BoxNumber(const gauge::Dialix41* box);  // among those of its window; empty when it has none

}  // namespace app
