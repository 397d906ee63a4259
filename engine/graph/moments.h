// Calculations with dates and times, for the ticks of an axis.
#pragma once

#include "engine/graph/codes.h"
#include "platform/values/date_time.h"

#include <cstdint>

VX_DATETIME grAddUnits(const VX_DATETIME& moment, std::int64_t count,
                       GraphUnit unit);        // any unit from GraphUnit::years to GraphUnit::microseconds
VX_DATETIME grAtMidnight(VX_DATETIME moment);  // a date without a time stays without one
double grSecondsBetween(const VX_DATETIME& from, const VX_DATETIME& to);
double grMonthsBetween(const VX_DATETIME& from, const VX_DATETIME& to);
