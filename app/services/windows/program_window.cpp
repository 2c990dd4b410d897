#include "app/services/windows/program_window.h"

#include "app/services/hooks.h"
#include "app/services/windows/translation.h"
#include "app/services/windows/window_placement.h"
#include "platform/forms/mnemonics.h"

namespace app {

ProgramWindow::ProgramWindow(const QString& name, const QString& caption, const platform::Tag& tag, int traits,
                             platform::Border border)
    : Form(name, caption, tag, border), windowTraits(traits) {
  platform::KeepControlMnemonics(this);
  if (HasTrait(Placed)) connect(this, &Form::Unloaded, this, [this] { SaveWindowPlacement(this); });
  if (!HasTrait(NumericKeys)) return;
  connect(this, &Form::CharacterComes, this, [this](int& character) {
    // In a memo both are text; in a table's cell Enter is the editor's.
    QWidget* field = focusWidget();
    if (qobject_cast<QPlainTextEdit*>(field)) return;
    const QWidget* container = field ? field->parentWidget() : nullptr;
    const bool inCell = container && qobject_cast<platform::FlexGrid*>(container->parentWidget());
    const auto* line = qobject_cast<QLineEdit*>(field);
    const bool isNumber = inCell || (line && line->alignment() & Qt::AlignRight);
    if (character == platform::keys::Enter ? !inCell : isNumber) NumericKeyFilter(character);
  });
}

void ProgramWindow::BeforeLoad() {
  if (HasTrait(Translated)) TranslateForm(this, HasTrait(KeepsFontSizes));
  if (HasTrait(Placed)) wasPlaced = RestoreWindowPlacement(this);
}

void ProgramWindow::AfterKeyDown(int& key, int shift) {
  using namespace platform::keys;
  const QPointer<Form> self = this;
  // They move the slider, and not the bench's target as well.
  const bool isOfSlider = (key == PageUp || key == PageDown) && qobject_cast<QAbstractSlider*>(focusWidget());
  const bool choosesMode = key >= F6 && key <= F9 && shift == 0;  // the brake's, whatever window has come up
  const bool closes = key == Escape && HasTrait(EscCloses);
  if (closes && !ClickButtonFor(key)) close();
  if (self && (choosesMode || (HasTrait(BenchKeys) && !isOfSlider))) hooks::HandleRemoteKey(key, shift);
  if (closes) key = 0;
}

}  // namespace app
