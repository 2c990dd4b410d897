#include "app/sequencer/sequencer.h"

#include "app/config/config.h"

namespace app {

void ConnectSequencer() {
  hooks::LoadAlarms = LoadAlarms;
  hooks::SaveAlarms = SaveAlarms;
}

}  // namespace app
