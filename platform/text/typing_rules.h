// Rules for the text that the user can type into a field.
#pragma once

#include <string>
#include <string_view>

struct TypingRules {
    bool upperCase = false, lowerCase = false;
    // The field can have several lines. Otherwise only one line of a pasted text is inserted: the first one that is not
    // empty.
    bool hasLines = true;
    int limit = 0;  // the maximum length in UTF-16 units; 0 for no limit
    friend bool operator==(const TypingRules&, const TypingRules&) = default;
};

// Returns as much of `added` as the rules allow, in upper or lower case if they demand it. `staying` is the length of
// the text that is in the field already, and stays there.
std::u16string typeable(std::u16string_view added, const TypingRules& rules, std::size_t staying);
std::u16string_view firstLineOf(std::u16string_view text);  // the first line that is not empty
