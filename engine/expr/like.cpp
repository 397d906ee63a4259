#include "engine/expr/like.h"

#include <algorithm>

namespace {

// `any` matches every character, `none` matches no character. Both are greater than any UTF-16 code unit.
constexpr char32_t any = 0x10000, none = 0x10001;

constexpr auto fits = [](char16_t character, char32_t wanted) { return wanted == character || wanted == any; };

}  // namespace

LikePattern::LikePattern(std::u16string_view pattern, char16_t escape) {
    pieces_.reserve(std::ranges::count(pattern, u'%') + 1);
    pieces_.emplace_back();
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (escape && pattern[i] == escape)
            pieces_.back() += ++i < pattern.size() ? char32_t{pattern[i]} : none;
        else if (pattern[i] == u'%')
            pieces_.emplace_back();
        else
            pieces_.back() += pattern[i] == u'_' ? any : char32_t{pattern[i]};
    }
}

// The first part of the pattern must be at the beginning of the text, and the last one at its end. Each part between
// them is looked for after the previous one, and taken where it occurs first. This leaves as much text as possible for
// the following parts, so no other occurrence has to be tried.
bool LikePattern::matches(std::u16string_view text) const {
    const std::u32string &first = pieces_.front(), &last = pieces_.back();
    if (pieces_.size() == 1) return std::ranges::equal(text, first, fits);
    if (text.size() < first.size() + last.size()) return false;
    const std::size_t end = text.size() - last.size();
    if (!std::ranges::equal(text.substr(0, first.size()), first, fits) ||
        !std::ranges::equal(text.substr(end), last, fits))
        return false;
    text = text.substr(first.size(), end - first.size());
    for (std::size_t i = 1; i + 1 < pieces_.size(); ++i) {
        const auto found = std::ranges::search(text, pieces_[i], fits);
        if (found.size() < pieces_[i].size()) return false;
        text = {found.end(), text.end()};
    }
    return true;
}
