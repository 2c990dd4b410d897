/*
 * Hands two functions of this area to hooks, through which code can call them without including
 * it.
 */
#include "app/testfiles/hooks.h"

#include "app/channels/channels.h"
#include "app/services/services.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_processing.h"

namespace app {

void ConnectTestFiles() {
  hooks::NameNextTest = NameNextTest;
  hooks::ApplyAwdLinkCorrection = ApplyAwdLinkCorrection;
}

}  // namespace app
