#pragma once

#include <functional>
#include <vector>

#include "tests/program/safety/safety_bench.h"

// One window of the program, and how the operator comes to it.
struct WindowWay {
  enum Condition { Always = 0, NeedsTests = 1, NeedsLink = 2, AlsoInRun = 4, Unasked = 8 };  // Unasked: by an event
  const char* name;
  std::function<void(WholeProgram&)> open;
  int conditions = Always;
  const char* from = "frmMain";  // the window that has to be open for it
};

const std::vector<WindowWay>& AllWindows();

// Opens the window, modal or not, does the work in it and closes it. False when it did not appear.
bool VisitWindow(WholeProgram& program, const WindowWay& way, const std::function<void(platform::Form&)>& work);
