#pragma once

#include <vector>

#include "platform/forms/sheet.h"

// The pages of the dyno report: of the tests that are shown on the chart, by the report options.
namespace app {

struct ComposedPages {
  std::vector<platform::Sheet> sheets;
  QStringList failures;  // to be told; the pages are good without what failed
};

int CountReportPages();  // 0 when no test is shown
// Pages count from 1. The operator's chart is as before afterwards.
ComposedPages ComposeReportPages(const QPageLayout& paper, int first, int last);
// One page with the logo, on which `draw` goes on.
ComposedPages ComposeOwnPage(const QPageLayout& paper, const std::function<void(platform::Sheet&)>& draw);

}  // namespace app
