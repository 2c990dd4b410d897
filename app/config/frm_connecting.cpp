/*
 * Turns numbered progress codes into lines of text and shows them in a status bar and a log, while
 * a bar moves on. ShowConnectionStep passes a code on only while the window is loaded;
 * UpdateStatus drops codes that are done, and Line words the others from the current state of the
 * connection.
 */
#include "app/config/frm_connecting.h"

#include "app/config/connection.h"
#include "app/config/number_text.h"
#include "app/services/services.h"
#include "platform/text.h"
#include "shared/rec_ctrl.h"

using namespace platform;

namespace app {

bool frmConnecting::traceMode = false;

static constexpr int stepOfProgress = 100, usualSteps = 12;

frmConnecting::frmConnecting()
    : ProgramWindow("frmConnecting", "Connecting", 469, Translated | EscCloses, Border::Fixed) {
  Content(Column{
      pgr = Progress("pgr", Range{0, usualSteps * stepOfProgress}, Width{380}),
      stat = Status("stat"),
      txtConnLog = Memo("txtConnLog", ReadOnly, Height{260}),
  });
  pgr->setTextVisible(false);
  stat->Add("1");
  // Read only here, so a later change of traceMode counts for the next window; a hidden log still
  // collects its lines.
  txtConnLog->setVisible(traceMode);
}

void frmConnecting::Load() {
  Topmost(true);
  UpdateStatus(9);
}

QString frmConnecting::Line(int code, const QString& text) const {
  // Without an engine the number stays empty and the line reads "Device=QV".
  const auto item = [](int number) { return EngineControl ? PlainNumber(EngineControl->RecCtrl(number)) : QString(); };
  switch (code) {
    case 0:
      return "Device=QV" + item(shared::CTRL_qvx_device);
    case 1:
      return "FW type";
    case 2:
      return "PID type=" + UnitPidTypeText;
    case 3:
      return "F0=";
    case 4:
      return "XTAL Freq=" + QString::number(UnitClockFrequency);
    case 5:
      return "CHANNELS=" + FromBytes(ChannelListText);
    case 6:
      return "FW VERSION=" + UnitVersionText;
    case 7:
      return "CONFIG=" + text;
    case 8:
      return "CONFIG: MAX TRIES EXCEEDED";
    case 9: {
      static const char* const states[] = {"STATUS = Disconnected", "STATUS = Connecting", "",
                                           "STATUS = Connected / Stop", "STATUS = Connected / Run"};
      // The order of the texts must follow the connection states, since the clamped state is the
      // index.
      return states[std::clamp<int>(ConnectionState, LINK_DOWN, LINK_RUNNING)];
    }
    default:
      return text;
  }
}

void frmConnecting::UpdateStatus(int code, const QString& text) {
  // There are 12 flags, so -1 or 12 is dropped before it can index outside them.
  if (code < 0 || code >= int(done.size()) || done[code]) return;
  done[code] = (code != 7 && code != 9 && code != 10) || text == "OK";
  // Repeated codes can bring more than twelve steps, so the value stops at 12 * 100 = 1200.
  pgr->setValue(std::min(pgr->value() + stepOfProgress, pgr->maximum()));
  const QString line = Line(code, text);
  stat->Text("1", stat->fontMetrics().elidedText(line, Qt::ElideRight, pgr->width() - 30));  // channel lists are long
  if (code == 8) {
    pgr->hide();
    close();
    return;
  }
  txtConnLog->appendPlainText(line);
}

void ShowConnectionStep(int code, const QString& text) {
  if (auto* window = Loaded<frmConnecting>()) window->UpdateStatus(code, text);
}

}  // namespace app
