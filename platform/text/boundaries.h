// Positions at which a text can be divided: between characters as people see them, and between lines.
#pragma once

#include <string_view>
#include <vector>

// A character as people see it can have several units: a letter with its accents, a flag, a family emoji, or a line end
// of CR and LF. The caret must never stop within one.
//
// endOfCharacter() returns the end of the character that begins at this position or contains it, startOfCharacter() the
// start of the character that ends there or contains it.
int endOfCharacter(std::u16string_view text, int place);
int startOfCharacter(std::u16string_view text, int place);

// Returns the start of what Backspace deletes before this position. In scripts such as Latin, that is the whole
// character. In others, such as Thai, vowel signs and accents are typed one by one, so only the last of them is
// deleted.
int startOfTyped(std::u16string_view text, int place);

// Returns where a line can begin without a space before it: within text of scripts such as Chinese, Korean and Thai,
// beside emoji, and after soft hyphens and zero-width spaces. In words of scripts such as Latin, only the positions
// after soft hyphens and zero-width spaces are returned. Some positions after spaces are returned, too. The positions
// are in ascending order.
std::vector<std::size_t> breaksWithoutBlanks(std::u16string_view paragraph);

constexpr char16_t softHyphen = 0x00AD;  // visible only if a line breaks after it
