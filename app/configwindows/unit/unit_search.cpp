#include "app/configwindows/unit/unit_search.h"

#include "app/configwindows/hooks.h"
#include "platform/ports.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

constexpr int searchTickMs = 100, searchAnswerMs = 200, ticksPerCandidate = 20;

static std::vector<UnitSearch::Candidate> SearchCandidates(bool network, bool serialPorts) {
  std::vector<UnitSearch::Candidate> candidates;
  if (network) {
    QStringList addresses = EngineControl->EnumIPs(IP_INF_BROADCAST).split('|', Qt::SkipEmptyParts);
    if (addresses.isEmpty()) addresses << "127.0.0.1";
    for (const QString& address : addresses) candidates.push_back({"TCP: " + address, 0, address});
  }
  for (const QString& adapter : EngineControl->EnumIPs(IP_INF_FTDI).split('|', Qt::SkipEmptyParts)) {
    const int port = platform::adapterPorts + ParseHexLiteral(adapter.section(':', 1, 1));
    // One that sits behind many hubs has no number of this kind: it is among the serial ports.
    const bool hasNumber = port >= platform::adapterPorts && port <= INT16_MAX;
    if (hasNumber && IsKnownFtdiDevice(adapter.section(':', 0, 0)))
      candidates.push_back({PortNumberToText(port), port});
  }
  QStringList ports;
  if (serialPorts) EnumSerialPorts(ports);
  for (const QString& port : ports) candidates.push_back({port, PortNameToNumber(port)});
  return candidates;
}

void UnitSearch::Start(bool network, bool serialPorts) {
  timer.stop();
  hooks::MainEnumComs();
  if (!EngineControl) return;
  if (UnitConnected) TellWayOut(WayOut::LinkLost);  // while the unit still hears it
  KeepUnitRunning = false;
  EngineControl->PortClose();
  UpdateConnectionStatus(false);
  EngineControl->RemoteHost({});
  RecCtrl(CTRL_vFW, -1);

  candidates = SearchCandidates(network, serialPorts);
  current = 0;
  if (candidates.empty()) return EndNotFound();
  timer.start(searchTickMs);
  changed();
}

// Without a result the program goes on looking where the unit was, not where the search ended.
void UnitSearch::Stop() {
  timer.stop();
  if (!Result()) {
    Config.TcpRemoteHost = hostBefore;
    Config.MainPort = portBefore;
    StoreSetting("COMMS/Main_COMM");
  }
  SetTcpRemoteHost({});
}

const UnitSearch::Candidate* UnitSearch::Result() const {
  return current < candidates.size() && candidates[current].state == Found ? &candidates[current] : nullptr;
}

void UnitSearch::Tick() {
  if (!EngineControl) return timer.stop();
  timer.start(searchTickMs);
  Candidate& candidate = candidates[current];
  if (candidate.state == Waiting) {
    candidate.state = Opening;  // to be seen first: opening may take its time
  } else if (candidate.state == Opening) {
    Open(candidate);
  } else {
    Probe(candidate);
  }
  changed();
}

void UnitSearch::Open(Candidate& candidate) {
  bool isThere = true;
  if (candidate.port == 0) {
    const QString unit = EngineControl->Broadcast(candidate.address);
    isThere = !unit.isEmpty();
    if (isThere) SetTcpRemoteHost(candidate.address = unit);
  }
  const bool isOpen = isThere && hooks::OpenMainCom(candidate.port);
  RecCtrl(CTRL_vFW, -1);
  if (!isOpen) {
    candidate.state = NotOpened;
    return Next();
  }
  candidate.state = Probing;
  countdown = ticksPerCandidate;
  isAsked = false;
  TellUnit('S');
}

void UnitSearch::Probe(Candidate& candidate) {
  if (!isAsked && (candidate.port == 0 || RecCtrlInt(CTRL_vFW) >= 0)) {
    ChannelListText.clear();
    AskChannelList();
    isAsked = true;
    return timer.start(searchAnswerMs);
  }
  if (std::exchange(isAsked, false) && ChannelListText.size() > 3) {
    candidate.state = Found;
    Stop();
    if (candidate.port == 0) candidate.name = "TCP: " + candidate.address;
    Config.MainPort = int16_t(candidate.port);
    UpdateConnectionStatus(true);
  } else if (--countdown <= 0) {
    candidate.state = NoAnswer;
    Next();
  }
}

void UnitSearch::Next() {
  if (++current == candidates.size()) EndNotFound();
}

void UnitSearch::EndNotFound() {
  Stop();
  EngineControl->PortClose();
  hooks::UncheckPorts();
  changed();
}

}  // namespace app
