#pragma once

// The services that every window of the program shares.
#include "app/services/messages.h"
