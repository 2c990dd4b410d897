#pragma once

#include <QApplication>
#include <memory>

namespace platform {

// The application object, with the common looks. On a very large screen that nobody has scaled, all grows together.
std::unique_ptr<QApplication> NewApplication(int& argc, char** argv);

// How many of its pixels make one of ours, on a screen of this size: whole ones, so that lines stay sharp.
int ScaleForScreen(QSize pixels);

}  // namespace platform
