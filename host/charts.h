// Charts in colours that go together, in place of pure red, green and blue.
#pragma once

#include "orvex/types.h"

void colorChart(VX_HANDLE chart);  // as soon as a report has made it
// Of a report within nobody hears who does not ask it. Once is enough, as soon as the report around it has rows.
void colorChartsWithin(VX_HANDLE report);
