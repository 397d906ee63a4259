// Names of months and weekdays in one language.
#pragma once

#include <string>

struct CalendarNames {
    std::string locale;
    std::u16string months[2][12], weekdays[2][7];  // full names [0] and abbreviations [1]; weekdays begin with Sunday
    int firstWeekday = 0;                          // the first day of the week; 0 is Sunday
};

// Returns the names for a locale. They stay valid until the process ends.
const CalendarNames& calendarNames(const std::string& locale);
