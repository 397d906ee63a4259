// Escapes texts for the part of a web page that they are written into: content, attribute or address.
#pragma once

#include <string>
#include <string_view>

void appendEscaped(std::u16string& to, std::u16string_view text, bool keepsLineBreaks = false,
                   bool keepsBlanks = false);
// A form sends such a value back unchanged.
void appendAttributeValue(std::u16string& to, std::u16string_view text);
// Replaces &quot; &lt; &gt; and &amp; with the characters that they represent.
std::u16string withoutEscapes(std::u16string_view markup);
void appendUrlEncoded(std::u16string& to, std::u16string_view text);
