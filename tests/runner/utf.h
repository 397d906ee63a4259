// Case files are UTF-8, the library speaks UTF-16. Lone surrogates survive the way there and back.
#pragma once

#include <string>
#include <string_view>

std::u16string utf16Of(std::string_view text);
std::string utf8InFile(const std::string& bytes);  // by its byte-order mark
std::string utf8Of(std::u16string_view text);
