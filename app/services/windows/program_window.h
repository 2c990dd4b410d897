#pragma once

#include "platform/forms/controls.h"

namespace app {

// What a window may leave to its base; joined with |.
enum WindowTrait : int {
  PlainWindow = 0,
  Translated = 1,          // TranslateForm, before Load
  KeepsFontSizes = 2 | 1,  // translated, but a control with a FontSize keeps it
  Placed = 4,              // opens where it was closed: restored before Load, saved after Unload
  BenchKeys = 8,           // all keys of the bench work in it; those of the brake's mode do in every window
  NumericKeys = 16,        // "," types "." in numbers, which stand on the right; Enter goes to the next control
  EscCloses = 32,          // by the button that Closes, if it has one
};

// The base of the program's windows:
//   frmRatio::frmRatio() : ProgramWindow("frmRatio", "Ratio", 139, Translated | Placed | EscCloses) { Content(...); }
// Load, KeyDown and the other steps stay the window's own, and call nothing of the base. KeyDown sees a key first, and
// keeps it from the traits by setting it to 0. In every window a text is selected when its field gets the focus.
class ProgramWindow : public platform::Form {
 public:
  ProgramWindow(const QString& name, const QString& caption, const platform::Tag& tag, int traits,
                platform::Border border = platform::Border::Sizable);

 protected:
  bool WasPlaced() const { return wasPlaced; }  // a stored placement was applied

 private:
  void BeforeLoad() final;
  void AfterKeyDown(int& key, int shift) final;
  bool HasTrait(WindowTrait trait) const { return (windowTraits & trait) == trait; }

  int windowTraits;
  bool wasPlaced = false;
};

}  // namespace app
