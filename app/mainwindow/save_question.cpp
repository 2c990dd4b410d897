#include "app/mainwindow/save_question.h"

#include "app/mainwindow/test_grid.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/test_fields.h"

namespace app {

static bool HasChanged(int test) {
  return !Tests.Text(test, column::Mark).isEmpty();
}

int AskSaveChangedTests(int selected) {
  int changed = 0;
  for (int test = 0; selected < 0 && test < Tests.Count(); ++test) changed += HasChanged(test);

  int answer = frmMyMsgbox::Yes;
  bool allSaved = true;
  const int end = selected < 0 ? Tests.Count() : std::min(selected + 1, Tests.Count());
  for (int test = std::max(selected, 0); test < end; ++test) {
    if (!HasChanged(test) || (selected <= -2 && IsOnChart(test))) continue;
    if (answer != frmMyMsgbox::YesToAll && answer != frmMyMsgbox::NoToAll) {
      frmMyMsgbox question;
      question.message = QString(LangText(texts::AskToSaveTest)).replace('%', Tests.Text(test, column::Name));
      question.show_yes_to_all = question.show_no_to_all = changed > 1;
      question.ShowModal();
      answer = question.result;
    }
    if (answer == frmMyMsgbox::Cancel) return answer;
    const bool save = answer == frmMyMsgbox::Yes || answer == frmMyMsgbox::YesToAll;
    if (save && !SaveTest(test)) allSaved = false;
  }
  return allSaved ? answer : int(frmMyMsgbox::Cancel);
}

}  // namespace app
