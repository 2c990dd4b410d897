/*
 * Keeps the values, held peak, warning state and colours that all kinds of gauge share. A value
 * enters through SetSlotValue, either straight into its slot or into the queue, from which FifoPop
 * moves it on later; both ways lead through UpdatePeak. UpdateWarning turns a value into a warning
 * state, and Colour swaps colours by that state, so a true answer means that the face has to be
 * drawn again. The peak and its wait are written to the ConfigT passed to the constructor, which
 * must outlive this object.
 */
#include "gauge/gauge_face.h"

#include <QPainter>
#include <cmath>

#include "gauge/colour.h"

namespace gauge {

GaugeFace::GaugeFace(ConfigT& config) : config(config) {
  slots[0].showNumber = true;
  colours[IDC_HIGHLIGHT] = 0x00FFFF;
  ApplyStyle(GS_CYAN);
}

// An index out of range answers true, since false stands for a full queue. A queued value leaves
// slot and peak untouched until FifoPop takes it out.
bool GaugeFace::SetSlotValue(int index, float value) {
  if (index < 0 || index >= kSlots) return true;
  if (fifoEnabled && config.m_type == E_SCROLLER) return fifo.Push(index, value);
  UpdatePeak(index, value);
  slots[index].value = value;
  return true;
}

bool GaugeFace::FifoPop(int index) {
  float value = 0;
  if (!fifo.Pop(index, value)) return false;
  slots[index].value = value;
  UpdatePeak(index, value);
  return true;
}

void GaugeFace::UpdatePeak(int index, float value) {
  if (index != 0 || !std::isfinite(value)) return;  // nothing is above a peak that is no number
  float& peak = slots[0].peak;
  double& decayTime = config.m_decay_timeout_time;
  if (value > peak || decayTime == 0) {
    peak = value;
    decayTime = platform::Now() + config.m_maxPeakWaitTime;
  } else if (decayTime < platform::Now()) {
    // With the wait cleared, the next finite value becomes the peak even when it is negative.
    if (peak <= 0) {
      decayTime = 0;
    } else {
      // A share of 0 would hold the peak for ever, and one above 100 would turn its sign.
      config.m_maxPeakDecayPct = std::clamp(config.m_maxPeakDecayPct, 1.0f, 100.0f);
      // The wait stays expired, so the peak falls again at the next call: with 10 percent, 50
      // becomes 45, then 40.5, until a larger value takes over and starts a new wait.
      peak *= 1 - config.m_maxPeakDecayPct * 0.01f;
      if (peak < 1e-6f) peak = 0;  // rounding would keep it above zero, and the gauge busy, for ever
    }
  }
  config.m_maxPeak = peak;
}

void GaugeFace::ResetPeak() {
  slots[0].peak = 0;
  config.m_maxPeak = 0;
  config.m_decay_timeout_time = 0;
}

bool GaugeFace::UpdateWarning(float value) {
  int state = W_NONE;
  if (config.m_warningMax != 0 && value > config.m_warningMax) {
    // Set at the first value above the limit and left running while values stay there; one value
    // back inside clears it. A limit of 0 turns its warning off.
    if (!highDeadline.IsSet()) highDeadline.Set(config.m_warningTime);
    if (highDeadline.Passed()) state = W_HIGH;
  } else {
    highDeadline.Clear();
  }
  // A low warning has no delay and wins if both limits are crossed.
  if (config.m_warningMin != 0 && value < config.m_warningMin) state = W_LOW;

  // A high warning blinks: it drops out for one value each time the counter runs down.
  if (state == W_NONE) blinkCounter = 0;
  // With a counter of 6, the sixth high value after the change counts as no warning, and the next
  // one brings the warning back and reloads the counter.
  if (state == W_HIGH && blinkCounter > 0 && --blinkCounter == 0) {
    state = W_NONE;
    blinkEnd.Set(0.1);
  }
  if (state == warning) return false;
  blinkCounter = config.m_type == E_SCROLLER && !isPlain ? 30 : 6;
  warning = state;
  return true;
}

void GaugeFace::ApplyStyle(int style) {
  // Bright, shadow, background, background 2, number background, text, number, needle.
  static constexpr uint32_t kSchemes[][8] = {
      {0xFFFFFF, 0x000000, 0xFFFFA0, 0xFFFFFF, 0xD0F0D0, 0x000000, 0x0000FF, 0xFF8000},
      {0xFFFFFF, 0x202020, 0xFFFFFF, 0xE0E0E0, 0x50C050, 0x000000, 0x000000, 0x0040FF},
      {0xFFFFFF, 0x000000, 0x501010, 0x404040, 0x501010, 0xFFFFFF, 0x0000FF, 0xFF0000},
      {0xFFFFFF, 0x000000, 0x000000, 0x404040, 0x501010, 0xFFFFFF, 0x0000FF, 0xFF0000},
      {0xFFFFFF, 0x000000, 0x000000, 0x002070, 0x000040, 0xFFFFFF, 0x0000FF, 0x0000FF},
      {0xFFE0A0, 0x403000, 0x000000, 0x503000, 0x281800, 0xFFE080, 0xFFE080, 0xFFA000},
      {0xE0FFA0, 0x304000, 0x000000, 0x305000, 0x182800, 0xE0FF80, 0xE0FF80, 0xA0FF00},
  };
  if (style < GS_CYAN || style >= GS_USER) return;
  std::copy(std::begin(kSchemes[style]), std::end(kSchemes[style]), colours.begin());
  // These two styles replace the whole mask, so flags set earlier are lost; the other styles leave
  // it alone.
  if (style == GS_BLUE_SHORT || style == GS_GREEN_SHORT) mask = GMASK_SHORT_NEEDLE;
}

uint32_t GaugeFace::GetColourSlot(int id) const {
  return id < 0 || id > IDC_HIGHLIGHT ? 0 : colours[id];
}

void GaugeFace::SetColourSlot(int id, uint32_t colour) {
  if (id >= 0 && id <= IDC_HIGHLIGHT) colours[id] = colour;
}

uint32_t GaugeFace::Colour(int id) const {
  return isPlain ? GetColourSlot(id) : WarningColour(id);
}

uint32_t GaugeFace::WarningColour(int id) const {
  const bool isBackground = id == IDC_BG_CONTROL || id == IDC_BG_CONTROL2 || id == IDC_BG_NUMBER;
  // Red lies in the lowest byte: high is red, low is blue.
  if (warning != W_NONE && isBackground) return warning == W_HIGH ? 0x0000FF : 0xFF0000;
  if (warning != W_NONE && id == IDC_NEEDLE) return 0x000000;
  return GetColourSlot(id);
}

void GaugeFace::RepairRange() {
  // The order matters, as each step relies on the one before: a maximum of -5 with a minimum of 3
  // first gives a minimum of 0, which is still too high, and then -10.
  if (config.m_max == 0 || !std::isfinite(config.m_max)) config.m_max = 1;
  if (config.m_min >= config.m_max || !std::isfinite(config.m_min)) config.m_min = 0;
  if (config.m_min >= config.m_max) config.m_min = config.m_max * 2;  // below a negative maximum
}

void GaugeFace::DrawHighlight(QPainter& painter) const {
  painter.setPen(QPen(ToQColor(GetColourSlot(IDC_HIGHLIGHT)), 3, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
  painter.setBrush(Qt::NoBrush);
  painter.drawRect(QRectF(3, 3, width - 6, height - 6));
}

}  // namespace gauge
