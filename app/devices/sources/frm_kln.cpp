// The ECU of a motorcycle.
#include "app/devices/sources/source_links.h"
#include "app/devices/sources/source_window.h"
#include "app/devices/sources/sources.h"
#include "diaglib/kln_dll/kln_dll.h"
#include "platform/text.h"

namespace app {

using namespace platform;

class frmKLN : public SourceWindow {
 public:
  frmKLN() : SourceWindow("frmKLN", "KLN", {}) {
    const QStringList makes(std::begin(diaglib::klnMakeNames), std::end(diaglib::klnMakeNames));
    Content(Column{
        Fields{{"Port", PortBox("cmbPort", klnSource, Simulation | UsbCable)},
               {"Make", ChoiceBox("cmbMake", Sources.links[klnSource].option, makes)},
               {"Status", StatusLabel("lblStatus", klnSource)},
               {"ECU type", LiveLabel("lblEcuType", 30, EcuType)}},
        grd = Grid("grd", Growing,
                   GridColumns{{{"Sensor", 2600, Qt::AlignLeft}, {"Value", 1400}, {"Unit", 1000, Qt::AlignLeft}}}),
        EcuNotice(klnSource),
        ButtonRow{CloseButton()},
    });
    grd->setMinimumSize(360, 250);
    live.push_back([this] { ShowSensors(); });
  }

 private:
  static QString EcuType() {
    char text[100];
    KLN_Read_Response(text, diaglib::klnEcuType, sizeof text);
    return FromBytes(QByteArray(text));
  }

  void ShowSensors() {
    int row = 0;
    for (int16_t channel = 0; channel < diaglib::klnChannels; ++channel) {
      char name[40], unit[sizeof name];
      if (KLN_Get_Ch_Name(channel, name, unit, sizeof name) == 0) continue;
      if (++row == grd->Rows()) grd->AddRow();
      grd->RowTexts(
          row, {FromBytes(QByteArray(name)), ReadingText(KLN_Get_Ch_Value(channel), 1), FromBytes(QByteArray(unit))});
    }
  }

  FlexGrid* grd;
};

void ShowKln() {
  ShowFormSafe<frmKLN>();
}

}  // namespace app
