#pragma once

#include "platform/forms/controls.h"

namespace app {

// The menu of the test list's headings, "pmColumnTitle": every column that has a caption, to show or hide it. Made
// anew for each use; the list owns it.
QMenu* BuildColumnMenus(platform::FlexGrid* grd);

}  // namespace app
