/*
 * Ties the slots of gauges to live channels of the engine. A slot stores a channel key; from it
 * follow the unit shown and, while a unit is connected, the addresses from which the gauge reads
 * value and validity by itself. BindGaugeChannel sets up one slot, and BindGaugePeekAddresses does
 * it again for a whole window from the keys already stored. Scales, warnings and roller bounds
 * depend on each other, so the unit is always set before the limits that are converted with it.
 */
#include "app/channels/gauge_binding.h"

#include <QApplication>

#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/forms/form.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;
using gauge::Dialix41;

int16_t GaugeSuspendFlag = 0;

constexpr int slots = 6;
constexpr int valueBank = 0, validBank = 1, suspendBank = 2;  // of a gauge
constexpr int liveBank = 0, timeoutBank = 2;                  // of the engine

static QList<Dialix41*> GaugesOf(QWidget* window) {
  return window ? window->findChildren<Dialix41*>() : QList<Dialix41*>();
}

// Whether code or design hid it; a window that is not shown yet does not count.
static bool IsHidden(const QWidget* widget) {
  return widget->isHidden() && widget->testAttribute(Qt::WA_WState_ExplicitShowHide);
}

// The windows that hold gauges, as far as they are open.
static QList<QWidget*> GaugeWindows() {
  QList<QWidget*> windows;
  for (platform::Form* window : platform::OpenForms()) {
    if (dynamic_cast<GaugeWindow*>(window)) windows += window;
  }
  // The main window counts only while its real-time frame is there and not hidden.
  if (MainWindow.fraRealTime && !IsHidden(MainWindow.fraRealTime)) windows += MainWindow.window;
  return windows;
}

static void Unbind(Dialix41* gauge, int slot) {
  gauge->PeekAddr(slot, valueBank, nullptr);
  gauge->PeekAddr(slot, validBank, nullptr);
}

// The live values go away with the engine, which no gauge may outlast unnoticed.
static void UnbindAllWithTheEngine() {
  static QPointer<engine::QVView41> watched;
  // The QPointer turns null when its engine is destroyed, so the next engine is watched too, even
  // at the same address. Without this test each Bind would add another connection.
  if (watched == EngineControl) return;
  watched = EngineControl;
  QObject::connect(watched, &QObject::destroyed, qApp, [] {
    for (QWidget* widget : QApplication::allWidgets()) {
      auto* gauge = qobject_cast<Dialix41*>(widget);
      // The cast gives null for widgets that are no gauges, which ends the loop before its first
      // step.
      for (int slot = 0; gauge && slot < slots; ++slot) Unbind(gauge, slot);
    }
  });
}

static void Bind(Dialix41* gauge, int slot, int key) {
  UnbindAllWithTheEngine();
  gauge->PeekAddr(slot, valueBank, EngineControl->GetChPeekAddr(key, liveBank));
  gauge->PeekAddr(slot, validBank, EngineControl->GetChPeekAddr(key, timeoutBank));
}

// Values that are fed to a gauge are in the operator's units already.
static ShownUnit UnitInGauges(int key) {
  ShownUnit unit = LiveUnitOf(key);
  // Only the text stays; scale and offset go back to their defaults, or fed values would be
  // converted twice.
  if (!Config.gauges_self_update) unit = {.text = unit.text};
  if (unit.scale == 0) unit.scale = 1;
  return unit;
}

static bool IsRoller(int key) {
  return EngineControl->GchKey(key, ch_IsRoller).toInt() != 0;
}

// Rollers show revolutions, or the speed of the vehicle.
static ShownUnit UnitInGauge(const Dialix41* gauge, int slot) {
  const int key = gauge->Keys(slot);
  if (!IsRoller(key)) return UnitInGauges(key);
  if (gauge->Option() != 1 || RecCtrlInt(CTRL_vehicle) == 0) return {.text = LangText(texts::Rpm)};
  // The four single rollers may differ in size, so the key picks the diameter: CH_ROLLER1 + 2
  // takes that of index 2. Other roller channels use the main roller.
  const bool isOne = key >= CH_ROLLER1 && key <= CH_ROLLER4;
  const float diameter = isOne ? RollerDiameterAt(key - CH_ROLLER1) : MainRollerDiameter();
  return {RollerSpeedFactor(diameter), 0, MeasurementUnits.SpeedUnitText};
}

static void Show(Dialix41* gauge, const ShownUnit& unit) {
  gauge->ControlScale(unit.scale);
  gauge->ControlOffset(unit.offset);
  gauge->Units(unit.text);
  // The limits are stored in the unit of the channel, so a new scale needs them converted anew. A
  // gauge whose limits are both 0 stays without warnings here, which is why ConfigureChannelGauge
  // takes them itself.
  if (gauge->WarningMax() != 0 || gauge->WarningMin() != 0) TakeChannelWarnings(gauge);
}

static void ShowInSlot(Dialix41* gauge, int slot, const ShownUnit& unit) {
  slot == 0 ? Show(gauge, unit) : gauge->SlotScale(slot, unit.scale, unit.offset);
}

void TakeChannelUnit(Dialix41* gauge) {
  // The key of slot 0 decides: when the engine does not know it, the other slots keep their scales
  // too.
  if (EngineControl->FindGch(gauge->Key()) < 0) return;
  for (int slot = 0; slot < slots; ++slot) {
    if (slot == 0 || gauge->Keys(slot) > 0) ShowInSlot(gauge, slot, UnitInGauge(gauge, slot));
  }
}

void TakeChannelWarnings(Dialix41* gauge) {
  const ShownUnit unit = UnitInGauges(gauge->Key());
  const auto limit = [&](int item) {
    constexpr float nearestToNone = 1e-5f;  // a limit that is exactly 0 is none
    const float shown = EngineControl->GchKey(gauge->Key(), item).toFloat(), stored = unit.Stored(shown);
    // The operator's limit is converted back to the channel's own unit. Where an offset of 32
    // turns a shown limit of 32 into a stored 0, the gauge gets 0.00001, so that the warning is
    // not lost; a shown 0 remains none.
    return shown == 0 ? 0 : stored == 0 ? nearestToNone : stored;
  };
  gauge->WarningMax(limit(ch_alarm_max));
  gauge->WarningMin(limit(ch_alarm_min));
}

void BindGaugeChannel(Dialix41* gauge, int slot, int key) {
  gauge->Keys(slot, key);
  const bool live = Config.gauges_self_update == 1 && ConnectionState > LINK_CONNECTING;
  if (slot > 0) {
    if (key > 0) ShowInSlot(gauge, slot, UnitInGauge(gauge, slot));
  } else if (live) {
    Show(gauge, UnitInGauge(gauge, 0));
  } else {
    // Without live values the gauge is fed with numbers in the operator's units, so it takes the
    // text alone and no scale.
    Show(gauge, {.text = LiveUnitOf(key).text});
  }
  if (live) {
    Bind(gauge, slot, key);
  } else {
    Unbind(gauge, slot);
  }
}

void BindGaugePeekAddresses(QWidget* window, bool clear) {
  for (Dialix41* gauge : GaugesOf(window)) {
    // Stops drawing before the first address changes; the flag is lowered only after the last
    // gauge, so none draws from a half-changed set of addresses.
    GaugeSuspendFlag = 1;
    const bool live = !clear && ConnectionState > LINK_CONNECTING && !IsHidden(gauge);
    bool isBound = false;
    for (int slot = 0; slot < slots; ++slot) {
      if (live && gauge->Keys(slot) > 0) {
        Bind(gauge, slot, gauge->Keys(slot));
        isBound = true;
      } else {
        Unbind(gauge, slot);
      }
    }
    // One bound slot is enough to keep a gauge on. Hidden gauges have none and are switched off.
    gauge->enabled(isBound);
    if (isBound) TakeChannelUnit(gauge);  // a gauge is not scaled while it has no live values
    // The gauges get the address of the one flag, not its value, so a single write to it holds or
    // releases all that were bound here.
    gauge->PeekAddr(0, suspendBank, &GaugeSuspendFlag);
  }
  GaugeSuspendFlag = 0;
}

void ConfigureChannelGauge(const QString& keyText, Dialix41* gauge) {
  if (keyText.isEmpty()) return gauge->enabled(false);
  const int key = HexToLong(keyText);
  const int channel = EngineControl->FindGch(key);
  // For a key without a live channel the slot is still bound, but type, caption and colours stay
  // as they were.
  if (channel < 0) return BindGaugeChannel(gauge, 0, key);

  const auto number = [&](int item) { return EngineControl->Gch(channel, item).toFloat(); };
  gauge->Type(gauge::E_NUMBER);  // first: it forgets most of what was set before
  gauge->Style(gauge::GS_BLACK);
  BindGaugeChannel(gauge, 0, key);
  gauge->Caption(EngineControl->Gch(channel, ch_name).toString());
  gauge->decs(int(number(ch_decs)));
  gauge->enabled(true);
  TakeChannelUnit(gauge);
  const uint32_t colour = EngineControl->Gch(channel, ch_color).toUInt();
  gauge->ForeColor(colour);
  gauge->GraphColour(0, colour);
  // Called outright, since Show passes over a gauge that has no limits yet. It has to follow the
  // change of type above.
  TakeChannelWarnings(gauge);
  gauge->Style(gauge::GS_USER);
  gauge->color(gauge::IDC_NUMBER, 0xFFFFFF);
  gauge->SlowDivider(Config.gauges_divider);
}

void ConfigureRollerGauge(Dialix41* gauge) {
  if (!IsRoller(gauge->Key())) return;
  // Without a vehicle there is no speed to show, so a gauge left on Option 1 returns to
  // revolutions.
  if (DynoTypeChanged && RecCtrl(CTRL_vehicle) == 0) gauge->Option(0);
  // Has to come before the bound, which is multiplied by the scale set here: an upper bound of
  // 2000 with a scale of 0.05 gives a maximum of 100.
  TakeChannelUnit(gauge);
  const float bound = EngineControl->GchKey(gauge->Key(), ch_uppb).toFloat() * gauge->ControlScale();
  if (gauge->Option() == 0) gauge->Max(bound > 0 ? bound : float(Config.max_roller));
  if (gauge->Option() == 1) gauge->Max(bound > 0 ? bound : Config.max_speed);
}

void ConfigureRollerGauges(std::span<Dialix41* const> gauges) {
  for (Dialix41* gauge : gauges) ConfigureRollerGauge(gauge);
}

void EnableFormGauges(QWidget* window, bool enabled) {
  for (Dialix41* gauge : GaugesOf(window)) gauge->enabled(enabled);
}

void EnableGaugesOnForms(bool enabled) {
  for (QWidget* window : GaugeWindows()) {
    EnableFormGauges(window, enabled);
    for (Dialix41* gauge : GaugesOf(window))  // rollers of another size may be in use now
      if (enabled && IsRoller(gauge->Key())) TakeChannelUnit(gauge);
  }
}

// The flags are bits, so 3 takes power and torque in one call. With 0 neither test in the slot
// loop holds, and only the block for captions and units works. All power gauges take the unit of
// CH_POWER and all torque gauges that of CH_TORQUE, whatever their own key.
void ApplyFormGaugeScales(QWidget* window, int flags) {
  for (Dialix41* gauge : GaugesOf(window)) {
    const int key = gauge->Key();
    if (flags == 0 && EngineControl->FindGch(key) >= 0) {
      gauge->Caption(EngineControl->GchKey(key, ch_name).toString());
      TakeChannelUnit(gauge);
    }
    for (int slot = 0; slot < slots; ++slot) {
      if (flags & 1 && IsPowerKey(gauge->Keys(slot))) ShowInSlot(gauge, slot, UnitInGauges(CH_POWER));
      if (flags & 2 && IsTorqueKey(gauge->Keys(slot))) ShowInSlot(gauge, slot, UnitInGauges(CH_TORQUE));
    }
  }
}

void UpdateGaugeScales(int flags) {
  // Gauges that are fed get values already converted, so there is no scale to renew.
  if (!Config.gauges_self_update) return;
  for (QWidget* window : GaugeWindows()) ApplyFormGaugeScales(window, flags);
}

}  // namespace app
