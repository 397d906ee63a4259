// Dates of a source whose database has no type for them: they come as texts, written like 2025-01-31.
#pragma once

#include "engine/model/instance.h"

#include <utility>
#include <vector>

// A column whose texts are all written like dates, or times, holds these from then on; false: they are not. Where they
// are known to be some, they may be written in any way: 2025-01-31T08:30.
bool readDates(VX_INSTANCE& source, int column, bool inAnyWay = false);

// The dates of the source are texts, or its texts dates, for as long as this lives.
class OtherDates {
public:
    enum class As : std::uint8_t { texts, dates };
    OtherDates(VX_INSTANCE& source, As as);
    ~OtherDates();
    OtherDates(const OtherDates&) = delete;
    OtherDates& operator=(const OtherDates&) = delete;
    bool any() const { return !changed_.empty(); }

private:
    VX_INSTANCE& source_;
    std::vector<std::pair<int, ColumnType>> changed_;  // with the type that they had
};
