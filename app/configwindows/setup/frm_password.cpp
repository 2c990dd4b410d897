/*
 * Asks for a password and leaves the access level it earned in result, which the opener reads once
 * the window has closed. The opener has to fill pwd before OK is pressed, because Check compares
 * the typed text with it and then with the stored service code. A match goes through Grant, which
 * closes the window; a miss goes to Lock, and tmrWait undoes that after 5 seconds.
 */
#include "app/configwindows/setup/frm_password.h"

#include "platform/settings_store.h"

namespace app {

using namespace platform;

QString ServiceCode() {
  return Settings().Get(settingsOwner, "enables", "ServiceCode");
}

void ServiceCode(const QString& record) {
  Settings().Set(settingsOwner, "enables", "ServiceCode", record);
}

frmPassword::frmPassword() : ProgramWindow("frmPassword", "Password", {}, Translated | EscCloses, Border::Fixed) {
  Content(Column{
      Row{Image("picLock", "lock", 32, 32), "The set-up of this bench is guarded by a password."},
      Fields{{"Password", txtPassword = Text("txtPassword", Chars{28})}},
      lblWrong = Label("lblWrong", " ", Fore{colours::warning}),
      ButtonRow{Button("cmdUser", "&User", Tip{"Go on without the password: language, units and display only"},
                       [this] { Grant(Config.UserLevel); }),
                cmdAceptar = Button("cmdAceptar", "OK", 79, Confirms, [this] { Check(); }),
                Button("cmdCancel", "Cancel", Cancels, [this] { close(); })},
  });
  txtPassword->setEchoMode(QLineEdit::Password);
}

// The refusal is set beforehand, so closing with Cancel or Esc, which never passes through Grant,
// counts as refused.
void frmPassword::Load() {
  result = ACCESS_REFUSED;
  txtPassword->setFocus();
}

void frmPassword::Check() {
  const QString typed = txtPassword->text();
  txtPassword->clear();
  // The configuration password is tried first: if both records match the same text, the level is
  // ACCESS_TECHNICIAN.
  if (PasswordMatches(typed, pwd)) return Grant(ACCESS_TECHNICIAN);
  if (PasswordMatches(typed, ServiceCode())) return Grant(ACCESS_SERVICE);
  Lock(true);
}

void frmPassword::Grant(int level) {
  result = level;
  close();
}

void frmPassword::Lock(bool locked) {
  locked ? tmrWait.start() : tmrWait.stop();
  BackColour(this, locked ? colours::paleWarning : windowColour);
  lblWrong->setText(locked ? "Wrong password. You can try again in 5 seconds." : " ");
  txtPassword->setEnabled(!locked);
  cmdAceptar->setEnabled(!locked);
  // A disabled field loses the focus, so it is given back for the next try.
  if (!locked) txtPassword->setFocus();
}

}  // namespace app
