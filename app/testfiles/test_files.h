#pragma once

#include <QString>

namespace app {

// Writes a test to its file; below 0 stands for test 0. False when the operator or an error, which is shown, kept it
// from being written: the test then keeps its mark.
bool SaveTest(int test);
// After a change, when that is automatic: what the operator declined once under this name is not asked again.
void SaveTestByItself(int test);
// The same under the path that the operator chose in a dialog which asks before it replaces a file.
bool SaveTestAs(int test, const QString& path);

// Reads a file into a new test 0; a bare name lies in TestFolder. False when there is none. Other files than those of
// tests are passed over in silence.
bool LoadTestFile(const QString& path);

void CheckAuxTorqueData(int test);  // adds the second torque to a test of an older program

}  // namespace app
