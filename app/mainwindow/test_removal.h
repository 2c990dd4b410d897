#pragma once

namespace app {

class frmMain;

// Takes tests out of the program; their files stay. Each asks first about tests that are not saved.
void RemoveSelectedTest(frmMain& window);
void RemoveHiddenTests(frmMain& window);
void RemoveAllTests(frmMain& window);

}  // namespace app
