#pragma once

#include <QApplication>
#include <QTemporaryDir>
#include <cstdio>
#include <ctime>

#include "app/services/services.h"

// What the program needs around it, without a screen and with a home of its own.
class OffscreenApplication {
 public:
  OffscreenApplication() {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Without a screen Qt warns of every window that is raised.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
      if (!text.startsWith("This plugin does not support")) std::fprintf(stderr, "%s\n", qPrintable(text));
    });
    qputenv("TORVANE_HOME", home.path().toUtf8());
    platform::ApplyLooks(application.emplace(count, arguments));
  }

 private:
  QTemporaryDir home;
  int count = 1;
  char name[10] = "benchmark";
  char* arguments[2] = {name, nullptr};
  std::optional<QApplication> application;
};

inline double CpuSeconds(clockid_t clock = CLOCK_THREAD_CPUTIME_ID) {
  timespec time{};
  clock_gettime(clock, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}
