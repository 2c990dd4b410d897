/*
 * Offers the gauges as plain C functions over a fixed table of slots. The table owns the gauges:
 * DD_Set_HWND fills an empty slot, DD_Set_Type replaces what is in it, and the other gauge calls
 * look the slot up through GaugeIn, which gives null for an empty slot as well as for a number
 * outside the table.
 */
#include "gauge/dialix50/dialix50.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <cstring>

#include "gauge/dialix50/bound_gauge.h"
#include "platform/text.h"

using gauge::BoundGauge;

static std::array<std::unique_ptr<BoundGauge>, 200> gaugeSlots;

static bool IsSlot(int slot) {
  return slot >= 0 && slot < int(gaugeSlots.size());
}

static BoundGauge* GaugeIn(int slot) {
  return IsSlot(slot) ? gaugeSlots[size_t(slot)].get() : nullptr;
}

int16_t DD_Set_HWND(int16_t slot, QWidget* window, int16_t type) {
  if (!IsSlot(slot) || !window) return 0;
  // The type counts for an empty slot alone; a gauge that is already there just moves to the
  // window.
  if (!GaugeIn(slot)) gaugeSlots[size_t(slot)] = std::make_unique<BoundGauge>(type);
  GaugeIn(slot)->Bind(window);
  return 0;
}

int16_t DD_Set_Type(int16_t slot, int16_t type) {
  if (!GaugeIn(slot)) return 0;
  // Read before the old gauge is destroyed by the assignment. The new one starts from its
  // defaults, so limits, texts and colours have to be set again. If the window is gone, it stays
  // unbound.
  QWidget* window = GaugeIn(slot)->Window();
  gaugeSlots[size_t(slot)] = std::make_unique<BoundGauge>(type);
  return DD_Set_HWND(slot, window, type);
}

int16_t DD_Set_Value(int16_t slot, float value, int16_t index) {
  if (BoundGauge* gauge = GaugeIn(slot)) gauge->SetValue(value, index);
  return 0;
}

int16_t DD_Set_Prop(int16_t slot, int16_t property, float value) {
  if (BoundGauge* gauge = GaugeIn(slot)) gauge->SetProperty(property, value);
  return 0;
}

float DD_Get_Prop(int16_t slot, int16_t property) {
  return GaugeIn(slot) ? GaugeIn(slot)->Property(property) : 0;
}

int16_t DD_Set_Text(int16_t slot, const char* caption, const char* units) {
  if (!GaugeIn(slot) || !caption || !units) return 0;
  // Cut to 99 and 19 bytes, which with the closing zero fill the 100 and 20 bytes of DD_Get_Text.
  GaugeIn(slot)->SetTexts(platform::FromBytes(QByteArray(caption).left(99)),
                          platform::FromBytes(QByteArray(units).left(19)));
  return 0;
}

int16_t DD_Get_Text(int16_t slot, char* caption, int16_t* captionLength, char* units, int16_t* unitsLength) {
  if (!GaugeIn(slot) || !caption || !captionLength || !units || !unitsLength) return 0;
  const auto copy = [](const QString& text, char* to) {
    const QByteArray bytes = platform::ToBytes(text);
    // The extra byte is the closing zero, which the reported length leaves out: "RPM" writes 4
    // bytes and reports 3.
    std::memcpy(to, bytes.constData(), size_t(bytes.size()) + 1);
    return int16_t(bytes.size());
  };
  *captionLength = copy(GaugeIn(slot)->Config().m_caption, caption);
  *unitsLength = copy(GaugeIn(slot)->Config().m_units, units);
  return 0;
}

int16_t DD_Render(int16_t slot, QPaintDevice* target) {
  if (GaugeIn(slot) && target) QPainter(target).drawImage(0, 0, GaugeIn(slot)->Picture());
  return 0;
}

int16_t DD_GetVirtualScreenBounds(int32_t bounds[5], float scale) {
  const QScreen* screen = QGuiApplication::primaryScreen();
  if (!bounds || !screen) return 0;
  const QRect all = screen->virtualGeometry();
  *bounds++ = int32_t(QGuiApplication::screens().size());
  // The count of screens before these stays unscaled. Fractions are cut: 1366 pixels times 1.25
  // are 1707.
  for (const int pixels : {all.x(), all.y(), all.width(), all.height()}) {
    *bounds++ = gauge::WholePart(float(pixels) * scale);
  }
  return 0;
}
