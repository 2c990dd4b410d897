#pragma once

// A test run, from the operator's Start to the finished test: its states, the recording, the start lights, the results,
// the remote console, and the bench left safe.
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/results_popup.h"
#include "app/runcontrol/run_state.h"
#include "app/runcontrol/synthetic_tests.h"
