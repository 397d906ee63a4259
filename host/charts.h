// Charts in colours that go together, in place of pure red, green and blue.
#pragma once

#include "orvex/types.h"

void colorChart(VX_HANDLE report, const char16_t* chart);  // as soon as the report has made it
