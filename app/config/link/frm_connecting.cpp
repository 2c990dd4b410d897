#include "app/config/link/frm_connecting.h"

#include "app/config/link/connection.h"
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
  setAttribute(Qt::WA_ShowWithoutActivating);  // a reconnection leaves the keyboard where it is
  stat->Add("1");
  txtConnLog->setVisible(traceMode);
}

void frmConnecting::Load() {
  Topmost(true);
  UpdateStatus(ConnectionStep::State);
}

QString frmConnecting::Line(ConnectionStep step, const QString& text) const {
  const auto item = [](int number) { return EngineControl ? PlainNumber(RecCtrl(number)) : QString(); };
  switch (step) {
    case ConnectionStep::Model:
      return "Device=QV" + item(shared::CTRL_qvx_device);
    case ConnectionStep::FirmwareType:
      return "FW type";
    case ConnectionStep::ControllerType:
      return "PID type=" + UnitPidTypeText;
    case ConnectionStep::FirstFrequency:
      return "F0=";
    case ConnectionStep::Clock:
      return "XTAL Freq=" + QString::number(UnitClockFrequency);
    case ConnectionStep::Channels:
      return "CHANNELS=" + FromBytes(ChannelListText);
    case ConnectionStep::Version:
      return "FW VERSION=" + UnitVersionText;
    case ConnectionStep::Configuration:
      return "CONFIG=" + text;
    case ConnectionStep::GivenUp:
      return "CONFIG: MAX TRIES EXCEEDED";
    case ConnectionStep::State: {
      static const char* const states[] = {"STATUS = Disconnected", "STATUS = Connecting", "",
                                           "STATUS = Connected / Stop", "STATUS = Connected / Run"};
      return states[std::clamp<int>(ConnectionState, LINK_DOWN, LINK_RUNNING)];
    }
    default:
      return text;
  }
}

void frmConnecting::UpdateStatus(ConnectionStep step, const QString& text) {
  if (done.contains(step)) return;
  const bool comesAgain =
      step == ConnectionStep::Configuration || step == ConnectionStep::State || step == ConnectionStep::AnyText;
  if (!comesAgain || text == "OK") done.insert(step);
  pgr->setValue(std::min(pgr->value() + stepOfProgress, pgr->maximum()));
  const QString line = Line(step, text);
  stat->Text("1", stat->fontMetrics().elidedText(line, Qt::ElideRight, pgr->width() - 30));  // channel lists are long
  if (step == ConnectionStep::GivenUp) {
    pgr->hide();
    close();
    return;
  }
  txtConnLog->appendPlainText(line);
}

void ShowConnectionStep(ConnectionStep step, const QString& text) {
  if (auto* window = Loaded<frmConnecting>()) window->UpdateStatus(step, text);
}

}  // namespace app
