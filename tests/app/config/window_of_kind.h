#pragma once

#include "platform/forms/form.h"

// In place of a window above: open, and of that kind, and nothing else.
template <class Kind>
struct WindowOfKind : platform::Form, Kind {
  WindowOfKind() : Form("frmStandIn") { EnsureLoaded(); }
};
