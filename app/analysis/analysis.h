#pragma once

// Working with tests: their properties and comments, averages, filters, comparisons, and the live tables.
#include "app/analysis/averaged_test.h"
#include "app/analysis/frm_comment.h"
#include "app/analysis/grd_prop.h"
#include "app/analysis/hooks.h"
#include "app/analysis/test_properties.h"

namespace app {

// Each opens the window of its name, which stays open beside the others.
void ShowTestProperties();
void ShowAverageTests();  // says so when there are fewer than two tests
void ShowAverageRanges();
void ShowTools();
void ShowGraphXY();
void ShowRealTime();  // its table follows UnitWindow::ChannelListChanged
void ShowCompareChTests();
void ShowTQpeak();

// Before the settings are saved for the last time.
void CloseTestProperties();
void CloseTools();

}  // namespace app
