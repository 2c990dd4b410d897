// Runs each benchmark in a process of its own, as tests are run: the program starts only once in a process, and what
// one benchmark leaves behind would be measured with the next. Ends with 1 when one has failed.
#include <benchmark/benchmark.h>

#include <QProcess>
#include <cstdio>

static const char aloneMark[] = "TORVANE_BENCHMARK_ALONE";

// Of those that the arguments choose, without their own arguments.
static QStringList BenchmarkNames(const QString& program, const QStringList& arguments) {
  QProcess list;
  list.start(program, arguments + QStringList("--benchmark_list_tests"));
  list.waitForFinished(-1);
  QStringList names;
  for (const QString& line : QString(list.readAll()).split('\n', Qt::SkipEmptyParts)) names += line.section('/', 0, 0);
  names.removeDuplicates();
  return names;
}

static int RunOneByOne(const QString& program, const QStringList& arguments, const QStringList& names) {
  int result = 0;
  for (const QString& name : names) {
    if (QProcess::execute(program, arguments + QStringList("--benchmark_filter=^" + name + "(/|$)")) == 0) continue;
    std::fprintf(stderr, "%s has failed\n", qPrintable(name));
    result = 1;
  }
  return result;
}

struct FailureReporter : benchmark::ConsoleReporter {
  FailureReporter() : ConsoleReporter(OO_None) {}
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) hasFailed = hasFailed || run.error_occurred;
    ConsoleReporter::ReportRuns(runs);
  }
  bool hasFailed = false;
};

int main(int argc, char** argv) {
  const QStringList arguments(argv + 1, argv + argc);
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  if (!qEnvironmentVariableIsSet(aloneMark)) {
    qputenv(aloneMark, "1");
    const QStringList names = BenchmarkNames(argv[0], arguments);
    if (names.size() > 1) return RunOneByOne(argv[0], arguments, names);
  }
  FailureReporter reporter;
  benchmark::RunSpecifiedBenchmarks(&reporter);
  benchmark::Shutdown();
  return reporter.hasFailed;
}
