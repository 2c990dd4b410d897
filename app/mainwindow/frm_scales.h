#pragma once

namespace app {

void ShowScales();  // of the chart: frmScales, which stays open beside it

}  // namespace app
