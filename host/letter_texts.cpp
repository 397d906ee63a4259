#include "letter_texts.h"

#include <algorithm>

namespace {

// Walks over the words and signs of a definition; a text between quotes is one piece.
class Pieces {
public:
    explicit Pieces(std::u16string_view source) : source_(source) {}

    std::size_t start = 0, end = 0;
    std::u16string_view piece() const { return source_.substr(start, end - start); }

    bool next() {
        start = std::min(source_.find_first_not_of(u" \t\r\n", end), source_.size());
        end = start;
        if (start == source_.size()) return false;
        const char16_t first = source_[end++];
        if (first == u'"' || first == u'\'') {
            while (end < source_.size() && source_[end] != first) end += source_[end] == u'~' ? 2 : 1;
            end = std::min(end + 1, source_.size());
        } else if (isInWord(first)) {
            while (end < source_.size() && isInWord(source_[end])) ++end;
        }
        return true;
    }
    bool isWord(std::u16string_view word) const {
        return std::ranges::equal(piece(), word, {}, [](char16_t unit) { return char16_t(unit | 0x20); });
    }
    bool isSign(char16_t sign) const { return piece() == std::u16string_view(&sign, 1); }

private:
    static bool isInWord(char16_t unit) {
        const char16_t letter = unit | 0x20;
        return (letter >= u'a' && letter <= u'z') || (unit >= u'0' && unit <= u'9') || unit == u'_' || unit == u'.' ||
               unit == u'$';
    }
    std::u16string_view source_;
};

// Only the quotes around it mean something in such a text.
std::u16string quoted(std::u16string_view escaped) {
    std::u16string text = u"\"";
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        const bool isPlain =
            escaped[i] == u'~' && i + 1 < escaped.size() && (escaped[i + 1] == u'\\' || escaped[i + 1] == u'\'');
        if (!isPlain && escaped[i] == u'~' && i + 1 < escaped.size()) text += escaped[i++];
        if (isPlain) ++i;
        text += escaped[i];
    }
    return text + u'"';
}

}  // namespace

std::u16string withText(const std::u16string& definition, std::u16string_view band, std::u16string_view text) {
    const auto with = [&](std::size_t start, std::size_t end, const std::u16string& by) {
        return definition.substr(0, start) + by + definition.substr(end);
    };
    const std::u16string attribute = u"text=" + quoted(text);
    std::size_t afterSettings = definition.size();
    Pieces pieces(definition);
    for (int depth = 0; pieces.next();) {
        const bool isBand = depth == 0 && pieces.isWord(band), isSettings = depth == 0 && pieces.isWord(u"orvex");
        depth += pieces.isSign(u'(') - pieces.isSign(u')');
        if (!(isBand || isSettings) || !pieces.next() || !pieces.isSign(u'(')) continue;
        const std::size_t first = pieces.end;
        for (depth = 1; depth > 0 && pieces.next();) {
            depth += pieces.isSign(u'(') - pieces.isSign(u')');
            if (!isBand || depth != 1 || !pieces.isWord(u"text")) continue;
            const std::size_t start = pieces.start;
            if (pieces.next() && pieces.isSign(u'=') && pieces.next()) return with(start, pieces.end, attribute);
        }
        if (isBand) return with(first, first, attribute + u' ');
        afterSettings = pieces.end;
    }
    return with(afterSettings, afterSettings, u"\n" + std::u16string(band) + u"(" + attribute + u")");
}
