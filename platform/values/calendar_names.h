// Names of months and days in one language.
#pragma once

#include <string>

struct CalendarNames {
    std::string locale;
    std::u16string months[2][12], weekdays[2][7];  // whole and abbreviated; Sunday is the first day
    int firstWeekday = 0;                          // where weeks begin; 0 is Sunday
};

// They stay valid until the end of the program.
const CalendarNames& calendarNames(const std::string& locale);
