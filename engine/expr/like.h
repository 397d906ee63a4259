// The patterns of LIKE: "_" is any one character, "%" any number of them.
//
// The characters behind a "%" are looked for once, where they first stand, and all else has to follow there: 'xabyab1'
// is not like '%ab_'. Only the last characters of a pattern are looked for at the end of the text. Two "%" side by side
// match nothing.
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
    struct Part {                    // what stands behind a "%"
        std::u16string searched;     // up to a "_" or the next "%"
        std::vector<Element> fixed;  // follows at once
    };

    void add(Element element);
    static bool isAt(const std::vector<Element>& fixed, std::u16string_view text, std::size_t place);

    std::vector<Element> start_;
    std::vector<Part> parts_;
    bool isValid_ = true;
};
