// Patterns that a text is tested against (the function MATCH).
//
// A pattern is found anywhere in the text unless it is tied to an end. These characters have a meaning, all others,
// also parentheses, braces and "|", stand for themselves:
//
//     ^        at the start of the pattern: the start of the text
//     $        at the end of the pattern: the end of the text
//     .        any one character
//     [abc]    one of these characters; [a-z] a range; [^abc] any character but these
//     *  +  ?  the character, "." or set before it: any number of times, at least once, at most once
//     \        before a character: the character itself
//
// Case counts. Testing takes time linear in the length of the text, whatever the pattern.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>

class Pattern {
public:
    // Computed patterns can be of any length, and preparing one of millions of characters would take minutes.
    static constexpr std::size_t longest = 32000;

    // Nothing when it is no pattern: a set without end, a repetition of nothing, a "\" with nothing behind it; or when
    // it is too long.
    static std::optional<Pattern> prepare(std::u16string_view pattern);

    bool isIn(std::u16string_view text) const;

private:
    struct Machine;
    explicit Pattern(std::shared_ptr<const Machine> machine) : machine_(std::move(machine)) {}
    std::shared_ptr<const Machine> machine_;
};
