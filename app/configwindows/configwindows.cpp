#include "app/configwindows/configwindows.h"

#include "app/configwindows/channels/frm_add_channel.h"
#include "app/configwindows/channels/frm_channel_conf.h"
#include "app/configwindows/setup/frm_configuration.h"
#include "app/configwindows/setup/frm_password.h"
#include "app/configwindows/unit/frm_auto_comms.h"
#include "app/configwindows/unit/frm_ethernet_config.h"
#include "app/configwindows/unit/frm_pid_configuration.h"

// The modal windows are local variables: their handlers wait for the unit, and they may be closed meanwhile.
namespace app {

int AskConfigurationPassword() {
  if (OpensEverything(Config.UserLevel)) return Config.UserLevel;
  frmPassword window;
  window.pwd = Config.ConfigurationPassword;
  window.ShowModal();
  return window.result;
}

void ShowConfiguration(int level) {
  Quietly([level] {
    frmConfiguration window;
    window.level = level;
    window.ShowModal();
  });
}

void CloseConfiguration() {
  CloseQuietly<frmConfiguration>();
}

void ShowPIDConfiguration() {
  ShowFormSafe<frmPIDConfiguration>();
}

bool AskForFullAccess() {
  return OpensEverything(AskConfigurationPassword());
}

void AskForPIDConfiguration() {
  if (AskForFullAccess()) ShowPIDConfiguration();
}

UnitWindow* OpenPIDConfiguration() {
  return OpenWindow<frmPIDConfiguration>();
}

void SearchUnit() {
  Quietly([] { frmAutoComms().ShowModal(); });
  if (EngineControl) hooks::UpdateCOM0caption();
}

void ShowEthernetConfig() {
  ShowFormSafe<frmEthernetConfig>();
}

void ShowChannelConfiguration() {
  Quietly([] { frmChannelConf().ShowModal(); });
}

void ShowAddChannel() {
  if (HasTests() && EngineControl->TestSelCUR() >= 0) ShowFormSafe<frmAddChannel>();
}

}  // namespace app
