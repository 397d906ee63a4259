// The texts of a letter within the definition that people wrote. All else in it stays as it is.
#pragma once

#include <string>
#include <string_view>

// `band` is "detail", "header" or "footer". The text is escaped, as the library tells it. Nothing changes where it is
// the same.
std::u16string withText(const std::u16string& definition, std::u16string_view band, std::u16string_view text);

// The file of a word processor that a letter begins with; empty when there is none.
std::u16string letterFileOf(const std::u16string& definition);
std::u16string withoutLetterFile(const std::u16string& definition);
