// The language of the desktop, and the encoding in which programs exchange 8-bit texts there.
#pragma once

#include <string>

// Returns the language that the environment sets for a category such as "LC_TIME", for example "de_DE". Empty if none
// is set, or if it is C or POSIX.
std::string desktopLanguage(const char* category);

// Returns the code page in which programs on a desktop with this language read and write 8-bit texts, for example
// "windows-1251" for "ru_RU". If no code page is known for the language, returns that of Western Europe.
std::string codePageOf(const std::string& language);
