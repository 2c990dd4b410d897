/*
 * Fills an information window as it loads: the logo, the program's file name with its version, and
 * the distributor from the settings. The two distributor labels start hidden and appear together
 * if that setting has a value.
 */
#include "app/services/windows/frm_about.h"

#include <QFileInfo>

#include "app/services/settings/settings.h"
#include "app/services/startup.h"

namespace app {

using namespace platform;

frmAbout::frmAbout() : ProgramWindow("frmAbout", "About", 189, Translated | EscCloses, Border::Fixed) {
  Content(Column{
      Picture1 = Picture("Picture1", Width{380}, Height{90}),
      Frame1 = Frame("Frame1", "",
                     Column{
                         lblVERSION = Label("lblVERSION", "", Bold),
                         Label("lblCredits", "", 83, Wrapped, Width{350}),
                         lblDistributor[0] = Label("lblDistributor(0)", "Authorized distributor:", Hidden),
                         lblDistributor[1] = Label("lblDistributor(1)", "", Hidden, Bold),
                     }),
      ButtonRow{Button("cmdAceptar", "&OK", 79, Confirms, [this] { close(); })},
  });
}

void frmAbout::Load() {
  Picture1->Picture(Icon("pictures/logo").pixmap(QSize(345, 80), devicePixelRatioF()));
  // Runs after the standard logo is set, so that a picture it puts into the box is not
  // overwritten.
  LoadBrandLogo(*Picture1);
  // completeBaseName cuts just the last suffix: a program file tool.v2.exe gives "tool.v2".
  Frame1->setTitle(QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName() + " Ver " + VersionString());
  lblVERSION->setText("VERSION " + ProgramVersion);
  lblDistributor[1]->setText(Settings().Get("qv1", "main", "distribuidor"));
  for (QLabel* label : lblDistributor) label->setVisible(!lblDistributor[1]->text().isEmpty());
}

}  // namespace app
