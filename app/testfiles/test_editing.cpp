/*
 * Changes recorded tests and sees that each change is marked and, where configured, saved. The
 * editing tools write samples straight into the engine, then have the marks, the calculated
 * channels and the windows follow. MarkTestEdited is the common way to a save: it sets the marks
 * first and then saves at once or, while a HoldAutomaticSaves exists, only notes that a save is
 * due. The last hold to go carries out what was noted.
 */
#include "app/testfiles/test_editing.h"

#include <QAction>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/hooks.h"
#include "app/testfiles/test_backups.h"
#include "app/testfiles/test_files.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

// --- The edited mark -------------------------------------------------------------------------------------------------

static int holds = 0;

static void SaveAutomatically(int test) {
  if (!Config.autosave || Tests.Is(test, TestList::Damaged)) return;
  // The end of its recording saves it, when it is whole. Until the bench is released then, IsRecording is off already.
  if (test == 0 && EngineControl->running()) return;
  if (holds > 0) {
    Tests.Set(test, TestList::AwaitsSave, true);
  } else {
    SaveTestByItself(test);
  }
}

void MarkTestEdited(int test) {
  // An index outside the list is ignored. A mark that is already there stays, since saving treats
  // "r" for a renamed test differently from "*".
  if (test < 0 || test >= Tests.Count()) return;
  // Also before an automatic save: it may fail.
  if (Tests.Text(test, column::Mark).isEmpty()) Tests.Text(test, column::Mark, "*");
  EngineControl->Test(test, TD_Edited, 1);
  SaveAutomatically(test);
}

// Clears only the mark in the list; TD_Edited stays set.
void ClearEditedMark(int test) {
  Tests.Text(test, column::Mark, {});
}

HoldAutomaticSaves::HoldAutomaticSaves() {
  ++holds;
}

HoldAutomaticSaves::~HoldAutomaticSaves() {
  // Holds may be nested: an inner one that ends leaves the saves to the outermost.
  if (--holds > 0) return;
  for (int test = 0; test < Tests.Count(); ++test) {
    if (Tests.Is(test, TestList::AwaitsSave)) SaveTestByItself(test);
  }
}

// --- Cutting ---------------------------------------------------------------------------------------------------------

void CutTestAtCursor(int shift) {
  if (EngineControl->TestCount() == 0) return;
  const bool cutsStart = shift & platform::keys::WithShift;
  if (MainWindow.window) MainWindow.window->unsetCursor();
  if (!AskBeforeDestroying(LangText(texts::AskToCutTest) + (cutsStart ? " (Start)" : " (End)"))) return;
  const int test = EngineControl->TestSelCUR(), length = EngineControl->testsize(test),
            cursor = EngineControl->curPos();
  // The samples up to samplesBeforeStart precede the run itself, so a cursor among them marks no
  // place to cut.
  if (cursor > length || cursor <= samplesBeforeStart) {
    return ShowMessage("The cursor is not on the recording: nothing was cut.", MessageIcon::Warning);
  }

  // The backup has to come before the cut is marked, because marking may write the shortened test
  // over the file at once.
  if (Tests.Is(test, TestList::HasFile)) BackupTestFile(test, BackedUpFile(test));
  // The arguments bound what is kept. A cut at the start reaches back by samplesBeforeStart, so
  // that the shortened test has its lead-in again. Were that 10, a cursor at 300 would keep
  // everything from 290 on.
  EngineControl->Core().Test(test)->Cut(cutsStart ? cursor - samplesBeforeStart : 0, cutsStart ? length : cursor);
  const int kept = EngineControl->testsize(test);
  Tests.Text(test, column::Length, QString::number(kept));
  Tests.Text(test, column::Duration, FormatDecimals((kept - samplesBeforeStart) / FrequencyOfTest(test), 2));
  MarkTestEdited(test);
  hooks::UpdateAll(HPC_ALL, test);  // without its coast-down it has no losses
  EngineControl->curPos(0);
  if (!Config.autosave && IsAutoSaveOrManagedFolders() &&
      AskYesNo("Test has been cut. Do you want to save it?", MessageIcon::Question)) {
    SaveTest(test);
  }
  if (MainWindow.cut) MainWindow.cut->setChecked(false);
}

// --- Channels --------------------------------------------------------------------------------------------------------

bool HasChannelOrSaysSo(int test, int key, const QString& tool) {
  if (EngineControl->FindCh(test, key) >= 0) return true;
  // The test lacks the channel, so its name comes from the general list, or the key is shown in
  // hex when that has none.
  const QString name = EngineControl->GchKey(key, ch_name).toString();
  ShowMessage(QString("This test has no channel \"%1\".").arg(name.isEmpty() ? HexText(key) : name),
              MessageIcon::Warning, tool);
  return false;
}

bool MayLoseChannelOrSaysSo(int test, int key, const QString& tool) {
  if (!EngineControl->Core().Test(test)->IsCalculatedFrom(key)) return true;
  const QString name = EngineControl->Info(test, EngineControl->FindCh(test, key), ch_name).toString();
  ShowMessage(QString("Other channels of this test are calculated from \"%1\": it stays.").arg(name),
              MessageIcon::Warning, tool);
  return false;
}

// Works in two passes over the engine speed: the first replaces outliers, the second smooths what
// is left. The order matters, as smoothing first would spread a glitch over its neighbours.
void FilterRpmGlitches() {
  const int test = EngineControl->TestSelCUR();
  if (EngineControl->TestCount() == 0 || !HasChannelOrSaysSo(test, CH_ENGINE, LangText(texts::FilterEngineRpm))) return;
  const int channel = EngineControl->FindCh(test, CH_ENGINE);
  const int length = EngineControl->testsize(test);
  const auto sample = [&](int at) { return EngineControl->DataMatrix(test, at, channel); };
  const auto write = [&](int at, float value) { EngineControl->DataMatrix(test, at, channel, value); };

  // The running average is some samples late.
  constexpr int delay = 9;
  float average = sample(samplesBeforeStart);
  for (int i = 0; i < length - 1; ++i) {
    average = (10 * average + sample(i)) / 11;
    // The average must be above zero, as the ratio below divides by it.
    if (average <= 0 || i <= samplesBeforeStart) continue;
    const float ratio = sample(i - delay) / average;
    // At an average of 5000 rpm, samples below 4500 or above 5500 take the value before them. That
    // one may have been replaced already, so a glitch of several samples is filled with the last
    // good value.
    if (ratio < 0.9f || ratio > 1.1f) write(i - delay, sample(i - delay - 1));
  }

  const int width = std::clamp(EngineControl->RollerFilter(), 0, 10);
  EngineControl->Info(test, channel, ch_max, 0);
  average = sample(samplesBeforeStart);
  for (int i = samplesBeforeStart; i < length - 1; ++i) {
    average = (float(width) * average + sample(i)) / float(width + 1);
    // Writing width samples back makes up for the lag of the average. The writes never run ahead
    // of the reading, so each sample enters the average unsmoothed. A width of 0 changes nothing.
    if (i > width) write(i - width, average);
  }
  MarkTestEdited(test);
  EngineControl->Refresh();
}

void InvertLoadCellData(int test, const QList<int>& cells) {
  const int length = EngineControl->testsize(test);
  for (const int cell : cells) {
    const int channel = EngineControl->FindCh(test, cell);
    // A cell that the test lacks has channel -1 and is skipped. Inverting twice gives the old
    // values back.
    for (int i = 0; channel >= 0 && i < length; ++i) {
      EngineControl->DataMatrix(test, i, channel, -EngineControl->DataMatrix(test, i, channel));
    }
  }
  // Lives until the function returns, so a save that the recalculation asks for happens after it,
  // with the new results.
  const HoldAutomaticSaves untilCalculated;
  hooks::UpdateAll(HPC_ALL, test);
}

}  // namespace app
