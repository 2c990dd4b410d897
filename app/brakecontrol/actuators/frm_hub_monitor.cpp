#include "app/brakecontrol/actuators/frm_hub_monitor.h"

#include "app/brakecontrol/live_boxes.h"
#include "app/channels/channels.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;
using namespace shared;

frmHubMonitor::frmHubMonitor()
    : ProgramWindow("frmHubMonitor", "HUB Status Monitor", {}, Translated | Placed | EscCloses, Border::Fixed) {
  constexpr int hubs = 4;
  const auto ofHubs = [](const char* name, const QString& caption, int (*key)(int)) {
    return Many(hubs, [&](int i) { return NewValueBox(At(name, i), caption + QString::number(i + 1), key(i)); });
  };
  // The tests go by pairs, the channels above them by sides: front and rear left, front and rear right.
  const auto testButton = [this](int channel) {
    const int i = channel / 2 + channel % 2 * 2;
    return Button(At("cmdTestBrake", i), QString("Test Brake %1").arg(i + 1), Deliberate, Width{160},
                  [this, i] { test.TestBrake(i); });
  };
  // clang-format off
  Content(Column{
      Fields{{ofHubs("gBrake", "Brake", BrakeKey), NewValueBox("gEngine", "Calc RPM", 0)},
             {ofHubs("gRPM", "RPM", [](int i) { return CH_ROLLER1 + i; }), NewValueBox("gTarget", "Target", 0)},
             {ofHubs("gCell", "Cell", LoadCellKey), NewValueBox("gRollerDif", "Roller Dif", 0)},
             {ofHubs("gCurrent", "Current", [](int i) { return CH_CAN_VRX1 + i; })}},
      Panel("fraAdControls", Row{Many(hubs, testButton),
                                 Button("cmdBrakesOFF", "Brakes OFF", Width{160}, Bold, [this] { test.BrakesOff(); })}),
  });
  // clang-format on
  boxes = findChildren<gauge::Dialix41*>();
}

void frmHubMonitor::Load() {
  DecideOnLiveData();
  BindBoxes();
  Find("cmdBrakesOFF")->setFocus();  // a stray Enter puts no brake on
  OnWayOut(this, [this](WayOut way) {
    if (way != WayOut::LinkLost) return;
    isBoundToUnit = false;
    EnableFormGauges(this, false);
  });
}

void frmHubMonitor::Unload() {
  test.Stop();
  DecideOnLiveData();
}

void frmHubMonitor::BindBoxes() {
  isBoundToUnit = ConnectionState >= LINK_STOPPED;
  for (gauge::Dialix41* box : boxes) BindValueBox(box);
}

void frmHubMonitor::UpdateChannel() {
  if (!isBoundToUnit && ConnectionState >= LINK_STOPPED) BindBoxes();
  for (gauge::Dialix41* box : boxes) UpdateValueBox(box);
}

}  // namespace app
