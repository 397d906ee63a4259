// Texts as parts of a page, each written for the place where it stands.
#pragma once

#include <string>
#include <string_view>

void appendEscaped(std::u16string& to, std::u16string_view text, bool keepsLineBreaks = false,
                   bool keepsBlanks = false);
void appendAttributeValue(std::u16string& to, std::u16string_view text);  // comes back from a form as it was
std::u16string withoutEscapes(std::u16string_view markup);                // the text that it stands for
void appendUrlEncoded(std::u16string& to, std::u16string_view text);
