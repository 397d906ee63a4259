// Patterns for the function MATCH, which tests whether a text contains a match.
//
// A pattern matches anywhere in the text, unless "^" or "$" binds it to the start or the end. The characters below have
// a special meaning. All others stand for themselves, even parentheses, braces and "|":
//
//     ^        at the start of the pattern: the start of the text
//     $        at the end of the pattern: the end of the text
//     .        any one character
//     [abc]    one of these characters; [a-z] a range; [^abc] any character but these
//     *  +  ?  the character, "." or set before it: any number of times, at least once, at most once
//     \        before a character: the character itself
//
// Patterns are case-sensitive. Testing takes time linear in the length of the text, whatever the pattern.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>

class Pattern {
public:
    // The maximum length of a pattern. Expressions can compute longer ones, but a test with a pattern of millions of
    // characters could take minutes.
    static constexpr std::size_t longest = 32000;

    // Prepares a pattern for tests. Returns std::nullopt if the pattern is too long or invalid, for example because a
    // set is not closed, a repetition has nothing to repeat, or a "\" is at the end.
    static std::optional<Pattern> prepare(std::u16string_view pattern);

    bool isIn(std::u16string_view text) const;

private:
    struct Machine;
    explicit Pattern(std::shared_ptr<const Machine> machine) : machine_(std::move(machine)) {}
    std::shared_ptr<const Machine> machine_;
};
