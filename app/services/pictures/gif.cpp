/*
 * Encodes a picture as a GIF with a single image and one table of 256 colours. GifBytes first
 * tries ExactIndexes, which keeps the colours unchanged; when there are too many, MedianCut makes
 * a palette and each pixel gets its colour by way of its bin. Either way the result is a list of
 * colours and one index per pixel, row by row, which LzwWriter then compresses into the output
 * after the header and the colour table.
 */
#include "app/services/pictures/gif.h"

#include <QHash>
#include <array>
#include <vector>

namespace app {

namespace {

constexpr int channelBits = 5;  // colours are counted with so many bits of each channel
constexpr int binCount = 1 << (3 * channelBits);

// Red lies in the top five bits, then green, then blue: (255, 128, 8) gives 31, 16 and 1, which is
// bin 31744 + 512 + 1 = 32257.
int Bin(QRgb colour) {
  return (qRed(colour) >> 3) << 10 | (qGreen(colour) >> 3) << 5 | qBlue(colour) >> 3;
}

// A group of similar colours, as sums over its pixels.
struct Bins {
  std::vector<int> bins;
  int channel = 0, spread = 0;  // where the group is widest
  int64_t pixels = 0;
};

struct Palette {
  std::vector<QRgb> colours;
  std::vector<uint8_t> ofBin;  // the colour for each bin
};

// The sums keep the full 8-bit values, so the palette's averages are finer than the bins.
struct Count {
  int64_t pixels = 0, red = 0, green = 0, blue = 0;
};

void Measure(Bins& group, const std::vector<Count>& counts) {
  std::array<int, 3> low = {31, 31, 31}, high = {0, 0, 0};
  group.pixels = 0;
  for (const int bin : group.bins) {
    group.pixels += counts[bin].pixels;
    for (int channel = 0; channel < 3; ++channel) {
      const int value = bin >> (10 - 5 * channel) & 31;
      low[channel] = std::min(low[channel], value);
      high[channel] = std::max(high[channel], value);
    }
  }
  // Starting below zero lets a group of one bin get spread 0. On a tie the earlier channel wins,
  // red before green before blue.
  group.spread = -1;
  for (int channel = 0; channel < 3; ++channel) {
    if (high[channel] - low[channel] > group.spread) {
      group.spread = high[channel] - low[channel];
      group.channel = channel;
    }
  }
}

// Parts the colours in the middle of the widest group until there are 256 groups.
Palette MedianCut(const QImage& picture) {
  std::vector<Count> counts(binCount);
  for (int y = 0; y < picture.height(); ++y) {
    const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
    for (int x = 0; x < picture.width(); ++x) {
      Count& count = counts[Bin(line[x])];
      ++count.pixels;
      count.red += qRed(line[x]);
      count.green += qGreen(line[x]);
      count.blue += qBlue(line[x]);
    }
  }
  std::vector<Bins> groups(1);
  for (int bin = 0; bin < binCount; ++bin) {
    if (counts[bin].pixels) groups[0].bins.push_back(bin);
  }
  Measure(groups[0], counts);
  while (groups.size() < 256) {
    // Weighs spread against size: spread 4 with 100 pixels scores 40 and is split before spread 10
    // with 9 pixels, which scores 30.
    const auto widest = std::max_element(groups.begin(), groups.end(), [](const Bins& a, const Bins& b) {
      return a.spread * std::sqrt(double(a.pixels)) < b.spread * std::sqrt(double(b.pixels));
    });
    // Every group has pixels, so a best score of 0 means that each holds a single bin and nothing
    // is left to split.
    if (widest->spread == 0) break;
    const int shift = 10 - 5 * widest->channel;
    std::sort(widest->bins.begin(), widest->bins.end(),
              [shift](int a, int b) { return (a >> shift & 31) < (b >> shift & 31); });
    // Bins go to the lower part until it has half the pixels, but the last bin stays in the upper
    // one. With 10, 2 and 4 pixels, half is 8 and the first bin alone is enough; with 2, 4 and 10
    // the cut comes after the second.
    int64_t half = widest->pixels / 2;
    size_t cut = 0;
    while (cut + 1 < widest->bins.size() && half > 0) half -= counts[widest->bins[cut++]].pixels;
    cut = std::clamp<size_t>(cut, 1, widest->bins.size() - 1);
    Bins upper;
    upper.bins.assign(widest->bins.begin() + std::ptrdiff_t(cut), widest->bins.end());
    widest->bins.resize(cut);
    Measure(*widest, counts);
    Measure(upper, counts);
    // This may move the groups in memory, so `widest` must not be used afterwards.
    groups.push_back(std::move(upper));
  }
  Palette palette{{}, std::vector<uint8_t>(binCount)};
  for (const Bins& group : groups) {
    Count sum;
    for (const int bin : group.bins) {
      sum.red += counts[bin].red;
      sum.green += counts[bin].green;
      sum.blue += counts[bin].blue;
      // The index is taken before the group's colour is added below, so it is that colour's place.
      // With at most 256 groups it fits a byte.
      palette.ofBin[bin] = uint8_t(palette.colours.size());
    }
    const int64_t n = std::max<int64_t>(group.pixels, 1);
    palette.colours.push_back(qRgb(int(sum.red / n), int(sum.green / n), int(sum.blue / n)));
  }
  return palette;
}

// The colours themselves when there are no more than 256.
bool ExactIndexes(const QImage& picture, std::vector<QRgb>& colours, std::vector<uint8_t>& indexes) {
  QHash<QRgb, int> known;
  for (int y = 0; y < picture.height(); ++y) {
    const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
    for (int x = 0; x < picture.width(); ++x) {
      auto found = known.find(line[x]);
      if (found == known.end()) {
        // The 257th colour ends the attempt and leaves both lists partly filled; the caller has to
        // replace them.
        if (colours.size() == 256) return false;
        found = known.insert(line[x], int(colours.size()));
        colours.push_back(line[x]);
      }
      indexes.push_back(uint8_t(*found));
    }
  }
  return true;
}

// The variable-length codes of the format, in blocks of at most 255 bytes.
class LzwWriter {
 public:
  explicit LzwWriter(QByteArray& out) : out(out) {}

  // Needs at least one index. The longest known sequence is kept as `prefix` and written only when
  // the next index no longer extends it. Indexes 1, 1, 1 give the codes 256, 1, 258, 257: the pair
  // becomes code 258 after the first 1 is written, and is used at once.
  void Write(const std::vector<uint8_t>& indexes) {
    out += char(8);  // bits of an index
    Start();
    int prefix = indexes[0];
    for (size_t i = 1; i < indexes.size(); ++i) {
      // A 0 can mean "none" because new codes start at 258.
      int& next = table[size_t(prefix)][indexes[i]];
      if (next) {
        prefix = next;
        continue;
      }
      Put(prefix);
      if (table.size() < 4096) {
        next = int(table.size());
        // Code 512 is the first that needs 10 bits, so the width grows as soon as it is assigned.
        // The limit of 4096 entries keeps codes within 12 bits.
        if (next == 1 << width) ++width;
        table.emplace_back();
      } else {
        // A full table is started afresh, and the reader is told so by the clear code.
        Start();
      }
      prefix = indexes[i];
    }
    Put(prefix);
    Put(endCode);
    if (usedBits) block += char(bits);
    Flush();
    out += char(0);
  }

 private:
  static constexpr int clearCode = 256, endCode = 257;

  void Start() {
    // Has to come before the width is reset, since the reader still expects this code at the old
    // width.
    Put(clearCode);
    table.assign(258, {});
    table.reserve(4096);
    width = 9;
  }

  // Codes are packed from the lowest bit up. At most 7 bits remain between calls, so with a 12-bit
  // code `bits` holds no more than 19.
  void Put(int code) {
    bits |= uint32_t(code) << usedBits;
    usedBits += width;
    for (; usedBits >= 8; usedBits -= 8, bits >>= 8) {
      block += char(bits);
      if (block.size() == 255) Flush();
    }
  }

  void Flush() {
    if (block.isEmpty()) return;
    // The length takes one byte, hence the limit of 255. An empty block is never written here,
    // because a length of 0 ends the image data.
    out += char(block.size());
    out += block;
    block.clear();
  }

  QByteArray& out;
  QByteArray block;
  std::vector<std::array<int, 256>> table;  // by code and next index, the longer code; 0 none
  int width = 9, usedBits = 0;
  uint32_t bits = 0;
};

// Low byte first: 300 becomes 44, 1.
void AppendWord(QByteArray& out, int value) {
  out += char(value);
  out += char(value >> 8);
}

}  // namespace

QByteArray GifBytes(const QImage& source) {
  // The format stores width and height in 16 bits each. A picture that is not null has at least
  // one pixel, which LzwWriter relies on.
  if (source.isNull() || source.width() > 0xFFFF || source.height() > 0xFFFF) return {};
  // The scan lines are read as QRgb, which needs 32 bits per pixel; transparency is lost.
  const QImage picture = source.convertToFormat(QImage::Format_RGB32);
  std::vector<QRgb> colours;
  std::vector<uint8_t> indexes;
  indexes.reserve(size_t(picture.width()) * size_t(picture.height()));
  if (!ExactIndexes(picture, colours, indexes)) {
    Palette palette = MedianCut(picture);
    colours = std::move(palette.colours);
    indexes.clear();
    for (int y = 0; y < picture.height(); ++y) {
      const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
      for (int x = 0; x < picture.width(); ++x) indexes.push_back(palette.ofBin[size_t(Bin(line[x]))]);
    }
  }

  QByteArray out = "GIF89a";
  AppendWord(out, picture.width());
  AppendWord(out, picture.height());
  out += char(0xF7);  // a table of 256 colours
  AppendWord(out, 0);
  // The header promises 256 entries, so a shorter list is filled up with black.
  colours.resize(256);
  for (const QRgb colour : colours) {
    out += char(qRed(colour));
    out += char(qGreen(colour));
    out += char(qBlue(colour));
  }
  out += ',';
  AppendWord(out, 0);
  AppendWord(out, 0);
  AppendWord(out, picture.width());
  AppendWord(out, picture.height());
  out += char(0);
  LzwWriter(out).Write(indexes);
  out += ';';
  return out;
}

}  // namespace app
