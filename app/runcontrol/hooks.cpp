#include "app/runcontrol/hooks.h"

#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_ratio.h"
#include "app/runcontrol/run_state.h"
#include "app/runcontrol/safe_bench.h"
#include "app/runcontrol/stop_keys.h"

namespace app {

void ConnectRunControl() {
  Run = {};
  SetRecording(false);
  GaugeFrameMode.clear();
  hooks::NextRunState = NextRunState;
  hooks::HandleEscape = HandleEscape;
  hooks::MayOpenThrottle = MayOpenThrottle;
  HearStopKeys();
  hooks::StartTest = StartTestOfCycle;
  hooks::EndTest = EndTest;
  hooks::WarnOfHiddenGauges = WarnOfHiddenGauges;
  hooks::CallOffRun = CallOffRun;
  hooks::DropEndOfTestHold = DropEndOfTestHold;
  hooks::TakeBench = TakeBench;
  hooks::HoldsDriver = HoldsDriver;
  hooks::HoldByRatio = HoldByRatio;
  hooks::FreeBrakeWhenSlow = FreeBrakeWhenSlow;
  hooks::HoldUntilSlow = HoldUntilSlow;
  hooks::KeepBrakeInHand = KeepBrakeInHand;
  hooks::KeepSteppedSpeed = KeepSteppedSpeed;
  hooks::HoldingForce = HoldingForce;
  hooks::FollowDriver = FollowDriver;
  hooks::IsSlowedDown = IsSlowedDown;
  hooks::IsHeldSpeed = IsHeldSpeed;
  hooks::AwaitsSlowVehicle = AwaitsSlowVehicle;
  hooks::RemoteButtonStart = RemoteButtonStart;
  hooks::RemoteButtonPressed = RemoteButtonPressed;
  QObject::connect(EngineControl, &engine::QVView41::OnRecModeChanged, OnRunStateChanged);
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, NoticeRunCalledOff);
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, FollowRunRatio);
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, MakeRoomForSamples);
  HoldOnLostLink();
  EndRunsOnWaysOut();
  EndTestsOfCycles();
}

}  // namespace app
