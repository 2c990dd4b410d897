#pragma once

#include <QString>
#include <functional>

#include "platform/forms/form.h"

// What the services need of the areas above them. Their owners set it when the program starts; until then nothing
// happens.
namespace app {

struct AreasAbove {
  std::function<void()> LoadChannelSettings;                                  // into the engine's channels
  std::function<void()> SaveAllSettings;                                      // the whole configuration
  std::function<void(platform::Form&, int& key, int shift)> HandleRemoteKey;  // the function keys of the bench
  std::function<void(const QString& name)> NameNextTest;
};
extern AreasAbove Above;

}  // namespace app
