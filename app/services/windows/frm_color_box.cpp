/*
 * Lets the user pick a colour in a modal window, either for a control, which is recoloured at once
 * with each pick, or as a number that PickColour returns. ApplyPickedColour handles both: it keeps
 * the latest pick in mycolor and passes it on to the control, if there is one. OK merely closes
 * the window, as the pick is applied by then.
 */
#include "app/services/windows/colour_chooser.h"
#include "app/services/windows/program_window.h"

namespace app {

using namespace platform;

namespace {

class frmColorBox final : public ProgramWindow, public ColourPicker {
 public:
  frmColorBox(int colour, QWidget* control)
      : ProgramWindow("frmColorBox", "Color", "*", EscCloses, Border::Fixed), mycolor(colour), ctl(control) {
    Content(Column{PickerControls(), ButtonRow{Button("cmdAceptar", "&OK", Confirms, [this] { close(); })}});
  }

  void Load() override {
    ShowPickerColour(*this, mycolor);
    ShowHexColour(mycolor);
  }

  void Unload() override { ReleaseColourChart(); }

  int mycolor;

 private:
  void ApplyPickedColour(int colour) override {
    BackColour(picSample, colour);
    ShowHexColour(colour);
    mycolor = colour;
    if (auto* grid = qobject_cast<FlexGrid*>(ctl)) {
      grid->CellBack(grid->Row(), grid->Col(), std::max(colour, 1));  // 0 is no colour there
    } else if (qobject_cast<QLabel*>(ctl)) {
      ForeColour(ctl, colour);
    } else if (ctl) {
      BackColour(ctl, colour);
    }
  }

  const QPointer<QWidget> ctl;  // its window may close meanwhile
};

}  // namespace

void PickControlColour(QWidget* control) {
  if (!control) return;
  const auto* grid = qobject_cast<FlexGrid*>(control);
  // Reads the same property that ApplyPickedColour writes: cell background, label text or plain
  // background.
  const int colour = grid                             ? grid->CellBack(grid->Row(), grid->Col())
                     : qobject_cast<QLabel*>(control) ? ForeColour(control)
                                                      : BackColour(control);
  frmColorBox(ColourNumber(Colour(colour)), control).ShowModal();
}

int PickColour(int colour) {
  // Keeps the lower 24 bits: 0x80FF0000 becomes 0xFF0000. Without a control a pick just changes
  // mycolor.
  frmColorBox window(colour & 0xFFFFFF, nullptr);
  window.ShowModal();
  return window.mycolor;
}

}  // namespace app
