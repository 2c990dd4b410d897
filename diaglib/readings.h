#pragma once

#include <QByteArray>
#include <algorithm>
#include <cstring>
#include <limits>

#include "shared/slot.h"

// How both libraries hand values and texts to their host.
namespace diaglib {

// Exactly 0 means "no data" once the reader has taken the mark off, so a measured 0 is the least that is more.
inline void PublishReading(shared::ValueSlot& slot, double value) {
  const auto single = static_cast<float>(value);
  slot.Store(single == 0 ? std::numeric_limits<float>::min() : single);
}

// As much as fits with `ending` and a closing 0. Answers the length written.
inline int16_t CopyText(const QByteArray& text, char* buffer, int32_t size, const QByteArray& ending = {}) {
  if (!buffer || size <= 0) return 0;
  const QByteArray fitting = (text.left(std::max<qsizetype>(size - 1 - ending.size(), 0)) + ending).left(size - 1);
  std::memcpy(buffer, fitting.constData(), static_cast<size_t>(fitting.size()) + 1);
  return static_cast<int16_t>(fitting.size());
}

}  // namespace diaglib
