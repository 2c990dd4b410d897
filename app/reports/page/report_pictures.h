#pragma once

// The operator chooses a picture in place of the report's own. The first one that is replaced is kept.
namespace app {

void UploadLogo();
void UploadWatermark();

}  // namespace app
