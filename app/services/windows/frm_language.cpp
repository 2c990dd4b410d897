/*
 * Offers the known languages in a list, with English preselected, and saves the chosen name
 * together with the other settings before it closes.
 */
#include "app/services/windows/frm_language.h"

#include "app/services/hooks.h"
#include "app/services/text/language.h"

namespace app {

using namespace platform;

frmLanguage::frmLanguage() : ProgramWindow("frmLanguage", "Torvane", {}, PlainWindow, Border::Fixed) {
  Content(Column{
      Image("picLogo", "pictures/logo", 276, 64),
      Label("lblWelcome", "This is the first time you execute Torvane, please choose your Language", Wrapped),
      Row{cmbIdioma = Combo("cmbIdioma", Width{180}), Spring,
          cmdAceptar = Button("cmdAceptar", "Ok", Confirms, [this] { Choose(); })},
  });
}

void frmLanguage::Load() {
  cmbIdioma->addItems(LanguageNames());
  // The match ignores case; if it finds nothing, the index is -1 and no entry is selected.
  cmbIdioma->setCurrentIndex(cmbIdioma->findText("English", Qt::MatchFixedString));
}

void frmLanguage::Choose() {
  LanguageSettings.name = cmbIdioma->currentText().trimmed();
  hooks::SaveAllSettings();
  close();
}

}  // namespace app
