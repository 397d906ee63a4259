// The colours of series and items by a number, as scripts ask for them: 0 foreground, 1 background, 2 shade, others:
// line.
#pragma once

#include "orvex/types.h"

#include <cstdint>

int itemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t* color);
int setItemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t color);
int seriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t* color);
int setSeriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t color);
