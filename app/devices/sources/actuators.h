#pragma once

// The devices that follow the bench or drive it: fan inverter, motor controller, PID unit and throttle box.
namespace app {

void ConnectActuators();

void ActuatorOpened(int source);  // any other source is left alone
void ActuatorCloses(int source);  // it is stopped while its link is still there
void FollowBench();               // what the engine sends and measures by itself; many times a second

void SendThrottleBoxScales();
bool IsThrottleBoxInCharge();

}  // namespace app
