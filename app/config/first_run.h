#pragma once

namespace app {

// Takes over what "installation.ini" presets, as long as no language is chosen: a settings file of the installer.
void ReadInstallationPreset();

}  // namespace app
