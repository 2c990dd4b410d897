#include "app/services/windows/frm_language.h"

#include <QDir>

#include "app/services/hooks.h"
#include "app/services/text/language.h"
#include "platform/places.h"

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
  for (const QString& folder : {DataFolder(), ProgramFolder()}) {
    for (const QString& file : QDir(folder).entryList({"*.lan"}, QDir::Files)) {
      const QString name = file.chopped(4);
      if (name.endsWith("-help", Qt::CaseInsensitive) || cmbIdioma->findText(name, Qt::MatchFixedString) >= 0) continue;
      cmbIdioma->addItem(name);
      if (name.toLower() == "english") cmbIdioma->setCurrentIndex(cmbIdioma->count() - 1);
    }
  }
}

void frmLanguage::Choose() {
  LanguageSettings.name = cmbIdioma->currentText().trimmed();
  hooks::SaveAllSettings();
  close();
}

}  // namespace app
