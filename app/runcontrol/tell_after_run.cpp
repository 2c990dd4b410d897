/*
 * Queues warnings without duplicates and shows them one after the other, looking again every 500
 * ms while a run or a question is in the way.
 */
#include "app/runcontrol/tell_after_run.h"

#include <QApplication>

#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

static QStringList untold;

static void TellWhenFree() {
  if (untold.isEmpty()) return;
  if (ProgramClosing) return LogFailure(std::exchange(untold, {}).join('\n'));
  if (RunHasBench() || QuestionOpen()) return platform::Timer::singleShot(500, qApp, TellWhenFree);
  ShowMessage(untold.first(), MessageIcon::Warning);
  // Removed only after the box: a text added meanwhile finds the list filled and starts no second
  // chain.
  untold.removeFirst();
  TellWhenFree();
}

void TellAfterRun(const QString& text) {
  if (untold.contains(text)) return;
  untold += text;
  if (untold.size() == 1) TellWhenFree();
}

}  // namespace app
