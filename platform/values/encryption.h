// Texts that travel through other hands and have to come back as they were.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// A sum that only whoever knows the key can make for a text: 64 hexadecimal digits.
std::u16string signatureOf(std::u16string_view key, std::u16string_view text);

// The same text, unreadable for whoever does not know the key: letters, digits, - and _. Each time they are others.
std::u16string encrypted(std::u16string_view key, std::u16string_view text);
// nothing: another key
std::optional<std::u16string> decrypted(std::u16string_view key, std::u16string_view encrypted);

std::u16string newKey();  // that nobody can guess
