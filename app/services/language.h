#pragma once

#include <QString>

namespace app {

// The text of the current language by its number, 0 to 900; every other number gives an empty one.
QString& LangText(int entry);

}  // namespace app
