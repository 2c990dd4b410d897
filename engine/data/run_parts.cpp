#include "engine/data/run_parts.h"

#include <algorithm>
#include <numeric>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/link/numbers.h"
#include "engine/power/line_fit.h"
#include "shared/bench.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr int32_t second = 50;         // samples
constexpr int32_t reach = second / 5;  // on both sides of a sample, to know its torque
constexpr int32_t felt = second / 4;   // and its friction

// By which part of itself the speed changes within so many samples before and behind. 1 where it is not held.
float Drift(const ChannelSeries& speed, int32_t position, int32_t within) {
  constexpr float notHeld = 0.02f;
  float slowest = speed.Filtered(position), fastest = slowest;
  for (int32_t n = position - within; n <= position + within && fastest - slowest <= notHeld * slowest; ++n) {
    slowest = std::min(slowest, speed.Filtered(n));
    fastest = std::max(fastest, speed.Filtered(n));
  }
  return slowest > 0 && fastest - slowest <= notHeld * slowest ? fastest / slowest - 1 : 1;
}

// Adds the samples at which a held speed has settled. What comes before them counts for nothing: the brake still takes
// what the rollers have gained beyond that speed, which is no power of the vehicle. The speed has to stay for `within`
// samples on both sides of one that counts; a hold that was found with more keeps its samples.
void AddHeldSpeeds(const ChannelSeries& speed, int32_t first, int32_t end, int32_t within, RunParts& parts) {
  constexpr float settled = 0.003f;
  std::vector<float> drifts;
  std::vector<int32_t> held = parts.held;
  for (int32_t i = first + within; i <= end - within; ++i) {
    const float drift = i < end - within ? Drift(speed, i, within) : 1;
    if (drift < 1) {
      drifts.push_back(drift);
    } else if (!drifts.empty()) {
      const float most = std::max(settled, *std::ranges::min_element(drifts));
      const int32_t from = i - static_cast<int32_t>(drifts.size());
      const auto known = std::ranges::lower_bound(parts.held, from);
      if (known == parts.held.end() || *known >= i) {
        for (int32_t n = from; n < i; ++n)
          if (drifts[n - from] <= most) held.push_back(n);
        const int32_t hold = i - from + 2 * within;
        parts.shortestHold = parts.holds++ > 0 ? std::min(parts.shortestHold, hold) : hold;
      }
      drifts.clear();
    }
  }
  std::ranges::sort(held);
  parts.held = std::move(held);
}

int32_t LongestStretch(const std::vector<int32_t>& samples) {
  int32_t longest = 0, length = 0;
  for (size_t i = 0; i < samples.size(); ++i) {
    length = i > 0 && samples[i] == samples[i - 1] + 1 ? length + 1 : 1;
    longest = std::max(longest, length);
  }
  return longest;
}

class PartsFinder {
 public:
  PartsFinder(const DynoTest& test, const std::vector<RollerPowerCalc*>& rollers)
      : header(test.header), speed(*test.calculators[0].speedChannel), rollers(rollers) {
    for (int32_t i = start + 1; i < stop; ++i)
      if (speed.Filtered(i) > speed.Filtered(fastest)) fastest = i;
    for (int32_t i = 1; i < header.testsize; ++i) {
      impulses[i] = impulses[i - 1];
      for (const RollerPowerCalc* roller : rollers) impulses[i] += roller->Pull(i);
    }
    for (int32_t i = start + reach; i < stop - reach; ++i) {
      strongest = std::max(strongest, Pull(i));
      mostPower = std::max(mostPower, Pull(i) * speed.Filtered(i));
    }
  }

  RunParts Find(int32_t knownEnd) const {
    RunParts parts{.first = start};
    parts.end = knownEnd < 0 ? FindEnd() : knownEnd;
    const bool isUnderPower = parts.end == 0 || parts.end >= stop - reach - 1;
    if (isUnderPower) parts.end = header.testsize;
    parts.released = parts.coastEnd = parts.end;
    if (!isUnderPower) FindCoastDown(parts);
    const int32_t last = std::min(parts.end, stop);
    while (parts.first < last && !Pulls(parts.first)) ++parts.first;
    if (parts.first == last) parts.first = start;
    FindCourse(parts, last);
    if (!isUnderPower) parts.fading = FindFading(parts.first, parts.end);
    return parts;
  }

 private:
  // N·m that drive the rollers: the mean of so many samples on both sides.
  float Pull(int32_t at, int32_t within = reach) const {
    return static_cast<float>((impulses[at + within] - impulses[at - within]) / (2 * within));
  }

  // N·m that slow the rollers down, by all samples around this one: the speeds of two alone are too uncertain.
  float Friction(int32_t at) const {
    LineFit gained;
    for (int32_t i = at - felt; i <= at + felt; ++i) gained.Add(i, impulses[i]);
    return static_cast<float>(-gained.Slope());
  }

  // Whether the vehicle pulls. Keeping a steady speed takes less than a tenth of its strongest pull. Where the throttle
  // opens, the mean around the sample is half of the torque that follows, but for noise.
  bool Pulls(int32_t at) const {
    return Pull(at) > strongest * 0.1f && Pull(at) >= Pull(std::min(at + reach, stop - reach)) * 0.48f;
  }

  // Where the vehicle no longer drives the rollers: not before the run was fastest, unless it began so, nor before the
  // end of the steps that the recording has marked. A brake can make the rollers slower long before that.
  int32_t FindEnd() const {
    const bool isMarked = header.test_mode == TM_STEP_TEST && header.pos_negative > 0;
    const bool beganFast = !isMarked && speed.Filtered(start) > speed.Filtered(fastest) * 0.9f;
    const int32_t earliest = isMarked ? header.pos_negative : beganFast ? start : fastest;
    const bool hasTrueCells = std::ranges::any_of(rollers, &RollerPowerCalc::HasTrueCell);
    if (hasTrueCells || (beganFast && header.test_mode == TM_INERTIAL)) {
      for (int32_t i = stop - reach - 1; i > earliest + second; --i)
        if (Pull(i) > strongest * 0.1f) return i;
    }
    const bool isSlowedDown = beganFast || (header.test_mode == TM_STEADY && !hasTrueCells);
    return isSlowedDown ? header.testsize : earliest;
  }

  // The throttle closes some tenths before the vehicle no longer drives the rollers.
  int32_t FindFading(int32_t first, int32_t end) const {
    constexpr int32_t before = reach * 3 / 2;
    const int32_t earliest = std::max(first + before + reach, end - second);
    int32_t closes = end;
    while (closes > earliest && Pull(closes, 2) < Pull(closes - before) * 0.75f) --closes;
    return end - closes + header.HFfilter / 2 + 2;
  }

  bool BenchBrakes(int32_t at) const {
    return std::ranges::any_of(rollers, [at](const RollerPowerCalc* roller) { return roller->Brakes(at); });
  }

  // Where clutch and brake have let go. A brake that is not meant to slow the rollers down goes off at once, and fades.
  int32_t FindRelease(int32_t end) const {
    constexpr int32_t atOnce = second / 2, fading = second / 2;
    int32_t released = end + Whole32(header.clutch_filter * second);
    for (int32_t i = end; i < end + atOnce; ++i)
      if (BenchBrakes(i) && !BenchBrakes(i + 1)) released = std::max(released, i + fading);
    return released;
  }

  void FindCoastDown(RunParts& parts) const {
    const int32_t end = parts.end;
    parts.released = FindRelease(end);
    parts.coastEnd = end;
    if (stop < end + second) return;   // too short to measure any friction
    const int32_t last = stop - felt;  // a brake that grips later is not felt any more
    const int32_t earliest = std::max(parts.released, end + second / 2);
    const auto isSlowed = [&](int32_t at) { return speed.Filtered(at) < speed.Filtered(end) * 0.98f; };
    int32_t first = earliest;
    while (first < last - reach && !isSlowed(first)) ++first;
    while (first > earliest && Pull(first) < 0) --first;  // before that the engine stays at its limiter
    if (first > earliest) first += 2 * reach;
    const int32_t known = std::min(FindChangeOfFriction(first, last), last);
    const int32_t clutch = FindLateClutch(end, known);
    if (clutch > first) first = parts.released = clutch;
    if (known >= first + reach && !IsBraked(first, known)) parts.coastEnd = known;
  }

  // Friction fades with the speed, never at once: there the clutch opens, and the engine's drag ends. While the bench
  // brakes, friction is not known well enough to tell.
  int32_t FindLateClutch(int32_t end, int32_t last) const {
    int32_t opened = end;
    for (int32_t i = end + 2 * felt; i < last - 2 * felt && speed.Filtered(i) > speed.Filtered(end) / 2; ++i)
      if (!BenchBrakes(i) && Friction(i - felt) > 1.25f * Friction(i + felt) + strongest * 0.03f) opened = i + felt;
    return opened;
  }

  // Friction does not grow while the rollers become slower: then somebody brakes, or gives gas once more.
  int32_t FindChangeOfFriction(int32_t first, int32_t last) const {
    const float uncertain = strongest * 0.03f;
    float least = strongest / 3;  // half of what the vehicle can do is no friction either
    for (int32_t i = first + felt; i < last; ++i) {
      const float friction = Friction(i);
      least = std::clamp(friction, 0.0f, least);
      if (friction > 1.5f * least + uncertain || friction < -2 * uncertain)
        return i - 2 * felt;  // it began before it was felt
    }
    return header.testsize;
  }

  // Whether somebody brakes from the first sample on. No coast-down loses half of the speed at once, nor takes half of
  // the vehicle's power. The tyres of an axle roll with a few hundred N at any speed; all drag beyond that fades with
  // the speed, where a brake holds on. Before the speed has changed enough to tell, a force of half as much again may
  // still be that of the tyres.
  bool IsBraked(int32_t first, int32_t last) const {
    constexpr int32_t soonest = 2 * second;
    constexpr float little = 0.1f, most = 0.5f, leastFading = 0.125f;
    constexpr double ofTyres = 500;  // N
    const float fastest = speed.Filtered(first);
    LineFit friction;
    int32_t i = first;
    for (; i < last - reach && speed.Filtered(i) > fastest / 2; ++i) friction.Add(speed.Filtered(i), -Pull(i));
    if (i < last - reach && i - first < soonest) return true;
    const double mean = friction.At(fastest, 0), share = mean * fastest / mostPower;
    const double force = mean / (header.RollerDiameter() / 2000) / Axles();
    if (share > most) return true;
    if (share < little || force < ofTyres) return false;
    if (speed.Filtered(i) > fastest * 0.95f) return force > ofTyres * 1.5;
    return friction.Slope() * fastest < mean * leastFading;
  }

  int Axles() const {
    const auto turns = [this](int left, int right) {
      return IsInUse(header.rollers_array, left) || IsInUse(header.rollers_array, right);
    };
    return turns(0, 2) && turns(1, 3) ? 2 : 1;
  }

  // Whether the speed goes back by no more than a small part of its way, in the direction 1 or -1.
  bool Goes(int32_t from, int32_t to, float direction) const {
    float most = direction * speed.Filtered(from), least = most, back = 0;
    for (int32_t i = from; i < to; ++i) {
      const float reached = direction * speed.Filtered(i);
      most = std::max(most, reached);
      least = std::min(least, reached);
      back = std::max(back, most - reached);
    }
    return back < (most - least) * 0.1f;
  }

  void FindCourse(RunParts& parts, int32_t last) const {
    const bool isStepped = header.test_mode == TM_STEP_TEST;
    if (isStepped || header.test_mode == TM_STEADY) {
      constexpr int32_t settling = second;
      for (int32_t within = header.delay_comp + settling; within > reach; within /= 2) {
        const bool isEnough = !header.countsShortHolds || within < settling / 2;
        if (isEnough && !parts.held.empty()) break;
        AddHeldSpeeds(speed, start, last, within, parts);
        if (parts.longestHold == 0 && !parts.held.empty()) parts.longestHold = LongestStretch(parts.held) + 2 * within;
      }
    }
    if (isStepped) parts.held.clear();  // the recording has marked the steps
    const bool endsSlower = speed.Filtered(last - 1) < speed.Filtered(parts.first);
    if (!parts.held.empty() || isStepped) {
      parts.course = RunParts::Holds;
    } else if (Goes(parts.first, last, 1)) {
      parts.course = RunParts::Rises;
    } else if (endsSlower && Goes(fastest, last, -1)) {
      parts.course = RunParts::Falls;
      parts.first = fastest;
    } else {
      parts.course = RunParts::Wanders;
    }
  }

  const TestDataT& header;
  const ChannelSeries& speed;
  const std::vector<RollerPowerCalc*>& rollers;
  const int32_t start = std::max<int32_t>(header.precount, samplesBeforeStart);
  const int32_t stop = header.testsize - std::max<int32_t>(header.postcount, 10);
  std::vector<double> impulses = std::vector<double>(header.testsize);  // sums of the torque up to each sample
  int32_t fastest = start;
  float strongest = 0;  // N·m
  float mostPower = 0;  // N·m times rpm
};

}  // namespace

std::pair<int32_t, int32_t> RunParts::Around(int32_t position, int32_t size) const {
  int32_t from = 0, to = first;
  for (const int32_t next : {end, coastEnd, size})
    if (position >= to) from = std::exchange(to, next);
  return {from, to};
}

std::vector<int32_t> RunParts::Counted(int32_t size) const {
  if (!held.empty()) return held;
  std::vector<int32_t> samples(std::max(std::min(end - fading, size) - first, 0));
  std::iota(samples.begin(), samples.end(), first);
  return samples;
}

RunParts FindRunParts(const DynoTest& test, const std::vector<RollerPowerCalc*>& rollers, int32_t knownEnd) {
  const int32_t size = test.header.testsize;
  if (!test.calculators[0].speedChannel || size < 3 * second)
    return {.first = std::min<int32_t>(test.header.precount, size), .end = size, .coastEnd = size};
  return PartsFinder(test, rollers).Find(knownEnd);
}

}  // namespace engine
