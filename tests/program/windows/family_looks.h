#pragma once

#include <gtest/gtest.h>

#include "platform/forms/form.h"

// What all windows have in common, on all their tabs.
testing::AssertionResult IsOfTheFamily(platform::Form& window);
