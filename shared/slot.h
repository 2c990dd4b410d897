#pragma once

#include <atomic>
#include <bit>
#include <cstdint>

namespace shared {

// A live value that one side writes and others read by address, from any thread.
// The lowest mantissa bit of the float means "new". It travels with the value, also into recorded samples.
class ValueSlot {
 public:
  // A newly received value. A new zero is therefore not exactly 0, which means "no value".
  void Store(float value) { bits_.store(std::bit_cast<std::uint32_t>(value) | kFresh, std::memory_order_release); }

  // Bit for bit, with the mark that the value has.
  void Copy(float value) { bits_.store(std::bit_cast<std::uint32_t>(value), std::memory_order_release); }

  float Load() const { return std::bit_cast<float>(bits_.load(std::memory_order_acquire)); }

  // Gives the value with its mark in any case, clears the mark in the slot and tells whether it was set.
  bool TakeFresh(float& value) {
    const std::uint32_t bits = bits_.fetch_and(~kFresh, std::memory_order_acq_rel);
    value = std::bit_cast<float>(bits);
    return (bits & kFresh) != 0;
  }

 private:
  static constexpr std::uint32_t kFresh = 1;
  std::atomic<std::uint32_t> bits_{0};
};

static_assert(sizeof(ValueSlot) == sizeof(float) && std::atomic<std::uint32_t>::is_always_lock_free);

}  // namespace shared
