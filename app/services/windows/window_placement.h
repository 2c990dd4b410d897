#pragma once

#include <QTabWidget>
#include <cstdint>

#include "platform/forms/form.h"

// Where each window was and which tab it showed. These records belong to one installation: they never travel in a
// settings file.
namespace app {

struct ScreenBounds {
  int32_t monitors, left, top, width, height;  // of all monitors together, in twips
};
extern ScreenBounds VirtualScreenBounds;
void ReadVirtualScreenBounds();

// True when a stored placement was applied. The window stays within reach whatever screens there are now; one that the
// user can not resize keeps its size. The suffix tells apart the modes of one window.
bool RestoreWindowPlacement(platform::Form* window, const QString& suffix = {});
void SaveWindowPlacement(platform::Form* window, const QString& suffix = {});  // nothing while it is minimised

void RestoreTab(platform::Form* window, QTabWidget* tabs);
void SaveTab(platform::Form* window, QTabWidget* tabs);

}  // namespace app
