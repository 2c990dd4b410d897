#pragma once

// The services that every window of the program shares.
#include "app/services/language.h"
#include "app/services/messages.h"
#include "app/services/numbers.h"
#include "app/services/program.h"
#include "app/services/settings.h"
