#include "app/testfiles/above_test_files.h"

#include "app/channels/channels.h"
#include "app/testfiles/test_processing.h"

namespace app {

TestFilesNeed AboveTestFiles;

void ConnectTestFiles() {
  AboveChannels.ApplyAwdLinkCorrection = ApplyAwdLinkCorrection;
}

}  // namespace app
