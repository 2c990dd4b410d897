#pragma once

#include "platform/forms/surface.h"

// The GPS track of a test. It is drawn once, into the hidden `back`; `track` shows that with the vehicle on it.
namespace app {

void DrawGpsTrack(int test, platform::PictureBox* track, platform::PictureBox* back);  // hides it when there is none
void DrawGpsPosition(platform::PictureBox* track, platform::PictureBox* back, int test, int sample);

}  // namespace app
