// The patterns of LIKE: "_" is any one character, "%" any number of them.
//
// A part between two "%" is looked for once, where it first stands; the pattern does not return to later places. Two
// "%" side by side match nothing.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class LikePattern {
public:
    LikePattern(std::u16string_view pattern, char16_t escape);  // 0: nothing is escaped

    bool matches(std::u16string_view text) const;

private:
    struct Element {
        char16_t character;
        bool isAny;
    };
    using Segment = std::vector<Element>;

    static bool isAt(const Segment& segment, std::u16string_view text, std::size_t place);

    Segment start_;                  // anchored at the start of the text
    std::vector<Segment> segments_;  // each behind a "%"
    bool isAnchoredAtEnd_ = true;    // no "%" at the end
    bool isValid_ = true;
};
