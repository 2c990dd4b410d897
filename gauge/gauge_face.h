#pragma once

#include <QRect>
#include <array>
#include <cstdint>
#include <optional>
#include <utility>

#include "gauge/config.h"
#include "gauge/value_fifo.h"
#include "platform/clock.h"

class QPainter;

namespace gauge {

// One of the six values of a gauge; all values are raw.
struct GaugeValueSlot {
  float value = 0;
  float shownValue = 0;  // in the numbers; follows `value` more slowly
  float lastPolled = 0;
  int key = 0;  // channel; only with one a trace or a second needle is drawn
  bool showNumber = false;
  bool showPeak = false;
  uint32_t graphColour = 0;
  const void* valueAddress = nullptr;  // float or shared::ValueSlot
  const int16_t* validAddress = nullptr;
  float peak = 0;  // held; slot 0 only
  float timeOffset = 0;
  std::optional<std::pair<float, float>> ownScale;  // and offset; else those of slot 0
};

// What every kind of gauge shares: values, peak, warning and colours. It draws into any surface and knows no window.
// The picture has two layers: the face, which changes with size, range, texts and colours, and the values over it.
class GaugeFace {
 public:
  static constexpr int kSlots = 6;

  explicit GaugeFace(ConfigT& config);
  virtual ~GaugeFace() = default;

  virtual void OnResize() {}

  virtual void DrawFace(QPainter& painter) = 0;

  // A new value of slot 0 has arrived, complete with those of the other slots.
  virtual void Record() {}

  // Takes the current values into the picture; answers the area that looks different from then on.
  virtual QRect TakeValues() = 0;

  // Draws the values as they were taken last, at least within `area`.
  virtual void DrawValue(QPainter& painter, const QRect& area) = 0;

  // Whether the values leave nothing to be seen of the face there.
  virtual bool HidesFace(const QRect&) const { return false; }

  // The frame around a selected gauge.
  virtual void DrawHighlight(QPainter& painter) const;

  bool SetSlotValue(int index, float value);  // false when it was queued and the queue is full
  void UpdatePeak(int index, float value);
  void ResetPeak();
  bool UpdateWarning(float value);  // answers whether the colours changed
  bool UpdateWarning() { return UpdateWarning(slots[0].value); }
  bool IsWarningDue() const { return warning == W_NONE && highDeadline.Passed() && blinkEnd.Left() <= 0; }
  void ApplyStyle(int style);
  uint32_t GetColourSlot(int id) const;
  void SetColourSlot(int id, uint32_t colour);
  bool FifoPop(int index);

  uint32_t Colour(int id) const;  // as it is drawn now: a warning replaces some
  uint32_t WarningColour(int id) const;
  float Display(float raw, int slot = 0) const {
    const auto [scale, offset] =
        slots[size_t(slot)].ownScale.value_or(std::pair(config.m_controlScale, config.m_controlOffset));
    return raw * scale + offset;
  }

  ConfigT& config;
  int width = 100;
  int height = 100;
  bool isPlain = false;  // the simpler looks of the drawing library Dialix50
  bool active = true;    // false: there is no valid value
  bool fifoEnabled = false;
  bool autoRange = false;  // the top of the scroller's axis follows the largest value
  bool antiAliasing = true;
  int mask = 0;  // GMASK_ENUM
  int option = 0;
  const int16_t* holdFlag = nullptr;
  std::array<GaugeValueSlot, kSlots> slots;
  ValueFifo fifo;
  int warning = W_NONE;

 protected:
  void RepairRange();  // a scale needs a minimum below its maximum

 private:
  std::array<uint32_t, IDC_HIGHLIGHT + 1> colours{};
  platform::Deadline highDeadline;
  int blinkCounter = 0;
  platform::Deadline blinkEnd;  // a blink of less could not be seen
};

}  // namespace gauge
