#include "engine/data/formula_engine.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/hex_byte.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr unsigned firstNumber = 416, firstConstant = 448, firstOperator = 480;
constexpr unsigned none = 0xFFFF;

// What stands for them in a formula, in the same order.
constexpr std::u16string_view operators = u"+-*/%^dsl()iam><?:";
enum class Operator : unsigned {
  None,
  Plus,
  Minus,
  Times,
  DividedBy,
  Remainder,
  Power,
  Difference,
  Sine,
  Logarithm,
  GroupStart,
  GroupEnd,
  Sum,
  Absolute,
  Greater,
  IsAbove,
  IsBelow,
  Then,
  Else,
};
constexpr unsigned groupStart = firstOperator + static_cast<unsigned>(Operator::GroupStart);
constexpr unsigned groupEnd = firstOperator + static_cast<unsigned>(Operator::GroupEnd);

enum Letter : unsigned {
  Inertia = 1,
  RearInertia = 2,
  SamplePeriod = 5,
  Diameter = 6,
  FirstDiameter = 7,
  Ratio = 8,
  Time = 9,
  Weight = 10,
  Correction = 11,
  AirDensity = 12,
  SurfaceSpeed = 13,
  Distance = 14,
  WheelDiameter = 15,
};

bool IsNumberCharacter(char16_t c) {
  return (c >= '0' && c <= '9') || c == '.';
}
bool IsNameCharacter(char16_t c) {
  return c >= 'A' && c < 0x80 && c != '^';
}

// The next token, taken off the front of the text.
QStringView TakeToken(QStringView& text) {
  const char16_t first = text[0].unicode();
  qsizetype length = 1;
  if (IsNumberCharacter(first) || IsNameCharacter(first)) {
    const auto belongs = [first](char16_t c) {
      return IsNumberCharacter(c) || (IsNameCharacter(first) && IsNameCharacter(c));
    };
    while (length < text.size() && belongs(text[length].unicode())) ++length;
  }
  const QStringView token = text.first(length);
  text = text.sliced(length).trimmed();
  return token;
}

// The longest part that is a number: 1.2.3 gives 1.2, a lone point 0.
float ToNumber(QStringView token) {
  const QByteArray digits = token.toLatin1();
  double value = 0;
  const auto result = std::from_chars(digits.begin(), digits.end(), value, std::chars_format::fixed);
  return result.ec == std::errc::result_out_of_range ? std::numeric_limits<float>::infinity()
                                                     : static_cast<float>(value);
}

unsigned OperatorCode(char16_t c) {
  return operators.find(c) + 1;  // 0 for no operator
}

unsigned LetterOperand(char16_t c) {
  switch (c) {
    case 'I':
      return Inertia;
    case 'J':
      return RearInertia;
    case 't':
      return SamplePeriod;
    case 'D':
      return Diameter;
    case 'E':
      return FirstDiameter;
    case 'R':
      return Ratio;
    case 'T':
      return Time;
    case 'W':
      return Weight;
    case 'F':
      return Correction;
    case 'A':
      return AirDensity;
    case 'V':
      return SurfaceSpeed;
    case 'S':
      return Distance;
    case 'w':
      return WheelDiameter;
    default:
      return 0;
  }
}

}  // namespace

void FormulaEngine::Bind(const DynoTest& boundTest) {
  test = &boundTest;
  reset = true;
  program[0] = 0;
}

void FormulaEngine::Compile(const QString& text) {
  QStringView rest = QStringView(text).trimmed();
  numbers.fill(0);
  size_t count = 0, numberCount = 0;
  unsigned reference = 0;  // the number behind a letter, as in C32; a letter without one takes that of the last
  while (!rest.isEmpty() && count < program.size()) {
    const QStringView token = TakeToken(rest);
    const char16_t first = token[0].unicode();
    unsigned compiled = 0;
    if (IsNumberCharacter(first)) {
      if (numberCount == numbers.size()) break;  // no room for more numbers: the formula ends here
      numbers[numberCount] = ToNumber(token);
      compiled = firstNumber + numberCount++;
    } else {
      if (token.size() == 2) reference = token[1].unicode();
      if (token.size() > 2) reference = HexByte(token[1].unicode(), token[2].unicode());
      if (first == 'C' || first == 'c') {
        compiled = reference & 255;
        const ChannelSeries* channel = test ? test->header.pChannels[compiled] : nullptr;
        // A channel that is missing yet may come with the power, as the losses of a new run do.
        if (!channel || channel->IsWorkedOut() || channel->filter > 0) recalculate = true;
      } else if (first == 'K' || first == 'k') {
        compiled = 400 + reference;
      } else if (const unsigned letter = LetterOperand(first)) {
        compiled = letter;
      } else {
        compiled = firstOperator + OperatorCode(first);
      }
    }
    program[count++] = compiled;
  }
  if (count < program.size()) program[count] = 0;
}

bool FormulaEngine::Uses(int key) const {
  const auto end = std::find(program.begin(), program.end(), 0);
  return std::find(program.begin(), end, key) != end;
}

float FormulaEngine::Compute(int32_t position) {
  if (position < 0 || !test) {
    reset = true;
    return 0;
  }
  tokenPosition = 0;
  const float result = ComputeGroup(position).number;
  reset = false;
  return result;
}

bool FormulaEngine::HasValue(int32_t position, Sources& known) const {
  if (position < 0 || !test) return false;
  FormulaEngine asked = *this;  // its sums stay as they are
  asked.sources = &known;
  asked.tokenPosition = 0;
  return asked.ComputeGroup(position).source != Missing;
}

FormulaEngine::Value FormulaEngine::ComputeGroup(int32_t position) {
  Value result;
  unsigned pending = none;
  while (tokenPosition < program.size()) {
    const unsigned token = program[tokenPosition++];
    if (token == 0 || token == groupEnd) break;
    const bool isOperator = token >= 256 && token < 512 && !(token >= firstNumber && token < firstOperator);
    if (isOperator && token != groupStart) {
      pending = token % 32;
      continue;
    }
    const Value value = token == groupStart ? ComputeGroup(position) : Operand(token, position);
    result = pending == none ? value : Apply(pending, result, value);
    pending = none;
  }
  return result;
}

FormulaEngine::Value FormulaEngine::Operand(unsigned token, int32_t position) {
  // While a test records, the live one tells of its vehicle and its time.
  const DynoTest& run = test->IsLive() ? test->engine.link->ReceivingTest() : *test;
  const TestDataT& header = run.header;
  if (token >= firstNumber && token < firstConstant) return {numbers[token - firstNumber]};
  if (token >= firstConstant && token < firstOperator) return {header.constants[token % 16]};
  switch (token & 255) {
    case Inertia:
      return {header.inertia[0]};
    case RearInertia:
      return {header.inertia[2]};
    case SamplePeriod:
      return {1.0f / header.freq0};
    case Diameter:
      return {header.diameter[0]};
    case FirstDiameter:
      return {header.diameter[1]};
    case Ratio:
      return {run.EffectiveRatio(), header.ratio_ > unknownRatio ? Given : Missing};
    case Time:
      return {static_cast<float>((&run == test ? position : run.posRecord) - header.precount) / header.freq0};
    case Weight:
      return {header.weight};
    case Correction:
      return {header.ws_corr_fact};
    case AirDensity:
      return {header.air_density};
    case SurfaceSpeed:
      return {Speed(position), Measured};
    case Distance:
      if (reset) distance = 0;
      distance += Speed(position) * sampleTime;
      return {distance, Measured};
    case WheelDiameter:
      return {header.wheel_diameter};
    default:
      return {Channel(token & 255, position), sources ? SourceOf(token & 255, position) : Measured};
  }
}

FormulaEngine::Value FormulaEngine::Apply(unsigned operation, Value left, Value right) {
  const float x = left.number, y = right.number;
  const Source ofBoth = std::max(left.source, right.source);
  switch (Operator(operation)) {
    using enum Operator;
    case Plus:
      return {x + y, ofBoth};
    case Minus:
      return {x - y, ofBoth};
    case Times:
      return {x * y, ofBoth};
    case DividedBy:
      return {y == 0 ? 1 : x / y, ofBoth};
    case Remainder: {
      const float divisor = std::trunc(y);
      return {divisor == 0 ? 1 : std::fmod(std::trunc(x), divisor) + 0.0f, ofBoth};  // no negative zero
    }
    case Power:
      return {static_cast<float>(std::pow(static_cast<double>(x), y)), ofBoth};
    case Greater:
      return {x > y ? x : y, ofBoth};
    case IsAbove:
      return {x > y ? 1.0f : 0.0f, ofBoth};
    case IsBelow:
      return {x < y ? 1.0f : 0.0f, ofBoth};

    // The functions read only what stands behind them.
    case Difference: {
      const float difference = reset ? y : y - previousOperand;
      previousOperand = y;
      return {difference, right.source};
    }
    case Sum:
      runningSum = reset ? y : runningSum + y;
      return {runningSum, right.source};
    case Sine:
      return {static_cast<float>(std::sin(static_cast<double>(y))), right.source};
    case Logarithm:
      return {static_cast<float>(std::log(static_cast<double>(y))), right.source};
    case Absolute:
      return {std::abs(y), right.source};

    // Which of two is chosen counts, not the condition: "(C91 > 0) ? C91 : C31" takes the clamp where nothing else
    // measures. But a number of the formula itself tells nothing more than the condition that chose it.
    case Then:
      condition = x > 0;
      sourceOfCondition = left.source;
      return right;
    case Else: {
      const Value chosen = condition ? left : right;
      return {chosen.number, chosen.source == Given ? sourceOfCondition : chosen.source};
    }
    default:
      return {0, ofBoth};
  }
}

float FormulaEngine::Channel(unsigned key, int32_t position) const {
  const ChannelSeries* channel = test->header.pChannels[key];
  if (!channel) return 0;
  if (test->IsLive()) return channel->Smoothed(position % ChannelSeries::ringSize);
  // There it counts as it was last: through a filter, a 0 would reach what comes before.
  return channel->Smoothed(IsBehindEnd(*channel, position) ? test->header.power_pos : position);
}

// Power and torque end before the last sample of a run, where their filters run out of samples.
bool FormulaEngine::IsBehindEnd(const ChannelSeries& channel, int32_t position) const {
  return channel.IsWorkedOut() && position > test->header.power_pos;
}

// Each channel is asked once, however many formulas read it.
FormulaEngine::Source FormulaEngine::SourceOf(unsigned key, int32_t position) const {
  Source& source = (*sources)[key];
  if (source == Given) {
    source = Measured;  // for its own formula, which may read the channel itself
    source = IsMeasured(key, position) ? Measured : Missing;
  }
  return source;
}

// A live value is there until it times out. What the bench tells of itself, and what is calculated from that, is 0
// where it is missing; an instrument is not.
bool FormulaEngine::IsMeasured(unsigned key, int32_t position) const {
  const ChannelSeries* channel = test->header.pChannels[key];
  if (channel && !test->IsLive()) return !IsBehindEnd(*channel, position) && channel->HasValue(position, sources);
  const ChannelSeries* listed = test->engine.Live().ChannelOf(static_cast<int>(key));
  const bool isOfBench = !listed || listed->channelType < CT_A5V;
  if (isOfBench && channel && channel->HasFormula()) return channel->HasInputs(position, sources);
  return isOfBench || (channel && test->engine.link->Timeout(key) > 0);
}

// Of the roller's surface, in m/s.
float FormulaEngine::Speed(int32_t position) const {
  return Channel(CH_ROLLER_M, position) * test->header.RollerDiameter() * 0.00005235988f;
}

}  // namespace engine
