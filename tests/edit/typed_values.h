// Texts that users type, and the values that they mean. They mean the same in fields, lists, conditions, pasted rows
// and web pages. nullptr: the text could mean several values or none, so it is refused.
#pragma once

// Today is 15 June 2026.
inline constexpr struct {
    // The region decides the order of day and month and the signs in numbers. "5/18/1996" is a
    // date in en_US, and "18/5/96" is the same day in en_GB. A text that does not fit is not
    // rearranged until it does: "31/4/25" is refused in en_US, as April has 30 days, and does not
    // become 25 April 2031.
    const char* region;
    // This is the column type in the report definition. The tests also take its first letter to
    // choose between a date and a number for conditions and arguments, so a new type here needs a
    // change there.
    const char* type;
    // In numbers, the digits after a sign show what it can mean. In de_DE, "1.500" is 1500 because
    // three digits follow the point, but "12.50" is 12.5, and "0.125" stays a fraction because no
    // group starts with a lone zero. In en_US, "12,50" and "0,125" are refused, as the comma there
    // can only separate thousands.
    const char* typed;
    // The value is compared as text, so it must be spelled as the tests write out stored values:
    // dates as year, month and day with leading zeros, numbers with a decimal point but without
    // separators or zeros at the end. "1,234.50" is "1234.5", and "1.23457E+11" is "123457000000".
    const char* value;
} typedValues[] = {
    {"en_US", "date", "5/18/1996", "1996-05-18"},
    {"en_US", "date", "05/18/96", "1996-05-18"},
    {"en_US", "date", "May 18, 1996", "1996-05-18"},
    {"en_US", "date", "18.5.1996", "1996-05-18"},
    {"en_US", "date", "5/18", "2026-05-18"},
    {"en_US", "date", "2/29/25", nullptr},
    {"en_US", "date", "31/4/25", nullptr},
    {"en_US", "date", "310107", nullptr},
    {"en_US", "date", "5/18/20266", nullptr},
    {"de_DE", "date", "18.5.1996", "1996-05-18"},
    {"de_DE", "date", "18. Mai 1996", "1996-05-18"},
    {"de_DE", "date", "180596", "1996-05-18"},
    {"de_DE", "date", "31.4.25", nullptr},
    {"de_DE", "date", "29.02.25", nullptr},
    {"de_DE", "date", "32.5.25", nullptr},
    {"de_DE", "date", "310925", nullptr},
    {"en_GB", "date", "18/5/96", "1996-05-18"},
    {"en_GB", "date", "31/11/25", nullptr},
    {"fr_FR", "date", "18 mai 1996", "1996-05-18"},
    {"fr_FR", "date", "31/06/25", nullptr},
    {"pt_BR", "date", "31/09/25", nullptr},
    {"hu_HU", "date", "1996. 05. 18.", "1996-05-18"},
    {"sv_SE", "date", "96-05-18", "1996-05-18"},
    {"sv_SE", "date", "31.12.99", "1999-12-31"},
    {"sv_SE", "date", "25-02-29", nullptr},
    {"ja_JP", "date", "2031/4/25", "2031-04-25"},

    {"en_US", "number", "1,234.50", "1234.5"},
    {"en_US", "number", "1.23457E+11", "123457000000"},
    {"en_US", "number", "1.234,50", nullptr},
    {"en_US", "number", "12,50", nullptr},
    {"en_US", "number", "0,125", nullptr},
    {"de_DE", "number", "1.234,50", "1234.5"},
    {"de_DE", "number", "1.500", "1500"},
    {"de_DE", "number", "12.50", "12.5"},
    {"de_DE", "number", "0.125", "0.125"},
    {"de_DE", "number", "1,234.50", nullptr},
    {"de_CH", "number", "1'234.50", "1234.5"},
    {"de_CH", "number", "12,50", nullptr},
    {"fr_FR", "number", "1 234,50", "1234.5"},
    {"fr_FR", "number", "1.234,50", nullptr},
    {"pl_PL", "number", "1 234,50", "1234.5"},
    {"tr_TR", "number", "1.234.567", "1234567"},
};

// Texts typed into a field that has a format and already holds a value
inline constexpr struct {
    // The region still matters when the field has a format. With yyyy-mm-dd, "240518" is refused
    // in de_DE, where it could be 24 May 2018 or 18 May 2024. In en_US it is accepted, as 24
    // cannot be a month and only the year can come first. "121212" is accepted in de_DE because
    // every order gives the same day.
    const char* region;
    // The type decides what happens to parts that are not typed. In a datetime field that shows
    // the time, typing only "2024-03-06" sets the time to 00:00:00. If the format shows only the
    // date, "3/6/2024" keeps the old time 10:11:12, which the user could not see.
    const char* column;
    // The format can overrule the order of the region: with dd/mm/yyyy, "04/05/2025" is 4 May even
    // in en_US. It also gives signs their meaning, so "50%" is stored as 0.5, and "(12.50)" as
    // -12.5 if the format has such a section for negative numbers. The entry must begin with
    // "edit.", which the test cuts off to build the variant with a list.
    const char* field;
    // The old value helps to complete the new one. From 1947-05-18, "5/18/48" changes only the
    // year and gives 1948, but "5/19/48" changes the day too and gives 2048. From 1999, "5/18/02"
    // goes on to 2002, not back to 1902. With mm/yyyy, the hidden day 31 becomes 28 when "02/2025"
    // is typed, as February 2025 has no day 31. With "null", nothing can be kept.
    const char* before;
    // Digits without separators are accepted if they can be divided in one sensible way.
    // "1805230930" is 18 05 23 09 30, "180520230930" has the year in four digits, and in
    // "18052026930" the hour has only one digit. "180520266" is refused, as the 6 left after the
    // year is not a full time. A contradiction such as "20:30 am" is refused too.
    const char* typed;
    // Texts stand here without the quotes that they need in `before`. In the format @@-@@, "a--bd"
    // gives "a-bd": the first hyphen fills a place for a character, and only the second one comes
    // from the format. Times are written with seconds: "10:11" keeps the hidden 12 seconds, but
    // "10:11:00" replaces them, because the user typed them.
    const char* value;
} typedInFormats[] = {
    {"en_US", "date", "edit.format=\"dd/mm/yyyy\"", "2024-05-04", "04/05/2025", "2025-05-04"},
    {"en_US", "date", "edit.format=\"dd/mm/yyyy\"", "2024-05-04", "31/04/25", nullptr},
    {"sv_SE", "date", "edit.format=\"dd/mm/yyyy\"", "2024-05-04", "31/04/25", nullptr},
    {"en_US", "date", "edit.format=\"yyyymmdd\"", "2024-05-04", "20241106", "2024-11-06"},
    {"en_US", "date", "edit.format=\"m/d/yy\"", "1947-05-18", "5/18/48", "1948-05-18"},
    {"en_US", "date", "edit.format=\"m/d/yy\"", "1947-05-18", "5/19/47", "1947-05-19"},
    {"en_US", "date", "edit.format=\"m/d/yy\"", "1947-05-18", "5/19/48", "2048-05-19"},
    {"en_US", "date", "edit.format=\"m/d/yy\"", "1999-05-18", "5/18/02", "2002-05-18"},
    {"en_US", "date", "edit.format=\"mm/yyyy\"", "2024-01-31", "02/2025", "2025-02-28"},
    {"en_US", "date", "edit.format=\"mm/yyyy\"", "2024-01-31", "3/5/2025", "2025-03-05"},
    {"en_US", "date", "edit.format=\"dd.mm.\"", "2019-01-31", "04.05", "2019-05-04"},
    {"en_US", "date", "edit.format=\"dd.mm.\"", "2019-01-31", "4/5", "2019-05-04"},

    // These fields show the year first. In a region that does not, a date such as 25-07-04 is refused, because its
    // first number can also be the day. In 99-12-31, the first number can only be the year.
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "07/04/25", "2025-07-04"},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "29.2.24", "2024-02-29"},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "25-07-04", nullptr},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "31-04-25", nullptr},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "99-12-31", "1999-12-31"},
    {"de_DE", "date", "edit.format=\"yyyy\"", "2024-05-04", "25", "2025-05-04"},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "25-02-29", nullptr},
    {"de_DE", "datetime", "edit.format=\"yyyy-mm-dd hh:mm\"", "2024-05-04 00:00:00", "24-02-29", nullptr},
    {"de_DE", "datetime", "edit.format=\"yyyy-mm-dd hh:mm\"", "2024-05-04 00:00:00", "29.2.24", "2024-02-29 00:00:00"},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "31-12-2003", "2003-12-31"},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "12-31-2003", "2003-12-31"},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "12-12-12", "2012-12-12"},
    {"sv_SE", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "25-07-04", "2025-07-04"},

    // In a date with points, the day comes first. Not all Americans know that. So in the United States, a date is
    // refused if it would mean another day with the month first.
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "12.3.1980", nullptr},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "12.3.", nullptr},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "12. March", "2026-03-12"},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "25.3.1980", "1980-03-25"},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "2024-05-04", "3.3.1980", "1980-03-03"},

    {"en_US", "date", "edit.format=\"yy-mm-dd\"", "2024-05-04", "25-07-04", "2025-07-04"},

    // The user typed a new year but did not delete the old one. The year 9999 means "without end".
    {"de_DE", "date", "edit.format=\"dd.mm.yy\"", "2025-05-18", "14.06.2526", nullptr},
    {"de_DE", "date", "edit.format=\"dd.mm.yy\"", "2025-05-18", "14.06.2625", nullptr},
    {"de_DE", "date", "edit.format=\"dd.mm.yy\"", "9999-12-31", "30.06.9999", "9999-06-30"},

    // Digits without separators
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "null", "121212", "2012-12-12"},
    {"de_DE", "date", "edit.format=\"dd.mm.yyyy\"", "null", "20110324", "2011-03-24"},
    {"de_DE", "date", "edit.format=\"dd.mm.yyyy\"", "null", "31129999", "9999-12-31"},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "null", "050624", nullptr},
    {"de_DE", "date", "edit.format=\"yyyy-mm-dd\"", "null", "240518", nullptr},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "null", "240518", "2024-05-18"},
    {"en_US", "date", "edit.format=\"yyyy-mm-dd\"", "null", "022924", "2024-02-29"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "1805230930", "2023-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "180520230930", "2023-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "18.5.200930", "2020-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "18.5.20260930", "2026-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "18.5.260930", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "1312008", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "180520266", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "18052026930", "2026-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "180520269:30", "2026-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "18.5.20269:30", "2026-05-18 09:30:00"},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "18.5.2010:30", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "18.5.22607:30", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yy hh:mm\"", "null", "2019-7-210:15", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "28.7.2517 05", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy hh:mm\"", "null", "8.1.2035 11945", nullptr},
    {"de_DE", "datetime", "edit.format=\"dd.mm.yyyy\"", "null", "8.1.2035 11945", nullptr},
    {"sv_SE", "datetime", "edit.format=\"yy-mm-dd hh:mm\"", "null", "26-05-108:30", nullptr},
    {"de_DE", "datetime", "edit.format=\"yyyy-mm-dd hh:mm\"", "null", "28-08-1101:40", nullptr},
    {"en_GB", "datetime", "edit.format=\"mm/dd/yy hh:mm\"", "null", "02/07/198913:42", "1989-02-07 13:42:00"},

    {"en_US", "time", "edit.format=\"h:mm am/pm\"", "08:30:00", "0930 pm", "21:30:00"},
    {"en_US", "time", "edit.format=\"h:mm am/pm\"", "08:30:00", "20:30 am", nullptr},
    // Parts of a time that the field does not show are kept if the visible parts stay the same.
    {"en_US", "time", "edit.format=\"hh:mm\"", "10:11:12", "10:11", "10:11:12"},
    {"en_US", "time", "edit.format=\"hh:mm\"", "10:11:12", "08:00", "08:00:00"},
    {"en_US", "time", "edit.format=\"hh:mm\"", "10:11:12", "10:11:00", "10:11:00"},
    {"en_US", "datetime", "edit.format=\"yyyy-mm-dd hh:mm\"", "2024-03-05 10:11:12", "2024-03-06 10:11",
     "2024-03-06 10:11:12"},
    {"en_US", "datetime", "edit.format=\"yyyy-mm-dd hh:mm\"", "2024-03-05 10:11:12", "2024-03-06",
     "2024-03-06 00:00:00"},
    {"en_US", "datetime", "edit.format=\"yyyy-mm-dd\"", "2024-03-05 10:11:12", "3/6/2024", "2024-03-06 10:11:12"},
    {"en_US", "datetime", "edit.format=\"yyyy-mm-dd\"", "2024-03-05 10:11:12", "2024-03-06 08:00",
     "2024-03-06 08:00:00"},

    // Characters that only the format has added to a text are not stored.
    {"en_US", "char(10)", "edit.format=\"(@@@) @@@-@@@@\"", "\"2125551234\"", "(212) 555-1235", "2125551235"},
    {"en_US", "char(10)", "edit.format=\"(@@@) @@@-@@@@\"", "\"2125551234\"", "(212) 555-123", "212555123"},
    {"en_US", "char(10)", "edit.format=\"(@@@) @@@-@@@@\"", "\"2125551234\"", "(212) 55-1234", "212551234"},
    {"en_US", "char(10)", "edit.format=\"(@@@) @@@-@@@@\"", "\"2125551234\"", "(212)", "212"},
    {"en_US", "char(10)", "edit.format=\"(@@@) @@@-@@@@\"", "\"2125551234\"", "2125551235", "2125551235"},
    {"en_US", "char(10)", "edit.format=\"@@-@@\"", "\"a-bc\"", "a--bd", "a-bd"},

    {"en_US", "number", "edit.format=\"$#,##0.00\"", "900", "$9500.00", "9500"},
    {"de_DE", "number", "edit.format=\"0.0\"", "null", "1.234E+11", "123400000000"},
    {"en_US", "number", "edit.format=\"0.0%\"", "0.1", "50%", "0.5"},
    {"en_US", "number", "edit.format=\"#,##0.00;(#,##0.00)\"", "-5", "(12.50)", "-12.5"},
    {"en_US", "number", "edit.format=\"0.00;0.00-\"", "-5", "12.50-", "-12.5"},
    {"en_US", "number", "edit.format=\"0.00;0.00-\"", "-5", "12.-", nullptr},
    {"de_DE", "number", "edit.format=\"0.00;0.00-\"", "null", "12,-", nullptr},
    {"de_DE", "number", "edit.format=\"0.00;0.00-\"", "null", "12,--", nullptr},
};
