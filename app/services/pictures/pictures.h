#pragma once

#include <QImage>
#include <QPixmap>
#include <QString>

#include "app/services/failures.h"

namespace app {

// Saves pictures; the ending of the file name decides the format: bmp, jpg or jpeg, png, and GIF for all others.
struct PicSave {
  // The quality, 1 to 100, counts for JPEG and is checked for all but bitmaps. Throws Error; an earlier file of that
  // name is replaced only by a complete one.
  void mySavePicture(const QImage& picture, const QString& filename, int JpegQualityPct) const;
  void mySavePicture(const QPixmap& picture, const QString& filename, int JpegQualityPct) const {
    mySavePicture(picture.toImage(), filename, JpegQualityPct);
  }
};

}  // namespace app
