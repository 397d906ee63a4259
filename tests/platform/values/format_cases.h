// Display formats: for each format and value, the text that must be shown. "5 in 255" is the text "5" in the colour
// 255, which is red.
#pragma once

#include <cfloat>
#include <cmath>

// DBL_MAX stands for a null value.
inline constexpr struct {
    const char16_t* format;
    double value;
    const char* text;
} numberFormatCases[] = {
    // decimals and rounding
    {u"0", 12.5, "13"},
    {u"0", -2.5, "-3"},
    {u"0.00", 1.005, "1.01"},
    {u"0.00", 0.994999, "0.99"},
    {u"0.00", 999.995, "1000.00"},
    {u"0.00", -0.001, "0.00"},
    {u"0000", 42, "0042"},
    {u"#", 0, ""},
    {u"#.##", 0.5, ".5"},
    {u".00", 12.5, "12.50"},
    {u"0.##", 5, "5"},
    {u"0.0##", 5.25, "5.25"},
    {u"0.0##", 5, "5.0"},
    {u"0.00", 1e20, "100000000000000000000.00"},
    {u"0.000000000", 1e-9, "0.000000001"},
    // thousands
    {u"#,##0", 1234567, "1,234,567"},
    {u"#,##0.00", -1234.5, "-1,234.50"},
    {u"#,##0", 12, "12"},
    {u"000,000", 1234, "001,234"},
    // percent and exponent
    {u"0.0%", 0.1256, "12.6%"},
    {u"0\\%", 0.5, "1%"},
    {u"0.0##############e+##0", 4294967296, "4.294967296e+9"},
    {u"0.0##############e+##0", -1.5e-7, "-1.5e-7"},
    {u"0.00E-00", 123456, "1.23E05"},
    {u"0.0e+0", 9.96, "1.0e+1"},
    {u"00.0e+0", 1234, "12.3e+2"},
    {u"0.0e+0", 0, "0.0e+0"},
    // fixed text
    {u"$#,##0.00", -5, "-$5.00"},
    {u"(000) 000-0000", 5551234567, "(555) 123-4567"},
    {u"000-00-0000", 12345678, "012-34-5678"},
    {u"0 \"items; e+0\"", 3, "3 items; e+0"},
    {u"\\#0", 7, "#7"},
    {u"0 kg", 7, "7 kg"},
    {u"0. of 5", 3, "3. of 5"},
    // sections
    {u"0.0;(0.0)", -1.5, "(1.5)"},
    {u"0.0;(0.0)", 0, "0.0"},
    {u"0;-0;none;?", 0, "none"},
    {u"0;-0;none;?", DBL_MAX, "?"},
    {u"0;-0;none;0", DBL_MAX, "0"},
    {u"0;-0;none", DBL_MAX, ""},
    {u"0;;", -5, ""},
    {u"\"yes\";\"no\"", 1, "yes"},
    {u"\"any\"", -1, "any"},
    // colours
    {u"[red]0", 5, "5 in 255"},
    {u"0;[RED]-0", -5, "-5 in 255"},
    {u"0;[RED]-0", 5, "5"},
    {u"[black]0", 5, "5 in 0"},
    {u"[16711680]0;;;[blue]\"-\"", DBL_MAX, "- in 16711680"},
    {u"[red]", 1.5, "1.5 in 255"},
    // keywords
    {u"[GENERAL]", 12.5, "12.5"},
    {u"[general]", 0, "0"},
    {u"[general] kg", -0.25, "-0.25 kg"},
    {u"", 12.5, "12.5"},
    {u"[general]", 0.1 + 0.2, "0.3"},
    {u"[general]", 1.0 / 3, "0.333333333333333"},
    {u"[general]", 9007199254740991, "9007199254740991"},
    {u"[general]", 1e21, "1e+21"},
    {u"[general]", -1.25e-7, "-1.25e-7"},
    {u"[general]", 0.00012, "0.00012"},
    {u"[Currency]", 1234.5, "$1,234.50"},
    {u"[Currency]", -1234.5, "($1,234.50)"},
    {u"[red][currency]", -1, "($1.00) in 255"},
    {u"0.00", INFINITY, "Infinity"},
    {u"0.00", NAN, "NaN"},
    // invalid formats
    {u"0.0.0", 1, "no format"},
    {u"0;0;0;0;0", 1, "no format"},
    {u"0\"open", 1, "no format"},
    {u"0\\", 1, "no format"},
    {u"[purple]0", 1, "no format"},
    {u"0[red]", 1, "no format"},
    {u"[4294967296]0", 1, "no format"},
    {u"[red", 1, "no format"},
    {u"[shortdate]", 1, "no format"},
    {u"0e+0 0", 1, "no format"},
    {u"0\uFDD0", 1, "no format"},
};

// How formats show 31 January 2007, 21:05:09.12, which is a Wednesday.
inline constexpr struct {
    const char16_t* format;
    const char* text;
} dateFormatCases[] = {
    {u"d.m.yy", "31.1.07"},
    {u"dd/mm/yyyy", "31/01/2007"},
    {u"ddd, d mmm yyyy", "Wed, 31 Jan 2007"},
    {u"dddd, mmmm d", "Wednesday, January 31"},
    {u"YYYY-MM-DD", "2007-01-31"},
    {u"h:m:s", "21:5:9"},
    {u"hh:mm:ss.fff", "21:05:09.120"},
    {u"ss.f", "09.1"},
    {u"mm:ss", "05:09"},
    {u"mm/yy hh\\hmm", "01/07 21h05"},
    {u"hh:mm mm/dd", "21:05 01/31"},
    {u"h:mm am/pm", "9:05 pm"},
    {u"hh:mm AM/PM", "09:05 PM"},
    {u"h a/p", "9 p"},
    {u"d \"days\"", "31 days"},
    {u"d\td", "31\t31"},
    {u"[red]d", "31 in 255"},
    {u"[SHORTDATE] [TIME]", "1/31/07 21:05:09"},
    {u"[longdate]", "January 31, 2007"},
    {u"[general]", "1/31/07 21:05:09"},
    {u"", "1/31/07 21:05:09"},
    {u"d;none;x", "no format"},
    {u"[currency]", "no format"},
    {u"d\"", "no format"},
};

// How formats show texts. nullptr is a null value.
inline constexpr struct {
    const char16_t *format, *value;
    const char* text;
} textFormatCases[] = {
    {u"@", u"Plum", "Plum"},
    {u"@-@", u"Plum", "P-lum"},
    {u"(@@@) @@@-@@@@", u"5551234567", "(555) 123-4567"},
    {u"(@@@) @@@-@@@@", u"555", "(555)"},
    {u"(@@@) @@@-@@@@", u"", ""},
    {u"<@>", u"Plum", "<Plum>"},
    {u"\\@@", u"Plum", "@Plum"},
    {u"\"any text\"", u"Plum", "any text"},
    {u"[blue]@;none", u"Plum", "Plum in 16711680"},
    {u"[blue]@;none", nullptr, "none"},
    {u"@", nullptr, ""},
    {u"[GENERAL]", u"Plum", "Plum"},
    {u"", u"Plum", "Plum"},
    {u"[red]", u"Plum", "Plum in 255"},
    {u"[time]", u"Plum", "no format"},
    {u"@;@;@", u"Plum", "no format"},
};
