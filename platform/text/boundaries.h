// Where a text can be taken apart: between characters as people see them, and between lines.
#pragma once

#include <string_view>
#include <vector>

// A character as people see it may take several units: a letter with its marks, a flag, a family, both signs of a line
// end. Nothing stops within one. These answer where the one ends that begins at a place or goes through it, and where
// the one begins that ends there or goes through it.
int endOfCharacter(std::u16string_view text, int place);
int startOfCharacter(std::u16string_view text, int place);

// What the key that deletes backwards takes: in scripts whose marks are typed one by one, only the last one.
int startOfTyped(std::u16string_view text, int place);

// Where lines may begin besides behind blanks: between words of scripts that write none between them, between emoji,
// and behind soft hyphens. In their order. Words of all other scripts never break.
std::vector<std::size_t> breaksWithoutBlanks(std::u16string_view paragraph);

constexpr char16_t softHyphen = 0x00AD;  // seen where a line breaks behind it
