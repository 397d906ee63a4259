// Texts, and the tokens that the scanner makes of them. A test uses these cases, and a fuzz test begins with them.
//
// A token is written as its kind and its content. Punctuation, parentheses and full stops are written as they are.
#pragma once

#include <string_view>

struct ScannerCase {
    std::u16string_view source;
    std::string_view tokens;
};

inline constexpr ScannerCase scannerCases[] = {
    // Words
    {u"", ""},
    {u" \t\r\n\u00A0\uFEFF", ""},
    {u"emp.salary.original", "word:emp.salary.original"},
    {u"header.2 export.xml checkbox.3d obj_$1 _x $KRExport",
     "word:header.2 word:export.xml word:checkbox.3d word:obj_$1 word:_x word:$KRExport"},
    {u"größe=Жук", "word:größe = word:Жук"},
    {u"salary[-1]", "word:salary [ - integer:1 ]"},
    {u"f(x[1])", "word:f ( word:x [ integer:1 ] )"},
    {u"export.xml.template[2].name", "word:export.xml.template [ integer:2 ] . word:name"},
    {u"*.color=\"0\"", "* . word:color = string:0"},

    // Column numbers
    {u"#2.original", "columnNumber:2 . word:original"},
    {u"#12=#", "columnNumber:12 = #"},

    // A sign before a number is a token of its own
    {u"x -1", "word:x - integer:1"},
    {u"12 12.5 .5 1e3 1.5E-3 2e 3d",
     "integer:12 real:12.5 real:.5 real:1e3 real:1.5E-3 integer:2 word:e integer:3 word:d"},
    {u"1.2.3 4.", "real:1.2 real:.3 integer:4 ."},

    // A complete date or time is one token
    {u"2003-01-31 2003-02-30", "date:2003-01-31 date:2003-02-30"},
    {u"10:20:30 9:05:00 10:20:30:250000 10:20:30.25",
     "time:10:20:30 time:9:05:00 time:10:20:30:250000 time:10:20:30.25"},
    {u"2003-01-31 10:20:30:000001,", "datetime:2003-01-31 10:20:30:000001 ,"},
    {u"2003-01-31  10:20:30", "date:2003-01-31 time:10:20:30"},
    {u"2003-1-31 2003-01-311", "integer:2003 - integer:1 - integer:31 integer:2003 - integer:01 - integer:311"},
    {u"10:20", "integer:10 : integer:20"},

    // Each comparison operator, such as <=, is one token. Any other symbol is a token of its own.
    {u"a<=b<>c>=d<e>f=g", "word:a <= word:b <> word:c >= word:d < word:e > word:f = word:g"},
    {u"==>|;,^*/+", "= = > | ; , ^ * / +"},

    // In a string, a tilde begins an escape. Up to three digits after the tilde are the code of a character.
    {uR"('it' "is" '"' "'" '')", "string:it string:is string:\" string:' string:"},
    {u"\"~\"a~\" ~'b~' ~~ ~\\ ~x\"", "string:\"a\" 'b' ~ \\ x"},
    {u"'1~n2~r3~t4'", "string:1\n2\r3\t4"},
    {u"'~65~0661~9'", "string:AB1\t"},
    {u"\"two\r\nlines\"x", "string:two\r\nlines word:x"},
    {u"text=\"never ends)", "word:text = unclosedString:\"never ends)"},
    {u"'ends in an escape~'", "unclosedString:'ends in an escape~'"},
    {u"'~", "unclosedString:'~"},
};
