#include "app/sequencer/sequencer.h"

#include "app/brakecontrol/brakecontrol.h"
#include "app/configwindows/configwindows.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/frm_sequencer_status.h"
#include "app/sequencer/profile/playback.h"
#include "app/sequencer/script/script_run.h"
#include "app/sequencer/steps/step_settings.h"
#include "app/testfiles/testfiles.h"

namespace app {

void ShowSequencer(int page) {
  ShowFormSafe<frmSequencer>();
  auto* window = platform::Loaded<frmSequencer>();
  if (window && page >= 0 && !SequencerState.SequencerRunning) window->stab->setCurrentIndex(page);
}

static QString SequenceFileName() {
  if (SequencerState.sequencer_type == SEQ_SCRIPT) return SequencerSettings.FileName_seq;
  return SequencerState.sequencer_type == SEQ_DRIVE_PROFILE ? SequencerSettings.FileName_csv : QString();
}

// Start resumes a paused sequence, and in the status window it stops whatever runs.
static bool SequencerTakesStart() {
  auto* status = platform::Loaded<frmSequencerStatus>();
  return IsSequencerPaused() || (SequencerState.SequencerRunning && status && status->isActiveWindow());
}

void CloseSequencer() {
  CloseQuietly<frmSequencer>();
}

void ConnectSequencer() {
  hooks::LoadAlarms = LoadAlarms;
  hooks::SaveAlarms = SaveAlarms;
  hooks::SequencerTakesStart = SequencerTakesStart;
  hooks::AlarmClosesThrottle = AlarmClosesThrottle;
  hooks::ConvertAlarms = ConvertAlarms;
  hooks::HandleEmergencyStop = HandleEmergencyStop;
  hooks::TellOfScriptUnits = TellOfScriptUnits;

  OnWayOut(EngineControl, LookAgainAfterLoss);
  PrepareSequenceRuns();
  ForgetProfile();
  hooks::ShowSequencer = ShowSequencer;
  hooks::SequenceFileName = SequenceFileName;
  hooks::StartSequencer = StartSequencer;
  hooks::StopSequencer = StopSequencer;
  hooks::AddProfileGpsChannels = AddProfileGpsChannels;
  hooks::StartSteadyTimer = StartSteadyTimer;

  PrepareStepRuns();
  hooks::LoadStepTestSettings = LoadStepTestSettings;
  hooks::SaveStepTestSettings = [] {
    SaveStepTestSettings();
    SaveSequencerSettings();  // the set-up window edits the stop options
  };
  hooks::PrepareStepTest = PrepareStepTest;
  hooks::SendStepThrottle = SendStepThrottle;
  hooks::StartStepTest = StartStepTest;
  hooks::StartSteadyTest = StartSteadyTest;
  hooks::EndStepTest = EndStepTest;
  hooks::MoveStepIndex = MoveStepIndex;
}

}  // namespace app
