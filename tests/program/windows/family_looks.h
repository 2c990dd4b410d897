#pragma once

#include <gtest/gtest.h>

#include "platform/forms/form.h"

// Fails, on any tab, on text without contrast, a "-0", a picture button without a tooltip, a frame in a frame, an OK
// that is not the default button, and two controls with the same Alt key.
testing::AssertionResult IsOfTheFamily(platform::Form& window);
