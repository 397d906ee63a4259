// The formats of numbers, dates and money in the language of the desktop.
#pragma once

#include "platform/settings/regional.h"

// Reads the environment variables LC_ALL, LC_NUMERIC, LC_TIME, LC_MONETARY and LANG. Without them, or if they say C or
// POSIX, returns the defaults.
RegionalSettings regionOfDesktop();
