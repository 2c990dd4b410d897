#include "app/reports/preview/email_panel.h"

#include "app/config/config.h"
#include "app/reports/export/mail.h"

namespace app {

using namespace platform;

EmailPanel::EmailPanel(QWidget* window, std::function<QImage()> page) : QFrame(window), page(std::move(page)) {
  const auto add = [this] {
    const QString address = cmbEmail->currentText();
    cmbEmail->addItem(address);
    cmbEmail->setCurrentIndex(cmbEmail->count() - 1);
    SaveEmailList(cmbEmail);
  };
  Named(this, "fraEmail", Hidden,
        Column{Label("lblEmailTitle", "Please enter Customer's email", Bold),
               lblEmailTest = Label("lblEmailTest", {}, Wrapped),
               Row{cmbEmail = Combo("cmbEmail", Editable, Chars{40}),
                   Button("cmdAddEmail", "+", Tip{"Add the address to the list"}, add),
                   Button("cmdRemoveEmail", "-", Tip{"Remove the address from the list"}, [this] { Remove(); })},
               ButtonRow{Button("cmdSendEmail", "SEND", Confirms, [this] { Send(); }),
                         Button("cmdEmailClose", "X", Tip{"Close (Esc)"}, [this] { hide(); })}});
  setFrameShape(QFrame::Box);
  layout()->setContentsMargins(window->layout()->contentsMargins() + 12);
  lblEmailTest->setTextFormat(Qt::PlainText);
  cmbEmail->setInsertPolicy(QComboBox::NoInsert);
}

void EmailPanel::Open() {
  const QPointer<QWidget> self = this;
  test = Tests.Id(EngineControl->TestSelCUR());
  if (test == TestId::None) return ShowMessage("Please select the test whose customer gets the report.");
  LoadEmailList(cmbEmail);
  AskOperatorsEmail();
  if (!self) return;
  lblEmailTest->setText(LangText(texts::Test) + Tests.Text(Tests.IndexOf(test), column::Name));
  const QString address = Tests.Text(Tests.IndexOf(test), column::Email);
  cmbEmail->setCurrentIndex(cmbEmail->findText(address));
  cmbEmail->setEditText(address);
  BackColour(this, 0xC0FFC0);
  adjustSize();
  move(parentWidget()->rect().center() - rect().center());
  show();
  raise();
  cmbEmail->setFocus();
}

void EmailPanel::Remove() {
  const int chosen = cmbEmail->currentIndex();
  if (chosen < 0 || cmbEmail->itemText(chosen) != cmbEmail->currentText()) return;
  cmbEmail->removeItem(chosen);
  cmbEmail->setCurrentIndex(std::min(chosen, cmbEmail->count() - 1));
  SaveEmailList(cmbEmail);
}

void EmailPanel::Send() {
  hide();
  const QString address = cmbEmail->currentText().trimmed();
  if (!address.isEmpty()) SendReport(test, address, page());
}

}  // namespace app
