// What people can type into a field.
#pragma once

#include <string>
#include <string_view>

struct TypingRules {
    bool upperCase = false, lowerCase = false;
    bool hasLines = true;  // else only the first line of what is pasted goes in
    int limit = 0;         // characters; 0 for any number
    friend bool operator==(const TypingRules&, const TypingRules&) = default;
};

// As much of a text as fits beside so many characters that stay.
std::u16string typeable(std::u16string_view added, const TypingRules& rules, std::size_t staying);
std::u16string_view firstLineOf(std::u16string_view text);  // that holds something
