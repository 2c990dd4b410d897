// Runs the tests of a folder as the program would run: with an application object, but no screen, and a home of its
// own.
#include <gtest/gtest.h>

#include <QApplication>
#include <QTemporaryDir>

// Qt and its font libraries keep some memory until the process ends. The other two save a quarter of the time.
extern "C" const char* __asan_default_options() {
  return "detect_leaks=0:quarantine_size_mb=48:malloc_context_size=6";
}

int main(int argc, char** argv) {
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  QTemporaryDir home;
  qputenv("TORVANE_HOME", home.path().toUtf8());
  qputenv("CUPS_SERVER", "/nowhere");  // the paper of this PC's printer changes no report
  QApplication application(argc, argv);
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
