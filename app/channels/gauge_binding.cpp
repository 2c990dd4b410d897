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
  if (watched == EngineControl) return;
  watched = EngineControl;
  QObject::connect(watched, &QObject::destroyed, qApp, [] {
    for (QWidget* widget : QApplication::allWidgets()) {
      auto* gauge = qobject_cast<Dialix41*>(widget);
      for (int slot = 0; gauge && slot < slots; ++slot) Unbind(gauge, slot);
    }
  });
}

static void Bind(Dialix41* gauge, int slot, int key) {
  UnbindAllWithTheEngine();
  gauge->PeekAddr(slot, valueBank, EngineControl->GetChPeekAddr(key, liveBank));
  gauge->PeekAddr(slot, validBank, EngineControl->GetChPeekAddr(key, timeoutBank));
}

void BindGaugeChannel(Dialix41* gauge, int slot, int key) {
  gauge->Keys(slot, key);
  const bool live = Config.gauges_self_update == 1 && ConnectionState > LINK_CONNECTING;
  if (slot == 0) {
    const float scale = live ? EngineControl->GchKey(key, ch_graph_scale).toFloat() : 1;
    gauge->ControlScale(scale == 0 ? 1 : scale);
    gauge->ControlOffset(live ? EngineControl->GchKey(key, ch_graph_offset).toFloat() : 0);
  }
  if (live) {
    Bind(gauge, slot, key);
  } else {
    Unbind(gauge, slot);
  }
}

void BindGaugePeekAddresses(QWidget* window, bool clear) {
  for (Dialix41* gauge : GaugesOf(window)) {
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
    gauge->enabled(isBound);
    gauge->PeekAddr(0, suspendBank, &GaugeSuspendFlag);
  }
  GaugeSuspendFlag = 0;
}

void ConfigureChannelGauge(const QString& keyText, Dialix41* gauge) {
  if (keyText.isEmpty()) return gauge->enabled(false);
  const int key = HexToLong(keyText);
  const int channel = EngineControl->FindGch(key);
  if (channel < 0) return BindGaugeChannel(gauge, 0, key);

  const auto number = [&](int item) { return EngineControl->Gch(channel, item).toFloat(); };
  gauge->Type(gauge::E_NUMBER);  // first: it forgets most of what was set before
  gauge->Style(gauge::GS_BLACK);
  BindGaugeChannel(gauge, 0, key);
  gauge->Caption(EngineControl->Gch(channel, ch_name).toString());
  gauge->Units(EngineControl->Gch(channel, ch_unit).toString());
  gauge->decs(int(number(ch_decs)));
  gauge->enabled(true);
  gauge->ControlScale(Config.gauges_self_update ? number(ch_graph_scale) : 1);
  gauge->ControlOffset(Config.gauges_self_update ? number(ch_graph_offset) : 0);
  const uint32_t colour = EngineControl->Gch(channel, ch_color).toUInt();
  gauge->ForeColor(colour);
  gauge->GraphColour(0, colour);
  gauge->WarningMax(number(ch_alarm_max));
  gauge->WarningMin(number(ch_alarm_min));
  gauge->Style(gauge::GS_USER);
  gauge->color(gauge::IDC_NUMBER, 0xFFFFFF);
  gauge->SlowDivider(Config.gauges_divider);
}

void ConfigureRollerGauge(Dialix41* gauge) {
  const int key = gauge->Key();
  if (!EngineControl->GchKey(key, ch_IsRoller).toInt()) return;
  if (DynoTypeChanged && EngineControl->RecCtrl(CTRL_vehicle) == 0) gauge->Option(0);
  if (gauge->Option() == 0) {
    gauge->Units(LangText(49));
    gauge->Max(float(Config.max_roller));
    gauge->ControlScale(1);
  } else if (gauge->Option() == 1) {
    gauge->Units(MeasurementUnits.SpeedUnitText);
    const bool isOne = key >= CH_ROLLER1 && key <= CH_ROLLER4;
    gauge->ControlScale(
        RollerSpeedFactor(isOne ? Bench.RollerDiameter[size_t(key - CH_ROLLER1)] : MainRollerDiameter()));
    gauge->Max(Config.max_speed);
  }
}

void ConfigureRollerGauges(std::span<Dialix41* const> gauges) {
  for (Dialix41* gauge : gauges) ConfigureRollerGauge(gauge);
}

void EnableFormGauges(QWidget* window, bool enabled) {
  for (Dialix41* gauge : GaugesOf(window)) gauge->enabled(enabled);
}

void EnableGaugesOnForms(bool enabled) {
  for (QWidget* window : GaugeWindows()) EnableFormGauges(window, enabled);
}

static bool IsPowerKey(int key) {
  return key == CH_POWER || key == CH_ENGINE_HP || key == CH_LOSSES_HP ||
         (key >= CH_CALC_HP1 && key <= CH_CALC_HP4 && key % 2 == 0);
}

static bool IsTorqueKey(int key) {
  return key == CH_TORQUE || (key >= CH_CALC_TQ1 && key <= CH_CALC_TQ4 && key % 2 == 1);
}

void ApplyFormGaugeScales(QWidget* window, int flags) {
  const auto scale = [](int key) { return EngineControl->GchKey(key, ch_graph_scale).toFloat(); };
  for (Dialix41* gauge : GaugesOf(window)) {
    const int key = gauge->Key();
    if (flags == 0 && EngineControl->FindGch(key) >= 0) {
      gauge->Caption(EngineControl->GchKey(key, ch_name).toString());
      gauge->Units(EngineControl->GchKey(key, ch_unit).toString());
      gauge->ControlScale(scale(key));
    }
    if (flags & 1 && IsPowerKey(key)) gauge->ControlScale(scale(CH_POWER));
    if (flags & 2 && IsTorqueKey(key)) gauge->ControlScale(scale(CH_TORQUE));
  }
}

void UpdateGaugeScales(int flags) {
  if (!Config.gauges_self_update) return;
  for (QWidget* window : GaugeWindows()) ApplyFormGaugeScales(window, flags);
}

}  // namespace app
