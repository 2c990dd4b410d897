#pragma once

#include "app/config/config.h"

namespace app {

// The network settings of the unit itself. It applies each one as it comes.
class frmEthernetConfig : public ProgramWindow, public UnitWindow {
 public:
  frmEthernetConfig();
  void Load() override { AskUnit(); }
  void UnitItemReceived(int item, const QString& data) override { actualizar(item, data); }
  void actualizar(int ext_key, const QString& data);

 private:
  void AskUnit();
  void Send(int item, QLineEdit* field, const char* rule);

  QCheckBox* chkDHCP;
  QLineEdit *txtPort, *txtIP, *txtMAC, *txtSerialNumber;
  QLabel* lblFault;
};

}  // namespace app
