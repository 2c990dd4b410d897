#pragma once

#include <QDateTime>
#include <QString>

namespace app {

// A new test 0 in the engine and in the list, which takes over what the bench is set to. The name may be the path of a
// file.
void AddTestToList(const QString& name);
void FillTestIdentification();  // vehicle and customer of the newest test, which is recorded from now on

void LockCorrections(int test);  // of one that has them in its samples, and can not be calculated anew

void RemoveTestFromList(int test);
void RemoveAllTests();
void SelectFirstTest();  // shows the newest test

// After a change of the filter settings. Each run may keep the low-pass filter that its length asked for.
void ApplyFiltersToTests(bool replacesLowPass = true);

// Gives the results in the list the colours of their curves, after a change of these. Each test may have one by its
// place, so whenever one comes or goes this is done already.
void UpdateTestColours();

QString DateTimeText(const QDateTime& moment);  // as the list shows it, with one blank

}  // namespace app
