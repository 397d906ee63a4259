// The reference of edit masks: what is shown and what the value is after some keys.
//
// "|" is the caret, or one end of the selection. Keys: ← → move, ⇤ ⇥ go to the ends, ⌫ ⌦ delete, ↑ ↓ step, and §
// selects everything, as entering the field does. "!" behind the text says that the last key was refused.
#pragma once

#include "platform/values/display_format.h"

inline constexpr struct {
    FormatKind kind;
    const char16_t *mask, *before, *keys;
    const char *text, *value;
} maskCases[] = {
    // texts
    {FormatKind::text, u"(###) ###-####", u"", u"", "(|___) ___-____", ""},
    {FormatKind::text, u"(###) ###-####", u"", u"555", "(555) |___-____", "555"},
    {FormatKind::text, u"(###) ###-####", u"", u"(555) 12", "(555) 12|_-____", "55512"},
    {FormatKind::text, u"(###) ###-####", u"", u"5x", "(5|__) ___-____!", "5"},
    {FormatKind::text, u"(###) ###-####", u"5551234567", u"⇥8", "(555) 123-4567|!", "5551234567"},
    {FormatKind::text, u"(###) ###-####", u"5551234567", u"§9", "(9|__) ___-____", "9"},
    {FormatKind::text, u"(###) ###-####", u"5551234567", u"→→→⌫", "(55|_) 123-4567", "55 1234567"},
    {FormatKind::text, u"(###) ###-####", u"(555) 123-4567", u"⌦", "(|_55) 123-4567", " 551234567"},
    {FormatKind::text, u"(###) ###-####", u"", u"⌫", "(|___) ___-____!", ""},
    {FormatKind::text, u"AA-aa\\#*", u"", u"aBCd!", "AB-cd#!|", "ABcd!"},
    {FormatKind::text, u"AA", u"", u"É1", "É|_!", "É"},
    {FormatKind::text, u"", u"any", u"⇥ text", "any text|", "any text"},
    {FormatKind::text, u" ", u"any", u"⌦", "|ny", "ny"},
    // numbers
    {FormatKind::number, u"#,##0.00", u"", u"", "|", ""},
    {FormatKind::number, u"#,##0.00", u"", u"5", "5|.00", "5"},
    {FormatKind::number, u"#,##0.00", u"", u"1234567", "1,234,567|.00", "1234567"},
    {FormatKind::number, u"#,##0.00", u"", u"12.345", "12.34|!", "12.34"},
    {FormatKind::number, u"#,##0.00", u"", u".5", "0.5|0", "0.5"},
    {FormatKind::number, u"#,##0.00", u"", u"0", "0|.00", "0"},
    {FormatKind::number, u"#,##0.00", u"", u"05", "5|.00", "5"},
    {FormatKind::number, u"#,##0.00", u"", u"5-", "-5|.00", "-5"},
    {FormatKind::number, u"#,##0.00", u"", u"-5", "-5|.00", "-5"},
    {FormatKind::number, u"#,##0.00", u"", u"-", "-|", ""},
    {FormatKind::number, u"#,##0.00", u"", u"-5-", "5|.00", "5"},
    {FormatKind::number, u"#,##0.00", u"1234.5", u"", "|1,234.50", "1234.5"},
    {FormatKind::number, u"#,##0.00", u"1234.5", u"⇥⌫⌫⌫", "123|.00", "123"},
    {FormatKind::number, u"#,##0.00", u"1234.5", u"⌦", "|234.50", "234.5"},
    {FormatKind::number, u"#,##0.00", u"1005", u"⌦", "|5.00", "5"},
    {FormatKind::number, u"#,##0.00", u"1234.56", u".9", "1,234.9|6", "1234.96"},
    {FormatKind::number, u"#,##0.00", u"1234.56", u"§7", "7|.00", "7"},
    {FormatKind::number, u"#,##0.00", u"5", u"§⌫", "|", ""},
    {FormatKind::number, u"#,##0.00", u"0", u"7", "7|.00", "7"},
    {FormatKind::number, u"#,##0.00", u"", u"5x", "5|.00!", "5"},
    {FormatKind::number, u"###", u"", u"1234", "123|!", "123"},
    {FormatKind::number, u"###", u"", u"12.", "12|!", "12"},
    {FormatKind::number, u"0000", u"", u"42", "0042|", "42"},
    {FormatKind::number, u"0.##", u"", u"5.", "5.|", "5"},
    {FormatKind::number, u"0.##", u"", u"5.00", "5.00|", "5.00"},
    {FormatKind::number, u"0.##", u"1234", u"→→.", "12.|34", "12.34"},
    {FormatKind::number, u"0.0%", u"0.125", u"⇥", "12.5|%", "0.125"},
    {FormatKind::number, u"0.0%", u"", u"50", "50|.0%", "0.50"},
    {FormatKind::number, u"0.0%", u"", u"9999999999999999999999999999999.7↑", "9999999999999999999999999999999.7|%!",
     "9999999999999999999999999999999.7%"},
    {FormatKind::number, u"$0.00;($0.00)", u"-5", u"→1", "($51|.00)", "-51"},
    {FormatKind::number, u"[general]", u"", u"1.25", "1.25|", "1.25"},
    {FormatKind::number, u"0.0e+0", u"1500", u"", "|1500", "1500"},
    {FormatKind::number, u"", u"7", u"⇥5", "75|", "75"},
    // dates
    {FormatKind::date, u"mm/dd/yyyy", u"", u"", "|__/__/____", ""},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"01312007", "01/31/2007|", "2007-01-31"},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"1/5/7/", "01/05/2007|", "2007-01-05"},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"5", "05/|__/____", "05/__/____"},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"13", "1|_/__/____!", "1_/__/____"},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"0230", "02/30/|____", "02/30/____"},
    {FormatKind::date, u"mm/dd/yyyy", u"", u"02302023", "02/30/2023|", "02/30/2023"},
    {FormatKind::date, u"mm/dd/yyyy", u"2007-12-31", u"0", "0|2/31/2007", "02/31/2007"},
    {FormatKind::date, u"mm/dd/yyyy", u"2007-09-30", u"1", "1|_/30/2007", "2007-01-30"},
    {FormatKind::date, u"mm/dd/yyyy", u"2007-01-31", u"§⌫", "|__/__/____", ""},
    {FormatKind::date, u"mm/dd/yyyy", u"no date", u"", "|__/__/____", ""},
    {FormatKind::date, u"mm/dd/yyyy", u"9999-12-31", u"→→→→↑", "12/31/|9999!", "9999-12-31"},
    {FormatKind::date, u"d.m.yy", u"1907-01-31", u"1", "1|1.01.07", "1907-01-11"},
    {FormatKind::date, u"d.m.yy", u"", u"310149", "31.01.49|", "2049-01-31"},
    {FormatKind::date, u"d.m.yy", u"1907-01-31", u"§310107", "31.01.07|", "2007-01-31"},
    {FormatKind::date, u"mm/dd/yyyy", u"2007-01-31", u"⇥←⌫", "01/31/20|_7", "01/31/20_7"},
    {FormatKind::date, u"dddd, mmmm d, yyyy", u"2007-01-31", u"", "|01 31, 2007", "2007-01-31"},
    {FormatKind::date, u"mm/yyyy", u"2007-01-31", u"5", "05/|2007", "2007-05-31"},
    {FormatKind::date, u"[general]", u"2007-01-31", u"", "|01/31/07", "2007-01-31"},
    {FormatKind::time, u"hh:mm", u"", u"930", "09:30|", "09:30:00:000000"},
    {FormatKind::time, u"hh:mm", u"", u"9", "09:|__", "09:00:00:000000"},
    {FormatKind::time, u"hh:mm", u"10:20:30.5", u"23", "23:|20", "23:20:30:500000"},
    {FormatKind::time, u"hh:mm am/pm", u"21:05", u"", "|21:05", "21:05:00:000000"},
    {FormatKind::time, u"ss.fff", u"0:00:09.12", u"⇥⌫5", "09.125|", "00:00:09:125000"},
    {FormatKind::datetime, u"[SHORTDATE] [TIME]", u"", u"01310721", "01/31/07 21:|__:__", "2007-01-31 21:00:00:000000"},
};
