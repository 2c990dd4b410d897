/*
 * Hands two functions of the test files to the hooks in Above and AboveChannels; ConnectTestFiles
 * must run before these are called.
 */
#include "app/testfiles/above_test_files.h"

#include "app/channels/channels.h"
#include "app/services/services.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_processing.h"

namespace app {

TestFilesNeed AboveTestFiles;

void ConnectTestFiles() {
  Above.NameNextTest = NameNextTest;
  AboveChannels.ApplyAwdLinkCorrection = ApplyAwdLinkCorrection;
}

}  // namespace app
