/*
 * Encodes generated pictures with GifBytes and PicSave and reads them back through Qt, so a result
 * is judged by a second reader. The Gif tests stay in memory, while the PicSave tests write into a
 * temporary folder that is removed at their end. Failures are told apart by the number in the
 * thrown Error.
 */
#include "app/services/pictures/pictures.h"

#include <gtest/gtest.h>

#include <QImageReader>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include "app/services/pictures/gif.h"
#include "platform/files.h"

using namespace app;

namespace {

// The seed is fixed, so equal arguments give the same picture on each run. colours must be at
// least 1 and is an upper limit, as a small picture may not use each palette entry.
QImage Noise(int width, int height, int colours) {
  QRandomGenerator random(7);
  std::vector<QRgb> palette;
  for (int i = 0; i < colours; ++i) palette.push_back(random.generate() | 0xFF000000);
  QImage picture(width, height, QImage::Format_RGB32);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) picture.setPixel(x, y, palette[random.bounded(colours)]);
  }
  return picture;
}

TEST(Gif, KeepsUpTo256ColoursExactly) {
  // Noise fills the code table several times over; one colour makes the longest codes.
  for (const QImage& picture : {Noise(300, 200, 256), Noise(1, 1, 1), Noise(800, 300, 1), Noise(64, 64, 2)}) {
    // QImage finds pictures of different pixel formats unequal, so the result is brought to the
    // format of Noise first.
    const QImage read = QImage::fromData(GifBytes(picture), "gif").convertToFormat(QImage::Format_RGB32);
    ASSERT_FALSE(read.isNull());
    EXPECT_EQ(read, picture);
  }
}

TEST(Gif, ComesCloseToManyColours) {
  QImage picture(256, 256, QImage::Format_RGB32);
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) picture.setPixel(x, y, qRgb(x, y, 128));
  }
  const QImage read = QImage::fromData(GifBytes(picture), "gif").convertToFormat(QImage::Format_RGB32);
  ASSERT_EQ(read.size(), picture.size());
  int worst = 0;
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      const QRgb colour = read.pixel(x, y);
      worst =
          std::max({worst, std::abs(qRed(colour) - x), std::abs(qGreen(colour) - y), std::abs(qBlue(colour) - 128)});
    }
  }
  // The picture has 65536 different colours and a GIF table holds at most 256, so some error is
  // unavoidable. The limit is for the worst single channel, not an average.
  EXPECT_LE(worst, 16);
}

TEST(PicSave, TheEndingDecidesTheFormat) {
  const QTemporaryDir folder;
  const QImage picture = Noise(40, 30, 9);
  const std::pair<const char*, const char*> cases[] = {{"a.JPG", "jpeg"}, {"a.jpeg", "jpeg"}, {"a.png", "png"},
                                                       {"a.bmp", "bmp"},  {"a.gif", "gif"},   {"a.tif", "gif"}};
  for (const auto& [name, format] : cases) {
    const QString path = folder.filePath(name);
    PicSave().mySavePicture(picture, path, 70);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(QImageReader::imageFormat(&file), format) << name;
  }
  // a.JPG still holds this picture at quality 70, so the larger file shows that the quality
  // reaches the encoder.
  PicSave().mySavePicture(picture, folder.filePath("fine.jpg"), 100);
  EXPECT_GT(QFileInfo(folder.filePath("fine.jpg")).size(), QFileInfo(folder.filePath("a.JPG")).size());
}

TEST(PicSave, AFailureKeepsTheEarlierPicture) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("a.png");
  platform::WriteFile(path, "earlier");
  const auto number = [&](const QImage& picture, const QString& name, int quality) {
    try {
      PicSave().mySavePicture(picture, name, quality);
    } catch (const Error& error) {
      EXPECT_EQ(error.source, "PicSave");
      return error.number;
    }
    return 0;
  };
  EXPECT_EQ(number(QImage(), path, 70), 5);
  EXPECT_EQ(number(Noise(4, 4, 2), path, 0), 5);
  EXPECT_EQ(number(Noise(4, 4, 2), path, 101), 5);
  EXPECT_EQ(number(Noise(4, 4, 2), folder.filePath("missing/a.png"), 70), int(0x80044850));
  // GIF keeps the width in 16 bits: 65535 is the limit and 70000 is past it.
  EXPECT_EQ(number(Noise(70000, 1, 2), folder.filePath("a.gif"), 70), int(0x80044858));
  EXPECT_EQ(platform::ReadFile(path), "earlier");
  // The quality that was refused for a.png is accepted for a BMP.
  EXPECT_EQ(number(Noise(4, 4, 2), folder.filePath("a.bmp"), 0), 0);
}

}  // namespace
