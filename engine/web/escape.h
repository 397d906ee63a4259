// Escapes texts for the part of a web page that they are written into: content, attribute or address.
#pragma once

#include <string>
#include <string_view>

// Escapes a text for the content of a page. "&amp;" and "&nbsp;" in the text keep their meaning.
void appendEscaped(std::u16string& to, std::u16string_view text, bool keepsLineBreaks = false,
                   bool keepsBlanks = false);
// Escapes the value of an attribute. Spaces and line breaks stay as they are, so that a form sends back the value of a
// field unchanged.
void appendAttributeValue(std::u16string& to, std::u16string_view text);
// Replaces &quot; &lt; &gt; and &amp; with the characters that they represent.
std::u16string withoutEscapes(std::u16string_view markup);
void appendUrlEncoded(std::u16string& to, std::u16string_view text);
