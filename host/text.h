// Texts of the command line and of files are UTF-8, those of the library UTF-16. Half a character survives the way
// there and back.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::u16string utf16Of(std::string_view text);
std::string utf8Of(std::u16string_view text);

std::optional<std::u16string> utf16In(std::string_view bytes);  // of a file that says so with its first character
