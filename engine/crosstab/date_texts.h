// Dates of a source whose database has no type for them: they come as texts, written like 2025-01-31.
#pragma once

#include "engine/model/instance.h"

#include <utility>
#include <vector>

// What is known of the texts of a column.
enum class DateTexts : std::uint8_t {
    guessed,  // nothing: they are dates when all are written like 2025-01-31, or like 08:30:00
    asked,    // date() or time() takes them: these read days and times themselves, but not 2025-01-31T08:30
    known,    // they are dates, however they are written, also where nobody has entered any
};

// Such texts are dates or times from then on; false: they stay texts.
bool readDates(VX_INSTANCE& source, int column, DateTexts texts = DateTexts::guessed);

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
