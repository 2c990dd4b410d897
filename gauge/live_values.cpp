// How values reach the gauge and its picture.
#include <QPaintEvent>
#include <QPainter>
#include <QRandomGenerator>
#include <atomic>
#include <bit>
#include <cmath>

#include "gauge/dialix41.h"
#include "gauge/gauge_face.h"

namespace gauge {

// One timer for all gauges, while there are any.
static std::shared_ptr<platform::Timer> SharedTick() {
  static std::weak_ptr<platform::Timer> shared;
  std::shared_ptr<platform::Timer> tick = shared.lock();
  if (!tick) {
    shared = tick = std::make_shared<platform::Timer>();
    tick->setTimerType(Qt::PreciseTimer);
    tick->start(10);
  }
  return tick;
}

// --- Picture ---------------------------------------------------------------------------------------------------------

bool Dialix41::MayDraw() const {
  return redraw_ != 0 && !(face->holdFlag && *face->holdFlag != 0);
}

void Dialix41::Redraw() {
  isFaceOld = true;
  update();
}

void Dialix41::DrawFace() {
  QImage next(size() * devicePixelRatioF(), QImage::Format_ARGB32_Premultiplied);
  if (next.isNull()) return;
  next.setDevicePixelRatio(devicePixelRatioF());
  next.fill(Qt::transparent);
  QPainter painter(&next);
  painter.setRenderHint(QPainter::Antialiasing);
  face->DrawFace(painter);
  painter.end();
  picture = next;
  isFaceOld = areValuesOld = false;
  face->TakeValues();
}

void Dialix41::paintEvent(QPaintEvent* event) {
  if (!tick) {
    tick = SharedTick();
    connect(tick.get(), &platform::Timer::timeout, this, &Dialix41::PollLiveValues);
  }
  if (MayDraw() && (isFaceOld || picture.devicePixelRatio() != devicePixelRatioF())) DrawFace();
  if (picture.isNull()) return;
  const QRect area = event->rect();
  if (mask().isEmpty()) {
    QPainter painter(this);
    return DrawPicture(painter, area);
  }
  // Qt is slow to draw through a mask, so what stands behind one is put together first.
  QImage part(area.size() * devicePixelRatioF(), QImage::Format_ARGB32_Premultiplied);
  part.setDevicePixelRatio(devicePixelRatioF());
  part.fill(Qt::transparent);
  QPainter painter(&part);
  painter.translate(-area.topLeft());
  DrawPicture(painter, area);
  painter.end();
  QPainter(this).drawImage(area.topLeft(), part);
}

void Dialix41::DrawPicture(QPainter& painter, const QRect& area) {
  if (!face->HidesFace(area)) painter.drawImage(QPoint(0, 0), picture);
  face->DrawValue(painter, area);
  if (!isHighlighted) return;
  painter.setRenderHint(QPainter::Antialiasing);
  face->DrawHighlight(painter);
}

void Dialix41::ShowValues() {
  areValuesOld = true;
  if (!isVisible() || !MayDraw()) return;
  if (isFaceOld) return update();
  // A strip chart moves a hundred times a second; the eye is content with half.
  if (config.m_type == E_SCROLLER && stripRest.IsSet() && !stripRest.Passed()) return;
  stripRest.Set(0.015);
  areValuesOld = false;
  const QRect changed = face->TakeValues();
  if (!changed.isEmpty()) update(changed);
}

// --- Values ----------------------------------------------------------------------------------------------------------

bool Dialix41::enabled() const {
  return isEnabled_;
}

void Dialix41::enabled(bool value) {
  isEnabled_ = value;
  Change(face->active, value);
}

float Dialix41::Value(int id) const {
  return Slot(id) ? Slot(id)->value : 0;
}

void Dialix41::Value(int id, float value) {
  if (!isEnabled_) return;
  const bool isQueued = config.m_type == E_SCROLLER && face->fifoEnabled;
  if (id == -1) {
    if (isQueued && TakeFifoRow()) OnNewValue();
    return;
  }
  if (!Slot(id)) return;
  const float shown = face->Display(value, id);
  if (config.m_type == E_SCROLLER && face->autoRange && shown > config.m_current_max && std::isfinite(shown)) {
    config.m_current_max = shown;
    Redraw();
  }
  if (id == 0) {
    valueWatch.Stop();
    valueWatch.Lap();
  }
  const bool isStored = face->SetSlotValue(id, value);
  if (id != 0 || (isQueued && isStored)) return;
  // A full queue makes room by showing its oldest row.
  if (isStored || TakeFifoRow()) OnNewValue();
}

void Dialix41::OnNewValue() {
  config.m_slowDivider = std::clamp(config.m_slowDivider, 0, 50);
  slowCounter += 2;
  if (slowCounter >= config.m_slowDivider) {
    ShowNumbers();
  } else {
    numbersSettle.Set(0.25);  // when no other value follows
  }
  if (face->UpdateWarning()) Redraw();
  face->Record();
  ShowValues();
}

void Dialix41::ShowNumbers() {
  slowCounter = 0;
  numbersSettle.Clear();
  for (GaugeValueSlot& slot : face->slots) slot.shownValue = slot.value;
}

int Dialix41::EnableFifo() const {
  return face->fifoEnabled;
}

void Dialix41::EnableFifo(int value) {
  if (face->fifoEnabled == (value != 0)) return;
  face->fifoEnabled = value != 0;
  fifoWatch.Restart();
  rowWatch.Restart();
  fifoWait = 0;
}

float Dialix41::GetM(int id) const {
  switch (id) {
    case 0:
      return float(valueWatch.Mean());
    case 1:
      return float(rowWatch.Mean());
    case 2:
      return hadFifoRow;
    default:
      return 0;
  }
}

bool Dialix41::TakeFifoRow() {
  hadFifoRow = true;
  for (int id = GaugeFace::kSlots - 1; id >= 0 && hadFifoRow; --id) hadFifoRow = face->FifoPop(id);
  return hadFifoRow;
}

void Dialix41::PollLiveValues() {
  if (config.m_type == E_SCROLLER && face->fifoEnabled) {
    PaceFifo();
  } else if (isEnabled_) {
    ReadAddresses();
  }
  if (numbersSettle.Passed()) {
    ShowNumbers();
    areValuesOld = true;
  }
  if (areValuesOld || isFaceOld) ShowValues();
}

static float LoadValue(const void* address) {
  float& value = *const_cast<float*>(static_cast<const float*>(address));
  return std::atomic_ref(value).load(std::memory_order_acquire);
}

void Dialix41::ReadAddresses() {
  const bool isScroller = config.m_type == E_SCROLLER;
  const int16_t* valid = face->slots[0].validAddress;
  if (valid && *valid == 0 && !isScroller) {
    if (face->active) {
      face->active = false;
      ShowValues();
    }
    return;
  }

  const bool readsAddresses =
      std::any_of(face->slots.begin(), face->slots.end(), [](const GaugeValueSlot& slot) { return slot.valueAddress; });
  if (isScroller && !readsAddresses) return;  // the host decides how fast it moves

  // Some things happen without a new value: a peak decays, a warning is due, a strip chart moves on.
  const double decay = config.m_decay_timeout_time;
  bool isDue = isScroller || !face->active || face->IsWarningDue() || (decay != 0 && decay < platform::Now());
  if (!refresh.IsSet() || refresh.Passed()) {
    isDue |= refresh.IsSet();
    refresh.Set(1 + QRandomGenerator::global()->bounded(1.092));  // not all gauges at once
  }
  for (int id = GaugeFace::kSlots - 1; id >= 0; --id) {
    GaugeValueSlot& slot = face->slots[id];
    const float value = slot.valueAddress ? LoadValue(slot.valueAddress) : slot.value;
    // The lowest bit tells readers of a value slot that it is new, and changes without the value.
    isDue |= slot.valueAddress && ((std::bit_cast<uint32_t>(value) ^ std::bit_cast<uint32_t>(slot.lastPolled)) & ~1u);
    if (!isDue) continue;
    slot.lastPolled = value;
    face->active = true;
    Value(id, value);
  }
}

// Rows leave the queue evenly, whatever the rhythm in which they came.
void Dialix41::PaceFifo() {
  constexpr double kRowTime = 40.2;
  fifoWait = std::min(fifoWait + fifoWatch.Stop(), 255 * kRowTime);
  fifoWatch.Lap();
  for (; fifoWait >= 20; fifoWait -= kRowTime) {
    rowWatch.Stop();
    rowWatch.Lap();
    // Nobody fills the queue of a gauge that reads its values itself.
    for (int id = GaugeFace::kSlots - 1; id >= 0 && face->slots[0].valueAddress; --id) {
      const GaugeValueSlot& slot = face->slots[id];
      Value(id, slot.valueAddress ? LoadValue(slot.valueAddress) : slot.value);
    }
    Value(-1, 0);
  }
}

}  // namespace gauge
