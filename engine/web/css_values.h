// Colours and lengths as style sheets of pages write them.
#pragma once

#include "engine/model/instance.h"

#include <cstdint>
#include <string>

std::u16string cssColor(std::uint32_t color, bool knowsNames);  // of the system

// Without a unit browsers ignore a length in every page that has a document type.
std::u16string cssPixels(int pixels);
// Positions of a page: pixels for a report that counts in them, thousandths of an inch for others.
std::u16string cssLength(int positions, DisplayUnits units);
