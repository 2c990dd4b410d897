#include "app/services/pictures/pictures.h"

#include <QBuffer>
#include <QImageWriter>
#include <QPainter>

#include "app/services/pictures/gif.h"
#include "platform/files.h"

namespace app {

static const QString source = QStringLiteral("PicSave");

// On white, where it is transparent.
static QImage Opaque(const QImage& picture) {
  if (!picture.hasAlphaChannel()) return picture;
  QImage opaque(picture.size(), QImage::Format_RGB32);
  opaque.fill(Qt::white);
  QPainter(&opaque).drawImage(QRect(QPoint(), picture.size()), picture);
  return opaque;
}

void PicSave::mySavePicture(const QImage& picture, const QString& filename, int JpegQualityPct) const {
  const QString name = filename.toLower();
  const QByteArray format = name.endsWith("bmp")                             ? "bmp"
                            : name.endsWith("jpg") || name.endsWith(".jpeg") ? "jpg"
                            : name.endsWith("png")                           ? "png"
                                                                             : "gif";
  if (picture.isNull() || (format != "bmp" && (JpegQualityPct < 1 || JpegQualityPct > 100))) {
    throw Error{5, "Invalid procedure call or argument", source};
  }

  QByteArray bytes;
  if (format == "gif") {
    bytes = GifBytes(Opaque(picture));
    if (bytes.isEmpty()) throw Error{int(0x80044858), "GdipSaveImageToStream error 2", source};
  } else {
    QBuffer buffer(&bytes);
    QImageWriter writer(&buffer, format);
    if (format == "jpg") writer.setQuality(JpegQualityPct);
    if (!writer.write(format == "png" ? picture : Opaque(picture))) {
      throw Error{int(0x80044858), "GdipSaveImageToStream error " + QString::number(writer.error()), source};
    }
  }
  QString reason;
  if (!platform::WriteFile(filename, bytes, &reason)) {
    throw Error{int(0x80044850), "SHCreateStreamOnFile error " + reason, source};
  }
}

}  // namespace app
