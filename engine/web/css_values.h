// Colours and lengths in the notation of style sheets.
#pragma once

#include "engine/model/instance.h"

#include <cstdint>
#include <string>

// Returns a colour as an RGB value. If `knowsNames` is true, system colours are written by name, such as "window", or
// as "transparent" if they are not in the list of names.
std::u16string cssColor(std::uint32_t color, bool knowsNames);

// Adds the unit "px" to a length that is not 0. Browsers ignore lengths without a unit in most pages that have a
// document type.
std::u16string cssPixels(int pixels);
// Returns a length with its unit. `positions` are pixels if the report measures in pixels, otherwise thousandths of an
// inch.
std::u16string cssLength(int positions, DisplayUnits units);
