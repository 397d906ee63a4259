// Pieces of JavaScript that come from texts, names and numbers. They hold nothing that could end the script of a page.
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

// Without what would come back as something else or end the page: halves of surrogate pairs, and the character zero.
std::u16string withoutBroken(std::u16string_view text);

std::u16string scriptText(std::u16string_view text);   // for within the quotes of a literal
std::u16string scriptName(std::u16string_view name);   // for within single quotes, as the template writes names
std::string scriptFileText(std::u16string_view code);  // in ASCII, for browsers that take the file for any encoding
void appendScriptNumber(std::u16string& to, double number, int digits = 20);

bool isInScriptName(char16_t c);  // a letter, digit, _ or $

// A member of a client object: `.price`, or `["unit-price"]` where the name is not one of JavaScript.
std::u16string scriptMember(std::u16string_view name);

// The text of an expression as a comment, with a line end.
std::u16string sourceComment(const Attr& expression);
