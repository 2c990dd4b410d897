#include "app/brakecontrol/held_output.h"

#include <set>

#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

static struct {
  std::vector<HeldOutput*> all;
  // Released once more at the next connection: the link may have been dead before anybody noticed.
  std::set<HeldOutput::Kind> usedSinceConnection;
} heldOutputs;

static void SendSafeValue(HeldOutput::Kind kind) {
  if (kind == HeldOutput::Brakes) return SendBrakes(0, SendByProgram);
  SendUnitParameter(CMD_THR1, 0);
}

HeldOutput::HeldOutput(Kind kind, std::function<void()> interrupt) : kind(kind), interrupt(std::move(interrupt)) {
  heldOutputs.all.push_back(this);
}

HeldOutput::~HeldOutput() {
  std::erase(heldOutputs.all, this);
}

void HeldOutput::Hold() {
  isHeld = true;
  heldOutputs.usedSinceConnection.insert(kind);
}

void HeldOutput::Release() {
  if (std::exchange(isHeld, false)) SendSafeValue(kind);
}

void HeldOutput::End() {
  if (isHeld) interrupt();
  Release();
}

bool HeldOutput::EndAll() {
  const bool wereHeld = std::ranges::any_of(heldOutputs.all, &HeldOutput::isHeld);
  for (HeldOutput* output : std::vector(heldOutputs.all)) output->End();
  return wereHeld;
}

void HeldOutput::Hear(WayOut way) {
  // After a run the brake still slows the rollers down: only the throttle is released.
  for (HeldOutput* output : std::vector(heldOutputs.all)) {
    if (!IsOfRun(way) || output->kind == Throttle) output->End();
  }
  if (way != WayOut::LinkBack) return;
  for (const Kind used : std::exchange(heldOutputs.usedSinceConnection, {})) SendSafeValue(used);
}

void HeldOutput::HearWaysOut() {
  heldOutputs.usedSinceConnection.clear();
  OnWayOut(EngineControl, Hear);
}

}  // namespace app
