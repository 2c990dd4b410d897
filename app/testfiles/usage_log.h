#pragma once

#include <QString>
#include <cstdint>

// The life of the bench: its runs, its running hours, the runs left until maintenance, and a log of them.
namespace app {

struct UsageCounters {
  int32_t tests = 0;
  double hours = 0;
  int32_t maintenance = 0;  // goes on below 0
};
extern UsageCounters Usage;

void OpenUsageLog();  // once, at the start
void CloseUsageLog();
void WriteUsageLogLine(int level, const QString& text);  // 0 program, 1 run, 3 end

void CountFinishedTest();  // when a recording starts
void AddRunTime();         // for every second in which the rollers turn

void CheckMaintenanceNotice();  // tells the operator that maintenance is due
void ResetMaintenanceCounter();

}  // namespace app
