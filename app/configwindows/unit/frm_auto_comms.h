#pragma once

#include "app/config/config.h"
#include "app/configwindows/unit/unit_search.h"

namespace app {

// Looks for the unit on all links, and closes soon after it has found it.
class frmAutoComms : public ProgramWindow, public UnitSearchWindow {
 public:
  frmAutoComms();
  void Load() override;
  void Unload() override;

 private:
  void StoreChoices();
  void StartUnitSearch();
  void ShowSearch();

  QCheckBox *chkNotCOM, *chkNoNetwork;
  QListWidget* lstCOM;
  QLabel *lblstatus, *lblHint;
  UnitSearch search{[this] { ShowSearch(); }};
  platform::Timer Timer1{this, 3000, [this] { close(); }};
};

}  // namespace app
