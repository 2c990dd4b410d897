#pragma once

#include <QStringList>
#include <functional>

namespace app {

class HookBase {
 public:
  HookBase(const HookBase&) = delete;
  virtual bool IsConnected() const = 0;
  virtual void Disconnect() = 0;

  const char* const name;

 protected:
  explicit HookBase(const char* name);
  ~HookBase();
};

// What an area needs done by one above it. It declares the hook in its hooks.h and calls it like a function; the owner
// connects it when the program starts:
//   inline Hook<void()> LoadAlarms{"LoadAlarms"};
//   hooks::LoadAlarms = LoadAlarms;
// Unconnected, as in the tests of one area, it does what `alone` does, or nothing.
template <class Signature>
class Hook;

template <class Result, class... Arguments>
class Hook<Result(Arguments...)> final : public HookBase {
 public:
  using Function = std::function<Result(Arguments...)>;

  explicit Hook(const char* name, Function alone = {}) : HookBase(name), alone(std::move(alone)) {}

  void operator=(Function function) { connected = std::move(function); }
  bool IsConnected() const override { return bool(connected); }
  void Disconnect() override { connected = nullptr; }

  Result operator()(Arguments... arguments) const {
    if (connected) return connected(arguments...);
    return alone ? alone(arguments...) : Result();
  }

 private:
  Function connected, alone;
};

QStringList UnconnectedHooks();  // by name, sorted
void DisconnectHooks();          // all of them

}  // namespace app
