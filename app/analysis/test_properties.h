#pragma once

#include "app/testfiles/testfiles.h"

// Corrections of a stored test. Each marks it as edited, calculates and shows it anew, and saves it when that is
// automatic. Nothing happens for a test that is gone or still being recorded.
namespace app {

bool CanEdit(TestId id, int column);
bool HoldsNumbers(int column);                                    // their decimal comma becomes a point
void StoreProperty(TestId id, int column, const QString& typed);  // limits what it cannot be
void TakeRatioFromHistogram(TestId id);                           // says so when the test has none

}  // namespace app
