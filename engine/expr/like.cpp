#include "engine/expr/like.h"

LikePattern::LikePattern(std::u16string_view pattern, char16_t escape) {
    Segment* segment = &start_;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (escape && pattern[i] == escape) {
            if (++i == pattern.size())
                isValid_ = false;
            else
                segment->push_back({pattern[i], false});
        } else if (pattern[i] == u'%') {
            if (i > 0 && segment != &start_ && segment->empty()) isValid_ = false;
            segment = &segments_.emplace_back();
        } else {
            segment->push_back({pattern[i], pattern[i] == u'_'});
        }
    }
    if (!segments_.empty() && segments_.back().empty()) {
        segments_.pop_back();
        isAnchoredAtEnd_ = false;
    }
}

bool LikePattern::isAt(const Segment& segment, std::u16string_view text, std::size_t place) {
    if (segment.size() > text.size() - place) return false;
    for (std::size_t i = 0; i < segment.size(); ++i)
        if (!segment[i].isAny && segment[i].character != text[place + i]) return false;
    return true;
}

bool LikePattern::matches(std::u16string_view text) const {
    if (!isValid_ || !isAt(start_, text, 0)) return false;
    std::size_t place = start_.size();
    for (const Segment& segment : segments_) {
        if (isAnchoredAtEnd_ && &segment == &segments_.back()) {
            return text.size() - place >= segment.size() && isAt(segment, text, text.size() - segment.size());
        }
        while (!isAt(segment, text, place))
            if (++place > text.size()) return false;
        place += segment.size();
    }
    return !isAnchoredAtEnd_ || place == text.size();
}
