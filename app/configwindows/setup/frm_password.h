#pragma once

#include "app/config/config.h"

namespace app {

enum AccessLevel : int { ACCESS_REFUSED = -1, ACCESS_OPERATOR, ACCESS_ADVANCED, ACCESS_TECHNICIAN, ACCESS_SERVICE };

// While no password is set every level does, so that nobody locks himself out.
inline bool OpensEverything(int level) {
  return level >= ACCESS_TECHNICIAN || Config.ConfigurationPassword.isEmpty();
}

// A second password for the service, protected like the first; empty when there is none. No file ever holds it.
QString ServiceCode();
void ServiceCode(const QString& record);

class frmPassword : public ProgramWindow {
 public:
  frmPassword();
  void Load() override;

  QString pwd;  // the record of the configuration password
  int32_t result = ACCESS_REFUSED;

 private:
  void Check();
  void Grant(int level);
  void Lock(bool locked);

  QLineEdit* txtPassword;
  QLabel* lblWrong;
  QPushButton* cmdAceptar;
  platform::Timer tmrWait{this, 5000, [this] { Lock(false); }};
};

}  // namespace app
