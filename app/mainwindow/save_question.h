#pragma once

namespace app {

// Asks about tests that are not in their files as they are, and saves those that the operator wants saved: one test,
// all of them with -1, with -2 those that the chart hides. Answers the last answer of frmMyMsgbox; Cancel also when a
// test that was to be saved was not.
int AskSaveChangedTests(int test);

}  // namespace app
