#include "app/mainwindow/supervisor.h"

#include <QApplication>
#include <cstdlib>

#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/mainwindow/devices.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/unit_ports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testsetup/testsetup.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_transport.h"
#include "shared/rec_ctrl.h"

namespace app {

void Supervisor::Tick() {
  if (ProgramClosing) return EndWhenHanging();
  closingTicks = 0;
  CheckFanRunOn();
  TickPopupTimer();
  if (!UnitConnected) MainEnumComs();
  UpdateObdiiStatus();
  UpdateKlnStatus();
  for (int station = 0; station < weatherStationCount; ++station) PollWeatherStation(station);
  if (!OpenTestSetup() && !RunHasBench()) ApplyWeather();
  UpdateCanStatusIcon();
  RelayTimersTick();
  if (auto* window = platform::Loaded<frmMain>()) window->editor.CheckHideBoxes();
  if (UnitConnected) {
    wasConnected = true;
    nextReconnect.Clear();
    KeepUnitGoing();
    WatchOrders();
  } else if (Config.reconnect && !OpenWindow<UnitSearchWindow>()) {
    Reconnect();
  }
}

// Closing asks about unsaved tests: the operator may take his time.
void Supervisor::EndWhenHanging() {
  if (QApplication::activeModalWidget()) return;
  if (++closingTicks > 5) std::_Exit(1);
}

// The order is sent again all the time, but the operator may be faster.
void Supervisor::WatchOrders() {
  constexpr double longTime = 2;
  const bool isUnheard = EngineControl->Core().link->Unheard() > longTime;
  if (std::exchange(wasUnheard, isUnheard) || !isUnheard) return;
  platform::Get<frmWarning>()->ShowWarning(
      "The unit does not confirm an order to close the throttle, to brake or to switch off: use the emergency stop");
}

// A unit that was lost may still have the throttle open, and at rest it speaks only when it is asked.
void Supervisor::Reconnect() {
  const bool isGone = EngineControl->Core().transport->IsGone();
  if (!isGone && RecCtrlInt(shared::CTRL_vFW) == 0) TellUnit('S');
  if (!nextReconnect.IsSet()) nextReconnect.Set(5);
  if (!nextReconnect.Passed() && !(wasConnected && isGone)) return;
  nextReconnect.Set(5);
  ReconnectUnit();
}

}  // namespace app
