// The samples of a test in its file: after the header text and a "#" one block per channel.
#include <QFile>
#include <bit>
#include <bitset>

#include "engine/data/dyno_test.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/channel_keys.h"
namespace engine {

static_assert(std::endian::native == std::endian::little, "samples are stored in the byte order of memory");

using namespace shared;

// A block begins with the channel's key as a float, in the place of sample 0.
bool DynoTest::Save(const QString& fileName, const QByteArray& fileHeader, QString* error) {
  if (header.version < 4) return false;  // older layouts are only read
  platform::ReplaceFile file(fileName);
  const auto fail = [&] {
    if (error) *error = file.Error();
    return false;
  };
  file.Write(fileHeader);
  file.Write("#");
  std::vector<float> block(std::max(header.testsize, 0));
  for (const auto& channel : channels) {
    channel->Write(0, channel->key);
    for (int32_t i = 0; i < header.testsize; ++i) block[i] = channel->Raw(i);
    if (!file.Write({reinterpret_cast<const char*>(block.data()), qsizetype(block.size() * sizeof(float))}))
      return fail();
  }
  return file.Commit() || fail();
}

namespace {

// Reads blocks of samples, each after a lead value.
class BlockReader {
 public:
  BlockReader(QFile& file, int32_t testSize, bool wholeNumbers)
      : file(file), count(std::max(testSize - 1, 0)), wholeNumbers(wholeNumbers), samples(count) {}

  bool ReadLead(float& lead) { return file.read(reinterpret_cast<char*>(&lead), sizeof lead) == sizeof lead; }

  // The samples that are there; fewer than a block holds at the end of the file.
  std::span<const float> Read(float scale) {
    const qint64 size = wholeNumbers ? sizeof(int16_t) : sizeof(float);
    char* target = reinterpret_cast<char*>(samples.data());
    const qint64 bytes = file.read(target, count * size);
    const auto found = static_cast<int32_t>(std::max<qint64>(bytes, 0) / size);
    if (wholeNumbers) {
      // In place from behind: a float takes the room of two whole numbers.
      for (int32_t i = found - 1; i >= 0; --i) {
        int16_t whole;
        std::memcpy(&whole, target + i * size, sizeof whole);
        samples[i] = static_cast<float>(whole) * scale;
      }
    } else {
      for (float& sample : std::span(samples).first(found)) sample = std::isfinite(sample) ? sample : 0;
    }
    missing |= found < count;
    return std::span(samples).first(found);
  }

  bool missing = false;

 private:
  QFile& file;
  int32_t count;
  bool wholeNumbers;
  std::vector<float> samples;
};

// Goes to the byte behind the first "#"; false when there is none.
bool SkipHeader(QFile& file) {
  QByteArray part;
  while (!(part = file.read(1 << 16)).isEmpty()) {
    if (const qsizetype end = part.indexOf('#'); end >= 0) return file.seek(file.pos() - part.size() + end + 1);
  }
  return false;
}

// Files of version 4 begin each block with the key of its channel, also when their name has the ending of older ones.
bool HasKeys(QFile& file, int32_t testSize) {
  const qint64 start = file.pos();
  bool found = file.size() - start >= qint64(sizeof(float)) && testSize > 0;
  for (qint64 at = start; found && at + qint64(sizeof(float)) <= file.size(); at += testSize * qint64(sizeof(float))) {
    float lead = 0;
    found = file.seek(at) && file.read(reinterpret_cast<char*>(&lead), sizeof lead) == sizeof lead && lead >= 32 &&
            lead < 256 && lead == std::trunc(lead);
  }
  file.seek(start);
  return found;
}

}  // namespace

DynoTest::LoadResult DynoTest::Load(const QString& fileName) {
  header.full_path = fileName;
  RecomputeDelays();
  QFile file(platform::FindPath(fileName));
  if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return {};
  const bool hasBody = SkipHeader(file);
  const qint64 body = hasBody ? file.size() - file.pos() : 0;

  // A length of up to two minutes, an ordinary run, is believed; a longer one only as far as the file can hold it.
  const bool wholeNumbers = header.version < 3;
  const auto longest = std::max<qint64>(wholeNumbers ? body / 2 - 1 : body / 4, 6000);
  const bool cut = header.testsize > longest;
  if (cut) {
    TestSize(static_cast<int32_t>(longest));
    RecomputeDelays();
  }
  header.precount = std::clamp(header.precount, 0, header.testsize);

  const bool hasKeys = header.version >= 4 || (!wholeNumbers && HasKeys(file, header.testsize));
  BlockReader blocks(file, header.testsize, wholeNumbers);
  int unknown = 0;
  std::bitset<256> seen;
  bool keysFit = true;
  for (size_t turn = 0; turn < channels.size();) {
    ChannelSeries* channel = channels[turn].get();
    header.edited = 1;
    if (channel->key == 0) header.has_corr_channels = 1;
    if (hasKeys || !header.recalculable || !channel->IsCalculated()) {
      float lead;
      if (!blocks.ReadLead(lead)) return {};
      if (hasKeys && lead >= 32 && lead < 256) channel = ChannelOf(static_cast<int>(lead));
      if (hasKeys && channel) {
        keysFit = keysFit && lead == channel->key && !seen[channel->key];
        seen[channel->key] = true;
      }
      const std::span<const float> samples = blocks.Read(channel ? channel->rawScale : 1);
      if (!channel) {
        // An unknown key takes no channel's turn. No file has more blocks than there are keys.
        if (++unknown > 255) return {};
        continue;
      }
      channel->WriteAll(samples);
      FindExtremes(*channel);
    }
    ++turn;
  }
  header.pos_coasting = header.pos_negative;
  // The test is complete when saving it would give back all that the file holds.
  const bool sizesFit =
      TestSize() > 1 && !cut &&
      std::all_of(channels.begin(), channels.end(), [this](const auto& one) { return one->size == header.testsize; });
  const bool bodyFits = hasBody && keysFit && unknown == 0 && !blocks.missing && file.atEnd();
  return {.read = true, .complete = sizesFit && bodyFits};
}

}  // namespace engine
