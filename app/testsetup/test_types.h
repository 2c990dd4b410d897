#pragma once

// The kind of the next run (TestMode), and what engine and unit are told of it.
namespace app {

bool IsDirectStartTestType();  // the run begins without a steady phase
bool StartsDirectly();         // and the operator has not asked for one
bool HasBrakes();              // and a unit that takes orders for them
bool AwaitsRatio();            // the run goes by an engine speed, and that by a ratio that nobody knows yet
const char* NoRatioYet();      // and what the operator can do about it
bool KeepsLastRatio();         // no engine speed tells that of the vehicle on the rollers
const char* LastRatioKept();   // and what follows from that

struct TestTypeOffer {
  bool shown = true, enabled = true;
};
TestTypeOffer OfferOfTestType(int type);  // by what the unit can do and the options say
int StoredTestType();                     // the one chosen last, or the nearest that the unit can run

void ApplyTestType(int type);    // to engine and unit; the set-up chooses it (frmTestData::ChooseTestType)
void OrderTestType();            // of the unit, as when the type was chosen
void ReturnBrakeToSetup();       // by a window that has had it; free unless the set-up holds a speed between runs
void ApplyAutomaticStartStop();  // the operator's choice goes to the engine, for the types that start directly
void ApplySteadyInertia();       // after "Steady-then-Inertial" has changed
void SetModeNow();               // the unit holds its target without a run

}  // namespace app
