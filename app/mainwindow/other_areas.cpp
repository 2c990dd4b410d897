#include "app/mainwindow/other_areas.h"

namespace app {

OtherAreasOfMain OtherAreas;

}  // namespace app
