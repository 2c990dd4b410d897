#pragma once

namespace platform {

// Lives while somebody runs events by hand, as the functions of wait.h do. An event loop needs none.
class Waiting {
 public:
  Waiting();
  ~Waiting();
  Waiting(const Waiting&) = delete;
};

// The present event runs inside the handler of another, which waits: for the unit, a question, a menu or a window.
bool AnyHandlerWaits();

}  // namespace platform
