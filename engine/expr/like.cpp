#include "engine/expr/like.h"

LikePattern::LikePattern(std::u16string_view pattern, char16_t escape) {
    bool behindPercent = false;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const bool isPercent = pattern[i] == u'%' && escape != u'%';
        if (escape && pattern[i] == escape) {
            if (++i == pattern.size())
                isValid_ = false;
            else
                add({pattern[i], false});
        } else if (isPercent) {
            isValid_ = isValid_ && !behindPercent;
            parts_.emplace_back();
        } else {
            add({pattern[i], pattern[i] == u'_'});
        }
        behindPercent = isPercent;
    }
}

void LikePattern::add(Element element) {
    if (parts_.empty())
        start_.push_back(element);
    else if (element.isAny || !parts_.back().fixed.empty())
        parts_.back().fixed.push_back(element);
    else
        parts_.back().searched += element.character;
}

bool LikePattern::isAt(const std::vector<Element>& fixed, std::u16string_view text, std::size_t place) {
    if (fixed.size() > text.size() - place) return false;
    for (std::size_t i = 0; i < fixed.size(); ++i)
        if (!fixed[i].isAny && fixed[i].character != text[place + i]) return false;
    return true;
}

bool LikePattern::matches(std::u16string_view text) const {
    if (!isValid_ || !isAt(start_, text, 0)) return false;
    std::size_t place = start_.size();
    for (const Part& part : parts_) {
        if (&part == &parts_.back() && part.fixed.empty()) return text.substr(place).ends_with(part.searched);
        place = text.find(part.searched, place);
        if (place == text.npos) return false;
        place += part.searched.size();
        if (!isAt(part.fixed, text, place)) return false;
        place += part.fixed.size();
    }
    return place == text.size();
}
