#pragma once

// The window in which the program lives.
#include "app/mainwindow/frm_main.h"
