/*
 * Creates the number boxes of this area's windows and feeds them from the engine's channels, each
 * found by the key stored in its box. NewValueBox sets the key, BindValueBox configures the box
 * for it, and UpdateValueBox then refreshes it on each call.
 */
#include "app/brakecontrol/live_boxes.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace shared;
using gauge::Dialix41;

Dialix41* NewValueBox(const QString& name, const QString& caption, int key) {
  Dialix41* box = platform::Named(new Dialix41, name);
  box->DoNotMove(1);
  box->Type(gauge::E_NUMBER);
  box->Style(gauge::GS_BLACK);
  box->Caption(caption);
  box->Key(key);
  box->setFixedSize(160, 80);
  box->setFocusPolicy(Qt::NoFocus);
  return box;
}

void BindValueBox(Dialix41* box) {
  ConfigureChannelGauge(HexKey(box->Key()), box);
  box->enabled(box->Key() > 0 && ConnectionState >= LINK_STOPPED);
}

void UpdateValueBox(Dialix41* box) {
  if (Config.gauges_self_update) return;
  const int key = box->Key();
  // A box without a key, or whose channel has timed out, is switched off instead of showing an old
  // value.
  if (key <= 0 || EngineControl->ChTimeout(key) == 0) return box->enabled(false);
  const int channel = EngineControl->FindGch(key);
  // With no channel for the key the box stays as it was.
  if (channel < 0) return;
  box->enabled(EngineControl->Gch(channel, ch_available).toInt() >= AVAIL_HW);
  if (!box->enabled()) return;
  box->decs(EngineControl->Gch(channel, ch_decs).toInt());
  box->Value(0, EngineControl->ChValue(key));
}

double FreshValue(int key) {
  return ConnectionState > LINK_DOWN && EngineControl->ChTimeout(key) > 0 ? EngineControl->ChValue(key) : missingNumber;
}

QString HexKey(int key) {
  return HexText(uint16_t(key));
}

}  // namespace app
