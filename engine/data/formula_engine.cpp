#include "engine/data/formula_engine.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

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
constexpr unsigned groupStart = firstOperator + 10, groupEnd = firstOperator + 11;
constexpr unsigned none = 0xFFFF;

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
  switch (c) {
    case '+':
      return 1;
    case '-':
      return 2;
    case '*':
      return 3;
    case '/':
      return 4;
    case '%':
      return 5;
    case '^':
      return 6;
    case 'd':
      return 7;
    case 's':
      return 8;
    case 'l':
      return 9;
    case '(':
      return 10;
    case ')':
      return 11;
    case 'i':
      return 12;
    case 'a':
      return 13;
    case 'm':
      return 14;
    case '>':
      return 15;
    case '<':
      return 16;
    case '?':
      return 17;
    case ':':
      return 18;
    default:
      return 0;
  }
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
        if (!channel || channel->IsPower() || channel->IsAnyTorque() || channel->filter > 0) recalculate = true;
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

bool FormulaEngine::HasValue(int32_t position) const {
  if (position < 0 || !test) return false;
  FormulaEngine asked = *this;  // its sums stay as they are
  asked.asksForSources = true;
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
      return {header.ratio_ * header.slip_comp, header.ratio_ > unknownRatio ? Given : Missing};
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
      return {Channel(token & 255, position), asksForSources ? SourceOf(token & 255, position) : Measured};
  }
}

// Which of two is chosen counts, not the condition: "(C91 > 0) ? C91 : C31" takes the clamp where nothing else
// measures. But a number of the formula itself tells nothing more than the condition that chose it.
FormulaEngine::Value FormulaEngine::Apply(unsigned operation, Value x, Value y) {
  const float number = Calculate(operation, x.number, y.number);
  switch (operation) {
    case 7:  // the functions read only what stands behind them
    case 8:
    case 9:
    case 12:
    case 13:
      return {number, y.source};
    case 17:
      sourceOfCondition = x.source;
      return {number, y.source};
    case 18: {
      const Source chosen = condition ? x.source : y.source;
      return {number, chosen == Given ? sourceOfCondition : chosen};
    }
    default:
      return {number, std::max(x.source, y.source)};
  }
}

float FormulaEngine::Calculate(unsigned operation, float x, float y) {
  switch (operation) {
    case 1:
      return x + y;
    case 2:
      return x - y;
    case 3:
      return x * y;
    case 4:
      return y == 0 ? 1 : x / y;
    case 5: {
      const float divisor = std::trunc(y);
      return divisor == 0 ? 1 : std::fmod(std::trunc(x), divisor) + 0.0f;  // no negative zero
    }
    case 6:
      return static_cast<float>(std::pow(static_cast<double>(x), y));
    case 7: {
      const float difference = reset ? y : y - previousOperand;
      previousOperand = y;
      return difference;
    }
    case 8:
      return static_cast<float>(std::sin(static_cast<double>(y)));
    case 9:
      return static_cast<float>(std::log(static_cast<double>(y)));
    case 12:
      return runningSum = reset ? y : runningSum + y;
    case 13:
      return std::abs(y);
    case 14:
      return x > y ? x : y;
    case 15:
      return x > y;
    case 16:
      return x < y;
    case 17:
      condition = x > 0;
      return y;
    case 18:
      return condition ? x : y;
    default:
      return 0;
  }
}

float FormulaEngine::Channel(unsigned key, int32_t position) const {
  const ChannelSeries* channel = test->header.pChannels[key];
  if (!channel) return 0;
  return channel->Smoothed(test->IsLive() ? position % ChannelSeries::ringSize : position);
}

// A live value is there until it times out. What the bench tells of itself, and what is calculated from that, is 0
// where it is missing; an instrument is not.
FormulaEngine::Source FormulaEngine::SourceOf(unsigned key, int32_t position) const {
  const ChannelSeries* channel = test->header.pChannels[key];
  if (channel && !test->IsLive()) return channel->HasValue(position) ? Measured : Missing;
  const ChannelSeries* listed = test->engine.Live().ChannelOf(static_cast<int>(key));
  const bool isOfBench = !listed || listed->channelType < CT_A5V;
  if (isOfBench && channel && channel->HasFormula())
    return channel->IsAsked() || channel->HasInputs(position) ? Measured : Missing;
  return isOfBench || (channel && (channel->IsAsked() || test->engine.link->Timeout(key) > 0)) ? Measured : Missing;
}

// Of the roller's surface, in m/s.
float FormulaEngine::Speed(int32_t position) const {
  return Channel(CH_ROLLER_M, position) * test->header.RollerDiameter() * 0.00005235988f;
}

}  // namespace engine
