#pragma once

#include <gtest/gtest.h>

#include "platform/forms/form.h"

// Fails, on any tab, on text without contrast, a "-0", a picture button without a tooltip, a frame in a frame, an OK
// that is not the default button, two controls with the same Alt key, and a Tab key that sticks or leaves the reading
// order.
testing::AssertionResult IsOfTheFamily(platform::Form& window);
