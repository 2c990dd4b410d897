#pragma once

#include <QString>

#include "app/services/hook.h"
#include "platform/forms/form.h"

// What the services need of the areas above them.
namespace app::hooks {

inline Hook<void()> LoadChannelSettings{"LoadChannelSettings"};       // into the engine's channels
inline Hook<void()> SaveAllSettings{"SaveAllSettings"};               // the whole configuration
inline Hook<void(const QString& name)> StoreSetting{"StoreSetting"};  // one of it, by "section/key"
inline Hook<void(const QString& name)> NameNextTest{"NameNextTest"};

// The function keys of the bench; one that was taken becomes 0.
inline Hook<void(int& key, int shift)> HandleRemoteKey{"HandleRemoteKey"};

}  // namespace app::hooks
