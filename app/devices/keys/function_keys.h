#pragma once

#include "platform/forms/form.h"

// The keys that work the bench, alike in every window: a hand-held remote sends them too.
namespace app {

class TestSetupWindow;

// For the KeyDown step, after the window's own keys. A function key that was taken becomes 0.
void HandleRemoteKey(int& key, int shift, bool skipStepKeys = false, bool skipSteadyKey = false);
void HandleRelayKey(int& key, int shift);  // for the KeyUp step

void StepSteadyTarget(float step);  // the target of the unit's mode; a mode with a step of its own takes that
// Towards a target of 0 the unit would brake fully, at any speed: it holds the present one. False when that is unknown.
bool GiveSteadyTarget();
void RoundRpmStep(float& target, float step);  // of a held speed: to the nearest 50, then the step
extern float SteadyRpmTarget;                  // as it was stepped last

// Chooses the kind of the next test. After a run in direct mode that is locked until the vehicle is slow: it would
// brake at once. The status bar tells so.
void ChooseInSetup(TestSetupWindow& setup, int type);

// Does what an entry of the main window's menus does, unless that is disabled.
void ChooseMenuEntry(QAction* entry);

}  // namespace app
