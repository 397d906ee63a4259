// A reference of texts that are read as dates, times and numbers. nullptr means that the text is refused.
#pragma once

// `mode` is 1 for a date with a time, 2 for a date and 3 for a time. The month comes first, unless `order` is "dmy" or
// "ymd". Today is 15 June 2007. "~" marks values that only parseDateTimeLeniently() accepts.
inline constexpr struct {
    const char16_t* text;
    int mode;
    const char16_t* value;
    const char16_t* order = u"";
} dateTextCases[] = {
    // dates
    {u"2007-01-31", 2, u"2007-01-31"},
    {u"2007-1-5", 2, u"2007-01-05"},
    {u"1/31/2007", 2, u"2007-01-31"},
    {u" 1 / 31 / 07 ", 2, u"2007-01-31"},
    {u"1.2.2007", 2, u"2007-01-02"},
    {u"1.2.2007", 2, u"2007-02-01", u"dmy"},
    {u"07-2-1", 2, u"2007-02-01", u"ymd"},
    {u"1-2-49", 2, u"2049-01-02"},
    {u"1-2-50", 2, u"1950-01-02"},
    {u"12007-12-31", 2, u"12007-12-31"},
    {u"5/18/20266", 2, nullptr},
    {u"Jan 31, 2007", 2, u"2007-01-31"},
    {u"january 31 2007", 2, u"2007-01-31"},
    {u"31 Jan 2007", 2, u"2007-01-31"},
    {u"31-Jan-07", 2, u"2007-01-31"},
    {u"31. Jan. 2007", 2, u"2007-01-31"},
    {u"2007 Jan 31", 2, u"2007-01-31"},
    {u"Wednesday, January 31, 2007", 2, u"2007-01-31"},
    {u"Wed. Sept 5 2007", 2, u"2007-09-05"},
    {u"2023-02-30", 2, nullptr},
    {u"2/30/2023", 2, nullptr},
    {u"1/31/107", 2, nullptr},
    {u"0000-01-01", 2, nullptr},
    {u"2007-01-31 extra", 2, nullptr},
    {u"2007--01-31", 2, nullptr},
    {u"", 2, nullptr},
    {u"Plum 31, 2007", 2, nullptr},
    {u"Ja 31, 2007", 2, nullptr},
    {u"99999999999-01-31", 2, nullptr},
    {u"31/1/2007", 2, u"~2007-01-31"},
    {u"31.4.25", 2, nullptr, u"dmy"},  // must not be read as a date in 2031
    {u"32.5.25", 2, nullptr, u"dmy"},
    {u"310425", 2, nullptr, u"dmy"},
    {u"31.4.25", 2, u"2031-04-25", u"ymd"},
    {u"1/31", 2, u"~2007-01-31"},
    {u"31.1.", 2, u"~2007-01-31", u"dmy"},
    {u"5 Mar", 2, u"~2007-03-05"},
    {u"2/29", 2, nullptr},
    {u"013107", 2, u"~2007-01-31"},
    {u"31012007", 2, u"~2007-01-31", u"dmy"},
    {u"31012007", 2, nullptr},
    {u"20070131", 2, u"~2007-01-31"},
    {u"20010203", 2, u"~2001-02-03", u"dmy"},
    {u"12345", 2, nullptr},
    {u"2007-01-31 00:00:00", 2, u"~2007-01-31"},
    {u"2007-01-31 00:00:01", 2, nullptr},

    // times
    {u"23:59:50", 3, u"23:59:50:000000"},
    {u"9:05", 3, u"09:05:00:000000"},
    {u"10:20:30.5", 3, u"10:20:30:500000"},
    {u"10:20:30:000500", 3, u"10:20:30:000500"},
    {u"10:20:30,1234567", 3, u"10:20:30:123456"},
    {u"12:05 am", 3, u"00:05:00:000000"},
    {u"12:05PM", 3, u"12:05:00:000000"},
    {u"9 p", 3, u"21:00:00:000000"},
    {u"13:00 pm", 3, nullptr},
    {u"24:00", 3, nullptr},
    {u"10:60", 3, nullptr},
    {u"10:", 3, nullptr},
    {u"10:20:30:", 3, nullptr},
    {u"-1:20", 3, nullptr},
    {u"9", 3, u"~09:00:00:000000"},
    {u"930", 3, u"~09:30:00:000000"},
    {u"143015", 3, u"~14:30:15:000000"},
    {u"2460", 3, nullptr},
    {u"1899-12-30 10:20:30", 3, u"~10:20:30:000000"},
    {u"10 15 20", 3, nullptr},

    // dates with times
    {u"2007-01-31 10:20:30", 1, u"2007-01-31 10:20:30:000000"},
    {u"2007-01-31T10:20", 1, u"2007-01-31 10:20:00:000000"},
    {u"1/31/07 9:05 pm", 1, u"2007-01-31 21:05:00:000000"},
    {u"Jan 31, 2007, 10:20", 1, u"2007-01-31 10:20:00:000000"},
    {u"2007-01-31", 1, u"2007-01-31 00:00:00:000000"},
    {u"2007-01-31 25:00", 1, nullptr},
    {u"10:20:30", 1, nullptr},
    {u"20070131 1020", 1, u"~2007-01-31 10:20:00:000000"},
};

// Texts that are read as numbers. `neutral` is the number if the region does not matter. `point` and `comma` are the
// numbers in regions with a decimal point or a decimal comma. If the user types the text, a region with a comma can
// give another number, which is in `typed`.
inline constexpr struct {
    const char16_t *text, *neutral, *point, *comma;
    const char16_t* typed = comma;
} numberTextCases[] = {
    {u"12.5", u"12.5", u"12.5", u"12.5"},
    {u" -12.50 ", u"-12.5", u"-12.5", u"-12.5"},
    {u"+.5", u"0.5", u"0.5", u"0.5"},
    {u"5.", u"5", u"5", u"5"},
    {u"1.5e3", u"1500", u"1500", u"1500"},
    {u"1E-2", u"0.01", u"0.01", u"0.01"},
    {u"12,5", nullptr, nullptr, u"12.5"},
    {u"1,234.5", nullptr, u"1234.5", nullptr},
    {u"1.234,5", nullptr, nullptr, u"1234.5"},
    {u"1,234", nullptr, u"1234", u"1.234"},
    {u"1.234", u"1.234", u"1.234", u"1.234", u"1234"},
    {u"-15.000", u"-15", u"-15", u"-15", u"-15000"},
    {u"0.125", u"0.125", u"0.125", u"0.125"},
    {u"0,125", nullptr, nullptr, u"0.125"},
    {u"1.2345", u"1.2345", u"1.2345", u"1.2345"},
    {u"1234.567", u"1234.567", u"1234.567", u"1234.567"},
    {u"1.234.567", nullptr, nullptr, u"1234567"},
    {u"1,234,567", nullptr, u"1234567", nullptr},
    {u"12,34,567", nullptr, nullptr, nullptr},
    {u"1234,567", nullptr, nullptr, u"1234.567"},
    {u"1.2.3", nullptr, nullptr, nullptr},
    {u"1e400", nullptr, nullptr, nullptr},
    {u"1e-400", u"0", u"0", u"0"},
    {u"0x10", nullptr, nullptr, nullptr},
    {u"inf", nullptr, nullptr, nullptr},
    {u"nan", nullptr, nullptr, nullptr},
    {u"12 apples", nullptr, nullptr, nullptr},
    {u"1 2", nullptr, nullptr, nullptr},
    {u"- 5", nullptr, nullptr, nullptr},
    {u"--5", nullptr, nullptr, nullptr},
    {u"1e", nullptr, nullptr, nullptr},
    {u".", nullptr, nullptr, nullptr},
    {u"-", nullptr, nullptr, nullptr},
    {u"", nullptr, nullptr, nullptr},
};
