#pragma once

#include <QString>

namespace platform {

// Starts a wave file and returns; a sound that still plays is stopped. Without the file, or where no player of the
// desktop can play it, the system beeps.
void PlaySound(const QString& path);
bool IsSoundPlaying();

}  // namespace platform
