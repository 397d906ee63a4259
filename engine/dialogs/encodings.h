// What people choose from when a text file is written, with the codes that programs use.
#pragma once

constexpr struct {
    const char16_t* name;
    int code;
} encodings[] = {{u"ANSI/DBCS", 2}, {u"Unicode LE", 8}, {u"Unicode BE", 9}, {u"UTF8", 4}};
constexpr int unicode = 1;  // the usual one of them
