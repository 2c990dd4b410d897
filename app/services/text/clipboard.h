#pragma once

#include "platform/forms/flex_grid.h"

namespace app {

// Headings and rows, without the heading columns: TAB between cells, CR after a row.
void CopyTableToClipboard(const platform::FlexGrid& grid);

// Replaces the grid's rows by those of the clipboard; "," becomes ".". A first line without a number at its beginning
// is the headings. At most `maximumRows` unless that is 0. Without a row to paste the grid stays as it is, and the
// answer is false.
bool PasteTableFromClipboard(platform::FlexGrid& grid, int maximumRows = 0);

}  // namespace app
