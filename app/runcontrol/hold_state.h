#pragma once

namespace app {

// Whom the brake still holds while no run has the bench. After a run, for one, the rollers turn fast and the driver may
// have his foot down: without the brake his engine would race to its limiter. So the brake stays on until he is slow.
//
// An emergency brake lies over each state, and nothing goes on until the rollers stand. The link to the unit remembers
// it (IsEmergencyBraked), since the engine has to leave that brake alone, too.
class HoldState {
 public:
  enum State {
    Nobody,        // the brake is free, of a run, or in the operator's hand
    AfterRun,      // after a run: when the vehicle is slow, the bench is re-armed and the engine may be stopped
    AwaitingFoot,  // after a run: the brake that is to slow him down is too weak until he lifts his foot
    SlowingDown,   // after a run: that brake is on
    InHand,        // after a run: the operator has ordered the brake anew, and it stays; the bench is still re-armed
    AfterOther,    // a script, a drive cycle, an alarm, the operator or a lost link has left the brake on
  };

  void RunEnds() { state = AfterRun; }
  void AwaitFoot() { state = AwaitingFoot; }
  void SlowDown() { state = SlowingDown; }
  void BrakeIsLeftOn() { state = state == InHand ? AfterRun : AfterOther; }
  void LinkIsLost() { state = IsOn() ? state : AfterOther; }
  void OperatorTakesBrake() { state = IsOfRun() ? InHand : Nobody; }

  operator State() const { return state; }
  bool IsOn() const { return state != Nobody && state != InHand; }  // the brake will be freed when he is slow
  bool IsOfRun() const { return state != Nobody && state != AfterOther; }

 private:
  State state = Nobody;
};

}  // namespace app
