#pragma once

#include <QByteArray>
#include <QImage>

namespace app {

// A picture as a GIF file, with the 256 colours that suit it best; empty when it is larger than GIF allows.
QByteArray GifBytes(const QImage& picture);

}  // namespace app
