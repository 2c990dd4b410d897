#pragma once

#include "app/services/services.h"

namespace app {

// Says why a file is not taken, and answers false.
inline bool RefuseFile(const QString& path, const QString& why, const QString& title = {}) {
  ShowMessage(path + "\n\n" + why + "\nNothing has been changed.", MessageIcon::Warning, title);
  return false;
}

}  // namespace app
