// Converts texts between UTF-8, which is used in files and on the command line, and UTF-16, which the library uses. An
// unpaired surrogate survives both conversions.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::u16string utf16Of(std::string_view text);
std::string utf8Of(std::u16string_view text);

// Reads the content of a UTF-16 file. Returns std::nullopt if it does not begin with the byte order mark of UTF-16.
std::optional<std::u16string> utf16In(std::string_view bytes);
