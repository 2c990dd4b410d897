#include "platform/application.h"

#include <QScreen>
#include <vector>

#include "platform/forms/colours.h"

namespace platform {

int ScaleForScreen(QSize pixels) {
  const auto [shorter, longer] = std::minmax({pixels.width(), pixels.height()});
  return std::max(1, std::min(longer / 1920, shorter / 1000));
}

// Windows move between screens, so the smallest decides.
static int MissingScale() {
  if (qEnvironmentVariableIsSet("QT_SCALE_FACTOR") || qEnvironmentVariableIsSet("QT_SCREEN_SCALE_FACTORS")) return 1;
  int scale = 0;
  for (const QScreen* screen : QGuiApplication::screens()) {
    if (screen->devicePixelRatio() != 1) return 1;  // the desktop scales
    const int own = ScaleForScreen(screen->size());
    scale = scale ? std::min(scale, own) : own;
  }
  return scale;
}

std::unique_ptr<QApplication> NewApplication(int& argc, char** argv) {
  const std::vector<char*> arguments(argv, argv + argc);  // Qt takes its own out of them
  auto application = std::make_unique<QApplication>(argc, argv);
  // Only an application object knows the screens, and only a new one takes a scale.
  if (const int scale = MissingScale(); scale > 1) {
    application.reset();
    argc = int(std::copy(arguments.begin(), arguments.end(), argv) - argv);
    qputenv("QT_SCALE_FACTOR", QByteArray::number(scale));
    application = std::make_unique<QApplication>(argc, argv);
    qunsetenv("QT_SCALE_FACTOR");  // the programs that this one starts decide for themselves
  }
  ApplyLooks(*application);
  return application;
}

}  // namespace platform
