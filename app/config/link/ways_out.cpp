#include "app/config/link/ways_out.h"

#include "app/services/services.h"

namespace app {

struct OutputOwner {
  QPointer<QObject> object;
  std::function<void(WayOut)> release;
};
static std::vector<OutputOwner> outputOwners;

static bool IsGone(const OutputOwner& owner) {
  auto* window = qobject_cast<platform::Form*>(owner.object);
  return !owner.object || (window && !platform::OpenForms().contains(window));
}

void OnWayOut(QObject* owner, std::function<void(WayOut)> release) {
  std::erase_if(outputOwners, [](const OutputOwner& one) { return !one.object; });
  outputOwners.push_back({owner, std::move(release)});
}

void TellWayOut(WayOut way) {
  const std::vector<OutputOwner> owners = outputOwners;  // more may come meanwhile
  for (const OutputOwner& owner : owners) {
    if (!IsGone(owner)) Quietly([&] { owner.release(way); });
  }
}

}  // namespace app
