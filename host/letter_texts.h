// Changes the texts of a rich text report in its definition, and removes the name of its word processor file.
// Everything else that people wrote there stays as it is.
#pragma once

#include <string>
#include <string_view>

// Returns the definition with another text for a band: "detail", "header" or "footer". The caller must pass the text
// with escapes, as vxDescribe() returns it. If the band already has this text, written without codes such as "~233",
// the definition stays the same.
std::u16string withText(const std::u16string& definition, std::u16string_view band, std::u16string_view text);

// Returns the name of the word processor file that contains the text of the report until a text is saved in the
// definition. Returns an empty text if the definition names no such file.
std::u16string letterFileOf(const std::u16string& definition);
std::u16string withoutLetterFile(const std::u16string& definition);
