/*
 * Keeps the menu of links in step with the ports of the computer and opens the one that is chosen.
 * MainEnumComs hides the entries and shows again those that exist: the network as port 0, FTDI
 * adapters and serial ports. The port number lives in the object name of an entry, so the menu
 * itself is the list and Find looks ports up there. OpenMainCom switches links and notes the port
 * of a connected unit, to which ReconnectUnit goes back.
 */
#include "app/mainwindow/unit_ports.h"

#include <QActionGroup>
#include <QApplication>
#include <QMenu>

#include "app/config/config.h"
#include "app/mainwindow/engine_events.h"
#include "app/services/services.h"
#include "engine/engine.h"
#include "engine/link/unit_transport.h"
#include "platform/forms/controls.h"
#include "platform/ports.h"
#include "platform/wait.h"
#include "shared/config_exchange.h"

namespace app {

static QList<QAction*> Entries() {
  QList<QAction*> entries;
  if (!MainWindow.window) return entries;
  for (QAction* entry : MainWindow.window->findChildren<QAction*>()) {
    if (entry->objectName().startsWith("mnCom(")) entries << entry;
  }
  return entries;
}

// Finds hidden entries too, so a port that comes back gets its former entry and no second one is
// made.
static QAction* Find(int port) {
  return MainWindow.window ? MainWindow.window->findChild<QAction*>(platform::At("mnCom", port)) : nullptr;
}

static void Show(int port, const QString& caption) {
  auto* menu = MainWindow.window ? MainWindow.window->findChild<QMenu*>("mnConnections") : nullptr;
  if (!menu) return;
  QAction* entry = Find(port);
  if (!entry) {
    entry = platform::Entry(platform::At("mnCom", port), caption, platform::Checkable, [port] {
      if (!MainWindowLoading()) OpenMainCom(port);
    });
    // Find and Entries search below the window, so an entry must hang under the menu to be found
    // again.
    entry->setParent(menu);
    auto* ports = menu->findChild<QActionGroup*>();
    if (!ports) ports = new QActionGroup(menu);
    ports->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);  // none while no link is open
    ports->addAction(entry);
    // Without a "mnReconnect" the pointer is null, and Qt then appends the entry at the end.
    menu->insertAction(menu->findChild<QAction*>("mnReconnect"), entry);
  }
  entry->setText(caption);
  entry->setVisible(true);
  entry->setEnabled(true);
  entry->setChecked(port == Config.MainPort);
}

void UncheckPorts() {
  for (QAction* entry : Entries()) entry->setChecked(false);
}

void UpdateCOM0caption() {
  Show(0, "TCP: " + EngineControl->RemoteHost());
}

static void ShowAdapters() {
  const auto read = [] { return EngineControl->EnumIPs(shared::IP_INF_FTDI); };
  // Entries are split by "|", their parts by ":". From "Name:21:x|" come the description "Name"
  // and the location 0x21, which is 33. A text that starts with ":" thus has an empty first
  // description.
  QString devices = read();
  // An adapter that was just plugged in has no description yet.
  for (int attempt = 0; attempt < 2 && devices.startsWith(':'); ++attempt) {
    QApplication::setOverrideCursor(Qt::WaitCursor);
    platform::Wait(0.5);
    QApplication::restoreOverrideCursor();
    devices = read();
  }
  while (!devices.isEmpty()) {
    // Both parts are taken out before an entry can be skipped; otherwise the loop would not get
    // past it.
    const QString description = PopToken(devices, ':');
    const int location = ParseHexLiteral(PopToken(devices, '|').section(':', 0, 0));
    // OpenMainCom keeps the port as int16_t, so 0x7FFF is the highest that fits.
    const int port = platform::adapterPorts + location;
    // One that sits behind many hubs has no number of this kind: it is listed as a serial port.
    if (port > 0x7FFF || !IsKnownFtdiDevice(description)) continue;
    Show(port, "FTDI (0x" + HexText(location) + ')');
  }
}

void MainEnumComs(bool force) {
  static QString listed;
  static int rebuildsOwed = 0;
  if (!EngineControl) return;
  QStringList ports;
  const QString found = EnumSerialPorts(ports);
  if (!force && Find(0) && found == listed && rebuildsOwed == 0) return;
  // A changed list is built on this call and once more on the next: 2 falls to 1, then to 0, and a
  // further call with the same ports returns early.
  if (found != listed) rebuildsOwed = 2;  // a new device may not be ready at the first
  if (rebuildsOwed > 0) --rebuildsOwed;
  listed = found;

  for (QAction* entry : Entries()) entry->setVisible(false);
  UpdateCOM0caption();
  ShowAdapters();
  for (const QString& port : ports) Show(PortNameToNumber(port), port);
}

static int portOfUnit = -1;  // the one that had it before another was chosen

bool OpenMainCom(int port, bool quiet) {
  if (!EngineControl) return false;
  // The port is noted only while a unit is connected, so one where nothing answered does not
  // become the port to go back to.
  if (UnitConnected) {
    TellWayOut(WayOut::LinkLost);  // while the unit still hears it
    portOfUnit = Config.MainPort;
  }
  ConnectDebounceTime.Set(0);
  // ParseUnitMessage sets this again with the first line that arrives over the new link.
  FrameSeen = false;
  if (MainWindow.estado) {
    MainWindow.estado->Picture("connect", platform::Icon("disconnected"));
    MainWindow.estado->Text("connect", LangText(texts::Disconnected));
  }
  UncheckPorts();

  const bool opened = EngineControl->PortOpen(port);
  // A port that could not be opened leaves the former one in the settings.
  if (opened) Config.MainPort = int16_t(port);
  TellUnit('S');
  const bool open = EngineControl->Connected();  // not when it broke at the first letter
  if (QAction* entry = Find(port)) entry->setChecked(open);
  StoreSetting("COMMS/Main_COMM");
  if (!opened && !quiet) {
    const QString reason = EngineControl->Core().transport->WhyNotOpen();
    ShowMessage(LangText(texts::PortNotOpened) + '\n' + reason, MessageIcon::Information,
                "COM" + QString::number(port));
  }
  return open;
}

void ReconnectUnit() {
  // Emptied before the call, because OpenMainCom may note a new port. Port 0 is the network, hence
  // -1 for none.
  const int former = std::exchange(portOfUnit, -1);
  OpenMainCom(former >= 0 ? former : Config.MainPort, true);
}

}  // namespace app
