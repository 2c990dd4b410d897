#pragma once

#include <QString>
#include <array>
#include <cstdint>

namespace engine {

class ChannelSeries;
class DynoTest;

// The formula of a calculated channel, compiled once and computed at any sample of its test.
// It knows no precedence: each operator combines the result so far with the next operand.
class FormulaEngine {
 public:
  void Bind(const DynoTest& test);
  void Compile(const QString& text);
  float Compute(int32_t position);  // a negative position starts sums and differences anew and gives 0

  bool Uses(int key) const;  // the channel of this key

  // Where a value comes from. What is made of two comes from the later one in this list.
  enum Source : uint8_t { Given, Measured, Missing };
  // Those of the channels at one sample, by key. None of them is `Given`: that stands for one not yet asked.
  using Sources = std::array<Source, 256>;
  bool HasValue(int32_t position, Sources& known) const;  // false where it takes what was not measured

  bool recalculate = false;  // set by Compile when the formula uses power, torque or a filtered channel

 private:
  struct Value {
    float number = 0;
    Source source = Given;
  };
  Value ComputeGroup(int32_t position);
  Value Operand(unsigned token, int32_t position);
  Value Apply(unsigned operation, Value left, Value right);
  float Channel(unsigned key, int32_t position) const;
  bool IsBehindEnd(const ChannelSeries& channel, int32_t position) const;
  Source SourceOf(unsigned key, int32_t position) const;
  bool IsMeasured(unsigned key, int32_t position) const;
  float Speed(int32_t position) const;

  const DynoTest* test = nullptr;
  std::array<float, 32> numbers{};
  std::array<uint16_t, 100> program{};  // 0 ends it
  unsigned tokenPosition = 0;
  bool reset = true, condition = false;
  Sources* sources = nullptr;  // only while it is asked for them, which takes longer
  Source sourceOfCondition = Given;
  float previousOperand = 0, runningSum = 0, distance = 0;
};

}  // namespace engine
