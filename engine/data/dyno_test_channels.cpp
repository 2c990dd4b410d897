// The channel list of a test.
#include "engine/data/dyno_test.h"
#include "engine/data/variant_number.h"
#include "engine/engine.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace engine {

using namespace shared;

ChannelSeries* DynoTest::ChannelOf(int key) const {
  const int found = FindCh(key);
  return found < 0 ? nullptr : channels[found].get();
}

void DynoTest::Rebind() {
  indexOfKey.fill(-1);
  header.pChannels.fill(nullptr);
  for (size_t i = 0; i < channels.size(); ++i) {
    ChannelSeries& channel = *channels[i];
    indexOfKey[channel.key] = static_cast<int16_t>(i);
    if (channel.key >= CH_CALC_HP1) header.pChannels[channel.key] = &channel;
  }
  for (RollerPowerCalc& calculator : calculators) calculator.BindChannels();
}

int DynoTest::AddCh(int key, int32_t count, int beforeKey) {
  if (key < 0 || key > 255) return -1;
  if (key == 0) return 0;
  if (const int found = FindCh(key); found >= 0) return found;
  if (count > ChannelSeries::maxSize) return -1;

  auto channel = std::make_unique<ChannelSeries>(static_cast<int16_t>(key), count, *this);
  if (channel->size == 0) return -1;  // there was no memory
  channel->frequency = header.freq0;
  if (!header.this_is_grid) {
    if (const ChannelSeries* live = engine.Live().ChannelOf(key)) {
      channel->group = live->group;
      channel->referenceLine = live->referenceLine;
    }
  }
  const int before = beforeKey > 0 ? FindCh(beforeKey) : -1;
  const int place = before >= 0 ? before : static_cast<int>(channels.size());
  channels.insert(channels.begin() + place, std::move(channel));
  ++header.channels;
  Rebind();
  return place;
}

ChannelSeries* DynoTest::AddWithAttributes(int key, int32_t count, int beforeKey) {
  const int added = AddCh(key, count, beforeKey);
  if (added < 1) return nullptr;
  CopyLiveAttributes(key);
  return channels[added].get();
}

void DynoTest::CopyLiveAttributes(int key) {
  ChannelSeries* own = ChannelOf(key);
  ChannelSeries* live = engine.Live().ChannelOf(key);
  if (!own || !live) return;
  own->colour = live->colour;
  own->channelType = live->channelType;
  own->name = live->name;
  own->unit = live->unit;
  own->minimum = 0;
  own->SetMaximum(0, 0);
  own->maxv = live->maxv;
  own->rawOffset = live->rawOffset;
  own->rawScale = live->rawScale;
  own->userScale = live->userScale;
  own->userOffset = live->userOffset;
  own->uppb = live->uppb;
  own->lowb = live->lowb;
  if (own->graphScale == 1) own->graphScale = live->graphScale;
  own->graphOffset = live->graphOffset;
  own->x1 = live->x1;
  own->x2 = live->x2;
  own->y1 = live->y1;
  own->y2 = live->y2;
  own->filter = live->filter;
  own->decimals = live->decimals;
  own->graphSide = live->graphSide;
}

void DynoTest::RemoveCh(int index) {
  if (index < 0 || index >= static_cast<int>(channels.size())) return;
  const auto removed = std::move(channels[index]);  // lives until nothing refers to it
  channels.erase(channels.begin() + index);
  --header.channels;
  Rebind();
}

QVariant DynoTest::ChannelInfo(int index, int item) const {
  return index >= 0 && index < static_cast<int>(channels.size()) ? channels[index]->Info(item) : QVariant();
}

void DynoTest::ChannelInfo(int index, int item, const QVariant& value) {
  if (index < 0 || index >= static_cast<int>(channels.size())) return;
  if (item == ch_key) {
    const int oldKey = channels[index]->key;
    const int newKey = WholeOf(value);
    if (newKey < 0 || newKey > 255) return;
    channels[index]->Info(item, value);
    if (newKey != oldKey && oldKey != 255) {
      // The list stays in the order of the keys.
      auto moved = std::move(channels[index]);
      channels.erase(channels.begin() + index);
      const auto place =
          std::find_if(channels.begin(), channels.end(), [&](const auto& c) { return c->key >= newKey; });
      channels.insert(place, std::move(moved));
    }
    Rebind();
  } else {
    channels[index]->Info(item, value);
  }
  if (const ChannelSeries* roller = ChannelOf(CH_ROLLER_M)) {
    header.testsize = roller->size;
    header.freq0 = static_cast<int16_t>(roller->frequency);
  }
}

void DynoTest::HideInternalChannels() {
  if (engine.options.ShowInternalChannels) return;
  for (const auto& channel : channels) {
    if (channel->channelType == CT_DIC) channel->available = AVAIL_NONE;
  }
}

}  // namespace engine
