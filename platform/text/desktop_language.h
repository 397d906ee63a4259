// The language of the desktop, and the 8-bit texts that programs exchange there.
#pragma once

#include <string>

// As the environment names it for a category such as "LC_TIME": "de_DE". Nothing without one, and for C and POSIX.
std::string desktopLanguage(const char* category);

// The code page in which other programs of such a desktop read and write texts of single bytes: "windows-1251" for
// "ru_RU". Western Europe's when the language is not known.
std::string codePageOf(const std::string& language);
