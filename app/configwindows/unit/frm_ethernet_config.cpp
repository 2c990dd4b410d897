/*
 * Shows the unit's network settings and sends each one as soon as it is edited, so the OK button
 * merely closes the window. AskUnit only puts the questions; the answers come one at a time
 * through UnitItemReceived to actualizar, which fills the matching field. In the other direction
 * Send tidies the text, has IsNetworkValue check it and passes it to EngineControl.
 */
#include "app/configwindows/unit/frm_ethernet_config.h"

#include <QRegularExpression>

#include "platform/wait.h"
#include "shared/config_exchange.h"

namespace app {

using namespace platform;
using namespace shared;

static bool IsNetworkValue(int item, const QString& text) {
  const auto matches = [&text](const char* pattern) {
    // Anchored so that the whole text has to match and not just a piece of it.
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch();
  };
  if (item == CFG_PORT) return matches("[0-9]{1,5}") && text.toInt() >= 1 && text.toInt() <= 65535;
  if (item == CFG_MAC) return matches("[0-9A-F]{2}(-[0-9A-F]{2}){5}");
  const QStringList parts = text.split('.');
  return matches("[0-9]{1,3}(\\.[0-9]{1,3}){3}") && parts[0].toInt() > 0 &&
         std::ranges::all_of(parts, [](const QString& part) { return part.toInt() <= 255; });
}

frmEthernetConfig::frmEthernetConfig()
    : ProgramWindow("frmEthernetConfig", "QVx Ethernet Configuration", 500, Translated | Placed | EscCloses) {
  const auto field = [this](const char* name, int item, const char* rule) {
    QLineEdit* box = Text(name, Chars{20}, Tip{rule});
    platform::Give(box, Validate{[=, this] { Send(item, box, rule); }});
    return box;
  };
  const auto sendDhcp = [this] {
    // While actualizar ticks the box from the unit's own answer, cargando keeps that value from
    // being sent back.
    if (!cargando) EngineControl->SendEthernetConfig(CFG_DHCP, QString::number(chkDHCP->isChecked()));
  };
  Content(Column{
      Label("lblInfo", "It is recommended to change these settings over the serial port.", 501, Wrapped),
      chkDHCP = Check("chkDHCP", "Use DHCP to get IP address", 502, sendDhcp),
      Fields{{Caption("Port", 750), txtPort = field("txtPort", CFG_PORT, "A port is a number from 1 to 65535.")},
             {"IP", txtIP = field("txtIP", CFG_IP, "An IP address looks like 192.168.1.99.")},
             {"MAC", txtMAC = field("txtMAC", CFG_MAC, "A MAC address looks like 00-1A-2B-3C-4D-5E.")},
             {"S/N", txtSerialNumber = Text("txtSerialNumber", Chars{50}, ReadOnly)}},
      lblFault = Label("lblFault", " ", Fore{colours::warning}),
      ButtonRow{Button("cmdUpdate", "Update Data", 503, [this] { AskUnit(); }),
                Button("cmdAceptar", "&OK", 79, Confirms, [this] { close(); })},
  });
  LockControl(txtSerialNumber, true);
}

void frmEthernetConfig::AskUnit() {
  // An empty field then shows that its answer has not come yet, instead of an old value that looks
  // current.
  for (QLineEdit* field : {txtPort, txtIP, txtMAC}) field->clear();
  lblFault->setText(UnitConnected ? " " : "The unit is not connected.");
  for (const int item : {CFG_MAC, CFG_PORT, CFG_IP}) {
    EngineControl->EnquiryConfigData(item);
    // Leaves a tenth of a second between one question and the next.
    Pause(0.1);
  }
  EngineControl->EnquiryConfigData(CFG_SERIAL);
}

void frmEthernetConfig::actualizar(int ext_key, const QString& data) {
  const Loading loading(this);
  if (ext_key == CFG_DHCP) chkDHCP->setChecked(TextValue(data) != 0);
  if (ext_key == CFG_PORT) txtPort->setText(data);
  if (ext_key == CFG_IP) txtIP->setText(data);
  if (ext_key == CFG_MAC) txtMAC->setText(data);
  if (ext_key == CFG_SERIAL) txtSerialNumber->setText(data);
}

void frmEthernetConfig::Send(int item, QLineEdit* field, const char* rule) {
  // Brings a MAC into the form that is checked and sent: "00:1a:2b:3c:4d:5e" becomes
  // "00-1A-2B-3C-4D-5E".
  const QString text = field->text().trimmed().toUpper().replace(':', '-');
  // Fields are empty until the unit answers, so an empty one is passed over without a fault
  // message.
  if (text.isEmpty() || !EngineControl) return;
  if (!IsNetworkValue(item, text)) return lblFault->setText(QString("Not sent. ") + rule);
  field->setText(text);
  lblFault->setText(UnitConnected ? " " : "Not sent. The unit is not connected.");
  EngineControl->SendEthernetConfig(item, text);
}

}  // namespace app
