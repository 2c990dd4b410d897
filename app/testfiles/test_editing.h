#pragma once

#include <QList>
#include <QString>

#include "shared/channel_keys.h"

namespace app {

// After every change of a test: saves it when that is automatic, else marks it as edited.
void MarkTestEdited(int test);
void ClearEditedMark(int test);  // only when it stands in its file as it is

// Automatic saves wait until the last one of these is gone. A run is saved once so, under its final name.
class HoldAutomaticSaves {
 public:
  HoldAutomaticSaves();
  ~HoldAutomaticSaves();
  HoldAutomaticSaves(const HoldAutomaticSaves&) = delete;
};

// For a tool that needs it.
bool HasChannelOrSaysSo(int test, int key, const QString& tool);
// For a tool that takes a channel away: none stays without what it is calculated from.
bool MayLoseChannelOrSaysSo(int test, int key, const QString& tool);

// The selected test.
void CutTestAtCursor(int shift);  // bit 0: what lies before the cursor, else what lies behind it
void FilterRpmGlitches();

void InvertLoadCellData(int test, const QList<int>& cells = {shared::CH_LCELL1, shared::CH_LCELL2, shared::CH_LCELL3,
                                                             shared::CH_LCELL4});

}  // namespace app
