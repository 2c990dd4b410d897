#pragma once

#include <QObject>
#include <functional>

// Whoever switches something on owns switching it off. Each owner of an output has one function for that, which hears
// of every way out and chooses those that concern it:
//   OnWayOut(EngineControl, [](WayOut way) { if (way != WayOut::RunEnded) StopStarter(); });   // in Connect<Area>()
//   OnWayOut(this, [this](WayOut) { StopSweep(); });                                           // in a window's Load()
// A window adds its own closing. The function sends and returns: it asks nothing, shows nothing and runs no events, and
// it may be called when nothing is on.
namespace app {

enum class WayOut {
  RunEnded,      // a recording is over, whatever ended it
  RunCalledOff,  // after Start (gear ratio, steady phase, start lights), and nothing was recorded
  LinkLost,      // the run ends too. What is sent now may never arrive,
  LinkBack,      // so it is sent again now: at every connection that finds no run going on, also at the first
  ProgramEnds,   // the links are still open. Also on a signal, and when the display is lost
};
constexpr bool IsOfRun(WayOut way) {  // a sequence or a drive cycle may go on
  return way == WayOut::RunEnded || way == WayOut::RunCalledOff;
}

// For as long as the owner lives; a window, as long as it is open. An owner that fails keeps no other from hearing.
void OnWayOut(QObject* owner, std::function<void(WayOut)> release);

void TellWayOut(WayOut way);  // in the order in which the owners came

}  // namespace app
