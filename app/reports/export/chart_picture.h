#pragma once

#include <QImage>
#include <functional>

namespace app {

// Asks for the file, then for the picture. A failure is shown.
void SavePictureAs(const std::function<QImage()>& picture);

}  // namespace app
