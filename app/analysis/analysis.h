#pragma once

// Working with tests: their properties and comments, averages, filters, comparisons, and the live tables.
#include "app/analysis/frm_comment.h"
