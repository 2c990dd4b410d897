/*
 * Keeps a list of the living hooks, which enter it when constructed and leave it when destroyed.
 */
#include "app/services/hook.h"

namespace app {

// Built on first use, because global hooks of different source files have no fixed order of
// construction.
static QList<HookBase*>& AllHooks() {
  static QList<HookBase*> all;
  return all;
}

HookBase::HookBase(const char* name) : name(name) {
  AllHooks() << this;
}

HookBase::~HookBase() {
  AllHooks().removeOne(this);
}

QStringList UnconnectedHooks() {
  QStringList names;
  for (const HookBase* hook : AllHooks()) {
    if (!hook->IsConnected()) names << hook->name;
  }
  names.sort();
  return names;
}

void DisconnectHooks() {
  for (HookBase* hook : AllHooks()) hook->Disconnect();
}

}  // namespace app
