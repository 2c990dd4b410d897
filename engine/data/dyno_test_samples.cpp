// How samples come into a test.
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

// Samples from before the first frame never came. They repeat it: zeros would be taken for measured.
static void RepeatFirstFrame(DynoTest& test, const float* frame) {
  const ChannelSeries* roller = test.ChannelOf(CH_ROLLER_M);
  if (!roller || roller->lastFilteredPosition >= 0) return;
  const int32_t count = test.IsLive() ? ChannelSeries::ringSize : test.posRecord;
  for (const auto& channel : test.channels) {
    if (channel->IsWorkedOut()) continue;
    for (int32_t i = 0; i < count; ++i) channel->Write(i, frame[channel->key]);
    for (int32_t i = 0; i < count; ++i) channel->Step(i, true);
  }
}

// The unit sends no values for the user's calculated channels, but gauges and alarms read them as live values too.
static void PublishFormulas(const DynoTest& live) {
  for (const auto& channel : live.channels) {
    if (channel->channelType != CT_UCC || channel->formula.isEmpty() || channel->position < 0) continue;
    if (channel->HasInputs(channel->position)) {
      live.engine.link->SetKeyValue(channel->key, channel->Raw(channel->position));
    } else {
      live.engine.link->ForgetValue(channel->key);
    }
  }
}

// The live test goes on while another one records: it alone has every formula, and no delay. Powers and torques are
// what the recorded test has worked out last.
static void FollowRecording(DynoTest& live, const DynoTest& recorded, const float* frame) {
  RepeatFirstFrame(live, frame);
  const int32_t at = live.posRecord % ChannelSeries::ringSize;
  for (const auto& channel : live.channels) {
    const ChannelSeries* result = channel->IsWorkedOut() ? recorded.ChannelOf(channel->key) : nullptr;
    channel->Write(at, result ? result->Filtered(recorded.calculators[0].outputPosition) : frame[channel->key]);
  }
  for (const auto& channel : live.channels) channel->Step(at, false);
  PublishFormulas(live);
  live.posRecord = (at + 1) % ChannelSeries::ringSize;
}

// A run ends with the last frame that fits into its test, even if new tests have got another length meanwhile. In
// continuous tests the following run records from the next frame on, so that none is lost.
void DynoTest::EndWhenFull() {
  if (posRecord < channels[0]->size || engine.link->Choice(CTRL_waiting) == WM_END_NOW) return;
  header.EndReached = 1;
  engine.link->RecCtrl(CTRL_waiting, WM_END_NOW);  // the handlers of this may remove the test
}

void DynoTest::StoreFrame(const float* frame) {
  if (channels.empty()) return;
  const bool stored = !IsLiveOrSimulation();
  if (stored) {
    if (posRecord >= channels[0]->size || engine.link->RecCtrl(CTRL_datarec) == 0) return EndWhenFull();
  } else {
    if (header.precount <= 0) header.precount = ChannelSeries::ringSize;
    posRecord %= header.precount;
  }

  RepeatFirstFrame(*this, frame);
  const int32_t at = posRecord;
  const bool pauses = stored && engine.link->RecCtrl(CTRL_rec_pause) != 0;
  for (const auto& channel : channels) {
    channel->hold = pauses;  // a sample that will be replaced must not reach those before it
    const bool isCounter = stored && channel->key == CH_AUX_TQ;  // units count intervals under this key
    const float value = isCounter ? 0 : frame[channel->key];
    channel->Write(at, value);
    if (stored && channel->position > samplesBeforeStart) {
      if (value > channel->maximum) channel->SetMaximum(value, at);
      if (value < channel->minimum || channel->minimum == 0) channel->minimum = value;
    }
    channel->position = calculators[0].outputPosition;
  }
  Process(at, HPC_ALL);
  stored ? FollowRecording(engine.Live(), *this, frame) : PublishFormulas(*this);
  engine.link->SampleStep(header.test_mode, frame[CH_ROLLER_M], calculators[0].torque, at);

  if (!stored) {
    posRecord = (posRecord + 1) % header.precount;
    return;
  }
  if (!pauses) ++posRecord;
  Q_EMIT engine.RedrawNeeded();
  EndWhenFull();
}

void DynoTest::CopySamples(const DynoTest& source, int32_t sourcePosition) {
  for (const auto& channel : channels) {
    const ChannelSeries* from = source.ChannelOf(channel->key);
    if (!from) continue;
    for (int32_t i = 0; i < ChannelSeries::ringSize; ++i) channel->Write(i, from->Raw(sourcePosition + i));
    channel->Write(ChannelSeries::ringSize, from->Raw(sourcePosition + ChannelSeries::ringSize - 1));
    if (channel->position >= ChannelSeries::ringSize) continue;
    // Formulas have been computed where the samples come from.
    for (int32_t i = std::max(channel->position, 0); i < ChannelSeries::ringSize; ++i) channel->Step(i, true);
    channel->position = ChannelSeries::ringSize;
  }
}

void DynoTest::FindExtremes(ChannelSeries& channel) {
  channel.SetMaximum(0, 0);
  channel.minimum = channel.smallestPositive = 0;
  for (int32_t i = std::max<int32_t>(header.precount, 1); i < std::min(channel.size, header.testsize); ++i) {
    const float sample = channel.Raw(i);
    if (channel.minimum == 0 || (sample != 0 && sample < channel.minimum)) channel.minimum = sample;
    if (channel.smallestPositive == 0) channel.smallestPositive = sample;
  }
  channel.position = channel.IsWorkedOut() ? header.power_pos : header.testsize;
}

void DynoTest::Cut(int32_t first, int32_t end) {
  first = std::max(first, 0);
  end = std::min(end, header.testsize);
  if (first >= end) return;
  const int32_t size = end - first;
  for (const auto& channel : channels) {
    for (int32_t i = 0; first > 0 && i < size; ++i) {
      const float filtered = channel->Filtered(i + first);
      channel->Write(i, channel->Raw(i + first));
      channel->WriteFiltered(i, filtered);
    }
  }
  TestSize(size);
  header.precount = std::max<int>(header.precount - first, std::min<int>(header.precount, samplesBeforeStart));
  if (header.pos_negative > 0) header.pos_negative = std::clamp(header.pos_negative - first, 0, size - 1);
  header.pos_coasting = header.pos_negative;
  RecomputeDelays();
  for (const auto& channel : channels) FindExtremes(*channel);
  CalculatePower(HPC_CHECK);
}

float DynoTest::DataMatrix(int32_t position, int channelIndex) const {
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return 0;
  const ChannelSeries& channel = *channels[channelIndex];
  return position >= 0 && position < channel.size ? channel.Raw(position) : 0;  // the host sees no ring
}

float DynoTest::DataMatrixF(int32_t position, int channelIndex) const {
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return 0;
  return channels[channelIndex]->Filtered(position);
}

// The channel that a sample of the host goes to, with its extremes and its length brought up to date.
ChannelSeries* DynoTest::Accept(int32_t position, int channelIndex, float value) {
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return nullptr;
  ChannelSeries& channel = *channels[channelIndex];
  if (position < 0 || position >= channel.size) return nullptr;
  if (!IsLive()) {
    if (value > channel.maximum) channel.SetMaximum(value, position);
    if (value < channel.minimum || channel.minimum == 0) channel.minimum = value;
  }
  channel.position = std::max(channel.position, position);
  return &channel;
}

void DynoTest::DataMatrix(int32_t position, int channelIndex, float value) {
  if (ChannelSeries* channel = Accept(position, channelIndex, value)) channel->Write(position, value);
}

void DynoTest::DataMatrixF(int32_t position, int channelIndex, float value) {
  if (ChannelSeries* channel = Accept(position, channelIndex, value)) channel->WriteFiltered(position, value);
}

}  // namespace engine
