// The patterns of LIKE: "_" is any one UTF-16 code unit, "%" any number of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class LikePattern {
public:
    LikePattern(std::u16string_view pattern, char16_t escape);  // `escape` is 0 if there is no escape character

    bool matches(std::u16string_view text) const;

private:
    std::vector<std::u32string> pieces_;  // the parts of the pattern before, between and after the "%"
};
