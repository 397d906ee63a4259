// Writes texts, names and numbers as JavaScript. Literals and comments contain nothing that could end the script in a
// page.
#pragma once

#include "engine/model/attr.h"

#include <string>
#include <string_view>
#include <vector>

// Code of a page, and the files that are loaded before it.
struct ClientScript {
    std::vector<std::u16string> files;  // addresses
    std::u16string code;
};

// Replaces unpaired surrogates, which browsers would send back as something else, and removes null characters, at which
// the page would end.
std::u16string withoutBroken(std::u16string_view text);

std::u16string scriptText(std::u16string_view text);   // for a literal in double quotes
std::u16string scriptName(std::u16string_view name);   // for a literal in single quotes, as in the script template
std::string scriptFileText(std::u16string_view code);  // only ASCII, because browsers may assume any encoding
void appendScriptNumber(std::u16string& to, double number, int digits = 20);

bool isInScriptName(char16_t c);  // an ASCII letter or digit, _ or $

// Returns the access to a member of a client object: `.price`, or `["unit-price"]` if the name may not be valid in
// JavaScript.
std::u16string scriptMember(std::u16string_view name);

// Returns the text of an expression as a comment, with a line end.
std::u16string sourceComment(const Attr& expression);
