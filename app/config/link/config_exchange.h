#pragma once

#include <QString>

// The unit keeps a parameter set of its own. Both sides are compared after every connect, and what differs is sent
// again until they agree.
namespace app {

void RequestUnitConfig();                   // the unit answers with its whole set
void OnUnitConfigFrame();                   // it came in whole
void OnUnitConfigFrameBad();                // or damaged
void ResendUnitConfig(bool onlyDiffering);  // the PC's values; runs events
void LetSlowUnitFollow();                   // waits: it loses a command that follows another closely; runs events

int CompareUnitConfig();  // the first key that differs, 0 when both agree
void NewConfigId();       // of the PC's set
void PrepareParametersForModel();

extern bool ConfigAccepted;
extern int ConfigAskCount;    // asked again because the sets differed
extern int ConfigFrameCount;  // since the connect sequence began

// "config.log": what was agreed with the unit, and how. Without the file the program goes on.
void OpenConfigTrace();
void Trace(const QString& line);

}  // namespace app
