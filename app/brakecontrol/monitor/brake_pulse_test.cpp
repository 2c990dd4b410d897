/*
 * Sends one timed brake pulse and judges the power supplies by the current they draw. Start puts
 * the unit into fixed brake mode, Tick sends the level after a short wait, samples the supplies
 * until the pulse is over, then releases the brakes and adds the verdicts. Report hands the whole
 * text so far to the listener, not just the new lines.
 */
#include "app/brakecontrol/monitor/brake_pulse_test.h"

#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

void BrakePulseTest::Start(float pulseLevel, float pulseSeconds) {
  if (IsRunning()) return;
  if (!IsBenchFreeFor("a brake test")) return;
  level = pulseLevel;
  seconds = pulseSeconds;
  supplies = {};
  report.clear();
  pulseStart.Set(0.05);  // the unit changes its mode first
  pulseEnd.Clear();
  timer.start();
  brakes.Hold();
  Report(QString(level > 50 ? "Brake Test (100%)" : "Connection Test (short pulse)") + '\n' + QString(33, '-') + '\n');
  SendByProgram(CMD_MODE, float(TM_BRAKE));
}

void BrakePulseTest::Tick() {
  if (!pulseStart.Passed()) return;
  // The length of the pulse counts from the moment the level is sent, not from Start.
  if (!pulseEnd.IsSet()) {
    pulseEnd.Set(seconds);
    SendBrakes(float(level), SendByProgram);
    Report(PlainNumber(level) + "% pulse sent\n");
  }
  for (int key = CH_CAN_VRX1; Supply & supply : supplies) {
    const float current = EngineControl->ChValue(key);
    supply.mostCurrent = std::max(supply.mostCurrent, current);
    // A negative reading stands for a status, whose code is in the raw value; a negative code
    // later takes the place of the measured current in Verdicts.
    if (current < 0) supply.statusCode = ToLong(EngineControl->ChRaw(key));
    ++key;
  }
  if (!pulseEnd.Passed()) return;
  timer.stop();
  brakes.Release();
  Report(Verdicts());
}

void BrakePulseTest::Interrupt() {
  timer.stop();
  Report("Test interrupted\n");
}

QString BrakePulseTest::Verdicts() const {
  QString lines;
  for (int number = 1; const Supply& supply : supplies) {
    const QString measured = QString("%1 (current=%2A )")
                                 .arg(supply.mostCurrent >= 1 ? "OK." : "NOK.", FormatDecimals(supply.mostCurrent, 1));
    lines +=
        QString(" VRX%1: %2\n").arg(number++).arg(supply.statusCode < 0 ? VrxStatusText(supply.statusCode) : measured);
  }
  return lines;
}

void BrakePulseTest::Report(const QString& lines) {
  report += lines;
  changed(report);
}

}  // namespace app
