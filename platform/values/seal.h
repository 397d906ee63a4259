// Texts that travel through other hands and have to come back as they were.
#pragma once

#include <string>
#include <string_view>

// A sum that only whoever knows the key can make for a text: 64 hexadecimal digits.
std::u16string sealOf(std::u16string_view key, std::u16string_view text);

std::u16string newKey();  // that nobody can guess
