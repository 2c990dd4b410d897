// The OBD-II adapter, and what the vehicle is asked for.
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_links.h"
#include "app/devices/sources/source_window.h"
#include "app/devices/sources/sources.h"
#include "app/testfiles/testfiles.h"
#include "diaglib/diagport38/diagport38.h"
#include "shared/channel_fields.h"

namespace app {

using namespace platform;

class frmOBDII : public SourceWindow {
 public:
  frmOBDII() : SourceWindow("frmOBDII", "OBDII", {}) {
    const auto onNetwork = [] { return Sources.links[obdiiSource].port == diaglib::OBD_PORT_NETWORK; };
    const auto protocol = [] { return ObdiiLinkOn() ? IdentifyVehicle().text : QString(); };
    Content(Column{
        Fields{{"Port", PortBox("cmbPort", obdiiSource, Simulation | UsbCable | Network)},
               {"Address",
                Row{Locked(AddressBox("txtAddress", obdiiSource), onNetwork), "TCP port",
                    Locked(WholeBox("txtTcpPort", Sources.links[obdiiSource].tcpPort, 1, 65535), onNetwork), Spring}},
               {"Status", StatusLabel("lblStatus", obdiiSource)},
               {"Protocol", LiveLabel("lblProtocol", 48, protocol)}},
        grd = Grid("grd", Growing,
                   GridColumns{{{"PID", 1100, Qt::AlignLeft},
                                {"Query", 2100, Qt::AlignLeft},
                                {"Value", 1200},
                                {"Unit", 800, Qt::AlignLeft},
                                {"Channel", 2400, Qt::AlignLeft}}}),
        Row{cmbPid = Locked(Combo("cmbPid", Editable, Chars{24},
                                  Tip{"Choose a PID, or type one in hex (5C) or a request (22 F4 0C)"})),
            Locked(Button("cmdAdd", "&Add", [this] { Add(); })),
            Locked(Button("cmdRemove", "&Remove", [this] { Remove(); }), [] { return !Sources.queries.empty(); })},
        Caption("The fewer queries, the more often each is read.", {}),
        ButtonRow{CloseButton()},
    });
    grd->wholeRows = true;
    grd->setMinimumSize(530, 250);
    for (int pid = 0; pid < 256; ++pid) {
      if (const QString name = NameOfPid(pid).name; !name.isEmpty()) cmbPid->addItem(PidText(pid) + " - " + name);
    }
    live.push_back([this] { ShowQueries(); });
  }

 private:
  static QString PidText(int pid) { return QString::asprintf("%02X", pid); }

  void ShowQueries() {
    if (const int rows = int(Sources.queries.size()) + 1; grd->Rows() != rows) grd->Rows(rows);
    for (size_t index = 0; index < Sources.queries.size(); ++index) {
      const ObdiiQuery& query = Sources.queries[index];
      const PidName known = query.request.isEmpty() ? NameOfPid(query.pid) : PidName();
      QString channel = ObdiiLinkOn() ? "none is free" : "";
      for (const auto& [key, bound] : SourceChannels()) {
        if (bound.query == int(index)) channel = EngineControl->GchKey(key, shared::ch_name).toString();
      }
      const int decimals = known.name.isEmpty() || known.unit == "RPM"   ? 0
                           : known.unit.size() == 0 || known.unit == "V" ? 2
                                                                         : 1;
      grd->RowTexts(int(index) + 1,
                    {query.request.isEmpty() ? PidText(query.pid) : query.request,
                     known.name.isEmpty() ? "Raw number" : known.name,
                     ReadingText(OBDII_Get_PID_Value(int16_t(ObdiiSlot(index))), decimals), known.unit, channel});
    }
  }

  void Add() {
    const QString digits = cmbPid->currentText().section('-', 0, 0).remove(' ');
    bool isPid = false;
    const int pid = digits.right(2).toInt(&isPid, 16);
    const bool isPlain = digits.size() <= 2 || (digits.size() == 4 && digits.startsWith("01"));
    if (isPid && AddObdiiQuery(pid, isPlain ? QString() : digits) >= 0) return Changed();
    ShowMessage(Sources.queries.size() >= diaglib::obdSlots
                    ? "The list is full: remove a query first."
                    : "Choose a PID, or type it in hex. A request must begin with 01, 21 or 22.",
                MessageIcon::Warning);
  }

  void Remove() {
    if (grd->Row() < 1 || grd->Row() > std::ssize(Sources.queries)) return;
    Sources.queries.erase(Sources.queries.begin() + grd->Row() - 1);
    Changed();
  }

  FlexGrid* grd;
  QComboBox* cmbPid;
};

void ShowObdii() {
  ShowForm(Get<frmOBDII>(), false);
}

}  // namespace app
