/*
 * Shows the name, explanation and optional picture of one field in a modal window. ShowHelp sets
 * both numbers before ShowModal, because Load reads them to choose the text and the picture.
 */
#include "app/services/windows/frm_help.h"

#include "app/services/text/language.h"
#include "app/services/text/numbers.h"

namespace app {

using namespace platform;

frmHelp::frmHelp() : ProgramWindow("frmHelp", "Help", {}, EscCloses, Border::Fixed) {
  Content(Column{
      Row{Image("imgTip", "info", 24, 24), lblField = Label("lblField", "Field Name", Bold, FontSize{11})},
      Many(8,
           [this](int i) {
             // Names and files count from 1, the array from 0: i = 0 gives pictures/help1.
             return picHelp[i] =
                        Image(At("picHelp", i + 1), "pictures/help" + QString::number(i + 1), 420, 262, Hidden);
           }),
      lblHelp = Label("lblHelp", "Explanation", Wrapped, Width{420}),
      Gap(4),
      ButtonRow{Button("cmdAceptar", "Ok", Confirms, [this] { close(); })},
  });
}

void frmHelp::Load() {
  QString text = HelpText(help_num);
  // Takes the name off the front of text, so it must run before the rest goes into lblHelp.
  lblField->setText(PopToken(text, ';'));
  lblHelp->setText(text.replace("\\r", "\n"));
  if (pic_help >= 1 && pic_help <= int(picHelp.size())) picHelp[pic_help - 1]->show();
  const QRect screen = this->screen()->availableGeometry();
  // The picture must be shown by now: hidden widgets add nothing to sizeHint.
  move(screen.center() - QPoint(sizeHint().width(), sizeHint().height()) / 2);
  Topmost(true);
}

void ShowHelp(int textNumber, int picture) {
  frmHelp help;
  help.help_num = int16_t(textNumber);
  help.pic_help = int16_t(picture);
  help.ShowModal();
}

}  // namespace app
