// How samples come into a test.
#include "engine/daq_link.h"
#include "engine/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

// Puts one frame at `posRecord` into each channel, runs the calculation for it and then moves on.
// A stored test takes frames only while the link records and it has room, whereas the live and the
// simulation test overwrite themselves in a ring of `precount` samples. `frame` is indexed by
// channel key.
void DynoTest::StoreFrame(const float* frame) {
  if (channels.empty()) return;
  const bool stored = !IsLiveOrSimulation();
  if (stored) {
    const bool recording = engine.link->RecCtrl(CTRL_datarec) != 0;
    const bool full = posRecord >= channels[0]->size;
    if (full || !recording) {
      // A run that fills its test is over, whatever length new tests get by now.
      const bool ended = (full && recording) || posRecord >= engine.link->RecCtrl(CTRL_Max_Test_Length);
      // Frames may keep coming after the end; the comparison with WM_END_NOW keeps it from being
      // announced again.
      if (ended && static_cast<int>(engine.link->RecCtrl(CTRL_waiting)) != WM_END_NOW) {
        // Must be set before the call below, and nothing of this test may be touched after that
        // call.
        header.EndReached = 1;
        engine.link->RecCtrl(CTRL_waiting, WM_END_NOW);  // the handlers of this may remove the test
      }
      return;
    }
  } else {
    // The remainder needs a divisor above 0. It is taken on entry too, as `precount` may have
    // shrunk since the last frame.
    if (header.precount <= 0) header.precount = ChannelSeries::ringSize;
    posRecord %= header.precount;
  }

  const int32_t at = posRecord;
  for (const auto& channel : channels) {
    const float value = frame[channel->key];
    channel->Write(at, value);
    // `position` is still that of the frame before, for it is updated further down. A minimum of 0
    // counts as not set, so the next value replaces it even when it is higher.
    if (stored && channel->position > 50) {
      if (value > channel->maximum) channel->SetMaximum(value, at);
      if (value < channel->minimum || channel->minimum == 0) channel->minimum = value;
    }
    channel->position = calculators[0].outputPosition;
  }
  // Waits until all channels have their sample at this position, and comes before SampleStep,
  // which is handed the torque that is then in the main calculator.
  Process(at, HPC_ALL);
  engine.link->SampleStep(header.test_mode, frame[CH_ROLLER_M], calculators[0].torque, at);

  // During a pause the position stays, so the next frame overwrites this sample. With a `precount`
  // of 50, sample 49 is followed by sample 0.
  if (engine.link->RecCtrl(CTRL_rec_pause) == 0) {
    ++posRecord;
    if (!stored) posRecord %= header.precount;
  }
  if (stored) Q_EMIT engine.RedrawNeeded();
}

// With a ring of 50 and a start at 20, positions 20 to 69 of the source become samples 0 to 49
// here. Channels that the source lacks keep what they have.
void DynoTest::CopySamples(const DynoTest& source, int32_t sourcePosition) {
  for (const auto& channel : channels) {
    const ChannelSeries* from = source.ChannelOf(channel->key);
    if (!from) continue;
    for (int32_t i = 0; i < ChannelSeries::ringSize; ++i) channel->Write(i, from->Raw(sourcePosition + i));
    // The last value is repeated one place further on, behind the copied samples.
    channel->Write(ChannelSeries::ringSize, from->Raw(sourcePosition + ChannelSeries::ringSize - 1));
    // A channel that already stands at the ring's length gets the samples but is not stepped
    // again.
    if (channel->position >= ChannelSeries::ringSize) continue;
    // Formulas have been computed where the samples come from.
    for (int32_t i = std::max(channel->position, 0); i < ChannelSeries::ringSize; ++i) channel->Step(i, true);
    channel->position = ChannelSeries::ringSize;
  }
}

float DynoTest::DataMatrix(int32_t position, int channelIndex) const {
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return 0;
  const ChannelSeries& channel = *channels[channelIndex];
  return position < channel.size ? channel.Raw(position) : 0;  // the host sees no ring
}

float DynoTest::DataMatrixF(int32_t position, int channelIndex) const {
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return 0;
  return channels[channelIndex]->Filtered(position);
}

// The channel that a sample of the host goes to, with its extremes and its length brought up to date.
ChannelSeries* DynoTest::Accept(int32_t position, int channelIndex, float value) {
  // On null both setters drop the sample, so a bad index or position changes nothing.
  if (channelIndex < 0 || channelIndex >= static_cast<int>(channels.size())) return nullptr;
  ChannelSeries& channel = *channels[channelIndex];
  if (position < 0 || position >= channel.size) return nullptr;
  // Unlike in StoreFrame, the simulation test has its extremes followed here as well.
  if (!IsLive()) {
    if (value > channel.maximum) channel.SetMaximum(value, position);
    if (value < channel.minimum || channel.minimum == 0) channel.minimum = value;
  }
  // Writing sample 10 after sample 200 leaves the position at 200.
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
