// Signs and encrypts texts that are sent to other computers and come back, for example in web pages. A signature shows
// whether a text was changed on the way. Encryption also hides the text from others.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Returns a signature of the text, as 64 hexadecimal digits. It cannot be made without the key.
std::u16string signatureOf(std::u16string_view key, std::u16string_view text);

// Encrypts a text. The result has only letters, digits, "-" and "_", and is different each time.
std::u16string encrypted(std::u16string_view key, std::u16string_view text);
// Decrypts a text. Returns std::nullopt if it was not encrypted with this key, or has been changed since.
std::optional<std::u16string> decrypted(std::u16string_view key, std::u16string_view encrypted);

std::u16string newKey();  // a random key
