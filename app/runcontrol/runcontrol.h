#pragma once

// A test run, from the operator's Start to the finished test. `run_state` goes through its states, `recording` makes
// the test, `after_run` holds the vehicle until it is slow, `stop_keys` ends all of that, and `safe_bench` does so when
// the link or the program ends.
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/fan_run_on.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/results_popup.h"
#include "app/runcontrol/run_state.h"
#include "app/runcontrol/safe_bench.h"
#include "app/runcontrol/stop_keys.h"
#include "app/runcontrol/synthetic_tests.h"
#include "app/runcontrol/tell_after_run.h"
