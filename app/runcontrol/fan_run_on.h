#pragma once

// The fan cools the vehicle for some time after its run, where the sequencer's settings stop it then.
namespace app {

void LetFanRunOn();    // the vehicle is slow
void CheckFanRunOn();  // on every tick of tmrRun: stops the fan when its time is over

}  // namespace app
