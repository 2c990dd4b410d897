#pragma once

// The tests that the program holds: their list, their files and names, what is worked out of them, and the count of all
// runs.
#include "app/testfiles/file_check.h"
#include "app/testfiles/hooks.h"
#include "app/testfiles/run_samples.h"
#include "app/testfiles/test_backups.h"
#include "app/testfiles/test_editing.h"
#include "app/testfiles/test_files.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_numbers.h"
#include "app/testfiles/test_processing.h"
#include "app/testfiles/test_records.h"
#include "app/testfiles/test_results.h"
#include "app/testfiles/usage_log.h"
