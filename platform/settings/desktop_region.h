// What the desktop's language says about numbers, dates and money.
#pragma once

#include "platform/settings/regional.h"

// By the variables LC_ALL, LC_NUMERIC, LC_TIME, LC_MONETARY and LANG; without them, or for C and POSIX, the defaults.
RegionalSettings regionOfDesktop();
