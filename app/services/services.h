#pragma once

// The services that every window of the program shares.
#include "app/services/bench_values.h"
#include "app/services/channel_texts.h"
#include "app/services/clipboard.h"
#include "app/services/correction_factor.h"
#include "app/services/file_dialogs.h"
#include "app/services/language.h"
#include "app/services/messages.h"
#include "app/services/numbers.h"
#include "app/services/offers.h"
#include "app/services/pictures.h"
#include "app/services/program.h"
#include "app/services/settings.h"
#include "app/services/startup.h"
#include "app/services/units.h"
#include "app/services/utilities.h"
#include "app/services/vehicles.h"
