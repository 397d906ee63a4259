// Colours of series and items. The argument `kind` chooses the colour: 0 foreground, 1 background, 2 shade, others:
// line.
#pragma once

#include "orvex/types.h"

#include <cstdint>

int itemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t* color);
int setItemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t color);
int seriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t* color);
int setSeriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t color);
