#include "app/testfiles/usage_log.h"

#include <QDateTime>
#include <QFile>
#include <limits>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/places.h"
#include "platform/text.h"
#include "platform/wait.h"

namespace app {

UsageCounters Usage;

// Never part of a configuration that travels in a file.
static const QString owner = "tv_common", section = "log";

static double Stored(const QString& key) {
  return TextValue(platform::Settings().Get(owner, section, key));
}

static void Store(const QString& key, double number) {
  platform::Settings().Set(owner, section, key, SpacedNumber(number, 15));
}

static int32_t MaintenanceInterval() {
  constexpr int usual = 1000;
  const int interval = ToInteger(Stored("maintenance_counter_restart"));
  if (interval != 0) return interval;
  platform::Settings().Set(owner, section, "maintenance_counter_restart", QString::number(usual));
  return usual;
}

static QFile& Log() {
  static QFile file;
  return file;
}

static void Write(const QString& line) {
  if (!Log().isOpen()) return;
  Log().write(platform::ToBytes(line + "\r\n"));
  Log().flush();
}

void WriteUsageLogLine(int level, const QString& text) {
  Write(QString::number(level).rightJustified(3, '0') + ' ' + QTime::currentTime().toString("HH:mm:ss") + ": " + text);
}

void OpenUsageLog() {
  Usage.tests = ToLong(Stored("number_of_tests"));
  Usage.hours = Stored("hour_counter");
  const int32_t interval = MaintenanceInterval();
  const QString maintenance = platform::Settings().Get(owner, section, "maintenance_counter");
  Usage.maintenance = maintenance.isEmpty() ? interval : ToLong(TextValue(maintenance));

  Log().close();
  Log().setFileName(platform::DataFolder() + "tv.log");
  Log().open(QIODevice::Append);
  Write(QString(29, '-') + "\r\n");
  WriteUsageLogLine(
      0, QDate::currentDate().toString(Qt::ISODate) + " # Torvane Start Ver: " + ProgramDate + '/' + ProgramVersion);
  WriteUsageLogLine(0, "Number of tests: " + QString::number(Usage.tests));
  WriteUsageLogLine(0, "Run time (hours): " + FormatDecimals(Usage.hours, 2));
  WriteUsageLogLine(0, "Maintenance Counter: " + QString::number(Usage.maintenance));
  WriteUsageLogLine(0, {});
}

void CloseUsageLog() {
  Store("hour_counter", Usage.hours);
  Store("maintenance_counter", Usage.maintenance);
  WriteUsageLogLine(3, "Torvane End");
  Log().close();
}

void CountFinishedTest() {
  if (Usage.tests == std::numeric_limits<int32_t>::max()) Usage.tests = 0;
  ++Usage.tests;
  --Usage.maintenance;
  platform::Settings().Set(owner, section, "number_of_tests", QString::number(Usage.tests));
  Store("maintenance_counter", Usage.maintenance);
}

void AddRunTime() {
  static int seconds = 0;
  Usage.hours += 1.0 / 3600;
  if (++seconds < 60) return;
  seconds = 0;
  Store("hour_counter", Usage.hours);
}

void CheckMaintenanceNotice() {
  if (Usage.maintenance > 0 || Config.enable_maintenance_notice != 1) return;
  platform::RunEvents();
  ShowMessage(LangText(texts::MaintenanceDue), MessageIcon::Warning);
}

void ResetMaintenanceCounter() {
  Usage.maintenance = MaintenanceInterval();
  WriteUsageLogLine(0, "Maintenance Counter RESET: " + QString::number(Usage.maintenance));
}

}  // namespace app
