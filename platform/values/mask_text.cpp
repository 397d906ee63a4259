// Masks of texts, and values that can only be chosen.
#include "platform/text/unicode.h"
#include "platform/values/mask_rules.h"
#include "platform/values/prepared_format.h"

#include <algorithm>

namespace {

// No mask: any text.
class AnyText : public MaskRules {
public:
    MaskView show(const std::u16string& typed) const override {
        MaskView view{typed, std::vector<int>(typed.size() + 1)};
        for (std::size_t i = 0; i <= typed.size(); ++i) view.places[i] = static_cast<int>(i);
        return view;
    }
    bool put(std::u16string_view value, std::u16string& typed) const override {
        typed = value;
        return true;
    }
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override { return typed; }
    bool isNull(const std::u16string& typed) const override { return typed.empty(); }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override {
        if (character < u' ') return MaskAnswer::refused;
        typed.insert(caret++, 1, character);
        return MaskAnswer::done;
    }
    int erase(std::u16string& typed, int from, int to) const override {
        typed.erase(from, to - from);
        return from;
    }
    bool spin(std::u16string&, int, int, const MaskOptions&) const override { return false; }
};

// A character for each place, and fixed text between them.
class TextPlaces : public MaskRules {
public:
    explicit TextPlaces(std::u16string codes) : codes_(std::move(codes)) {
        std::copy_if(codes_.begin(), codes_.end(), std::back_inserter(places_), isPlaceCode);
    }

    MaskView show(const std::u16string& typed) const override { return showPlaces(codes_, typed); }
    bool put(std::u16string_view value, std::u16string& typed) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override {
        return std::all_of(typed.begin(), typed.end(), [](char16_t c) { return c == emptyPlace; });
    }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override {
        std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
        return from;
    }
    bool spin(std::u16string&, int, int, const MaskOptions&) const override { return false; }

private:
    bool putShown(std::u16string_view text, std::u16string& typed) const;
    std::u16string_view fixedTextBefore(int place) const;
    static char16_t typedIn(char16_t place, char16_t character) {
        return character == u' ' && place != anyPlace ? emptyPlace : shownInPlace(place, character);
    }

    std::u16string codes_, places_;
};

// The value has no fixed text, but people also write it as it is shown.
bool TextPlaces::put(std::u16string_view value, std::u16string& typed) const {
    if (putShown(value, typed)) return true;
    typed.assign(places_.size(), emptyPlace);
    std::size_t next = 0;
    bool fits = true;
    for (const char16_t character : value) {
        const bool hasPlace = next < places_.size() && fitsPlace(places_[next], character);
        if (hasPlace) {
            typed[next] = typedIn(places_[next], character);
            ++next;
        }
        fits &= hasPlace;
    }
    return fits;
}

bool TextPlaces::putShown(std::u16string_view text, std::u16string& typed) const {
    if (text.size() != codes_.size() || places_.size() == codes_.size()) return false;
    std::u16string found;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (!isPlaceCode(codes_[i])) {
            if (text[i] != codes_[i]) return false;
        } else {
            const char16_t character = text[i] == shownForEmpty ? u' ' : text[i];
            if (!fitsPlace(codes_[i], character)) return false;
            found += typedIn(codes_[i], character);
        }
    }
    typed = found;
    return true;
}

std::optional<std::u16string> TextPlaces::valueOf(const std::u16string& typed) const {
    std::u16string value = typed;
    while (!value.empty() && value.back() == emptyPlace) value.pop_back();
    std::replace(value.begin(), value.end(), emptyPlace, u' ');
    return value;
}

std::u16string_view TextPlaces::fixedTextBefore(int place) const {
    std::size_t end = 0;
    for (int passed = 0; end < codes_.size(); ++end)
        if (isPlaceCode(codes_[end]) && passed++ == place) break;
    std::size_t start = end;
    while (start > 0 && !isPlaceCode(codes_[start - 1])) --start;
    return std::u16string_view(codes_).substr(start, end - start);
}

MaskAnswer TextPlaces::type(std::u16string& typed, int& caret, char16_t character) const {
    const auto place = static_cast<std::size_t>(caret);
    const bool fits = place < places_.size() && character >= u' ' && fitsPlace(places_[place], character);
    const bool isFixed = fixedTextBefore(caret).find(character) != std::u16string_view::npos;
    // Who types the fixed text too means it. A blank fits every place, but hardly anybody wants to empty one that way.
    if (isFixed && (!fits || character == u' ')) return MaskAnswer::done;
    if (!fits) return MaskAnswer::refused;
    typed[place] = typedIn(places_[place], character);
    ++caret;
    return place + 1 == places_.size() ? MaskAnswer::full : MaskAnswer::done;
}

class Choices : public MaskRules {
public:
    explicit Choices(std::vector<MaskChoice> choices) : choices_(std::move(choices)) {}

    MaskView show(const std::u16string& typed) const override {
        const int at = find(typed);
        std::u16string text(at < 0 ? std::u16string_view(typed) : choices_[at].shown.view());
        const int length = static_cast<int>(text.size());
        return {std::move(text), {0, length}};
    }
    bool put(std::u16string_view value, std::u16string& typed) const override {
        typed = value;
        return find(value) >= 0;
    }
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override { return typed; }
    bool isNull(const std::u16string& typed) const override { return typed.empty() && find(typed) < 0; }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int, int) const override {
        typed.clear();
        return 0;
    }
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    int find(std::u16string_view value) const {
        const auto found = std::find_if(choices_.begin(), choices_.end(),
                                        [&](const MaskChoice& choice) { return choice.value == value; });
        return found == choices_.end() ? -1 : static_cast<int>(found - choices_.begin());
    }

    std::vector<MaskChoice> choices_;
};

// The next choice that begins with the character.
MaskAnswer Choices::type(std::u16string& typed, int& caret, char16_t character) const {
    const auto count = static_cast<int>(choices_.size());
    const int now = find(typed);
    for (int i = 1; i <= count; ++i) {
        const MaskChoice& choice = choices_[(now + i) % count];
        if (choice.shown.empty() || lowerCase(choice.shown.c_str()[0]) != lowerCase(character)) continue;
        typed = choice.value.view();
        caret = 1;
        return MaskAnswer::full;
    }
    return MaskAnswer::refused;
}

bool Choices::spin(std::u16string& typed, int, int steps, const MaskOptions&) const {
    const int now = find(typed), last = static_cast<int>(choices_.size()) - 1;
    const int next = std::clamp(now < 0 && steps < 0 ? last : now + steps, 0, last);
    typed = choices_[next].value.view();
    return next != now;
}

}  // namespace

MaskView showPlaces(std::u16string_view codes, std::u16string_view typed) {
    MaskView view;
    std::size_t next = 0;
    for (const char16_t code : codes) {
        const bool isPlace = isPlaceCode(code);
        if (isPlace) view.places.push_back(static_cast<int>(view.text.size()));
        const char16_t character = isPlace && next < typed.size() ? typed[next++] : emptyPlace;
        view.text += !isPlace ? code : character != emptyPlace ? character : shownForEmpty;
    }
    view.places.push_back(view.places.back() + 1);
    return view;
}

RulesPointer textRules(std::u16string_view mask) {
    const auto prepared = parseMask(mask, FormatKind::text);
    if (!prepared) return nullptr;
    if (prepared->value.codes == std::u16string{restOfText}) return std::make_shared<AnyText>();
    return std::make_shared<TextPlaces>(prepared->value.codes);
}

RulesPointer choiceRules(const std::vector<MaskChoice>& choices) { return std::make_shared<Choices>(choices); }

SpinRange spinRange(const MaskOptions& options) {
    const std::u16string_view range = options.spinRange;
    const std::size_t middle = range.find(u'~');
    return {range.substr(0, middle), middle == range.npos ? std::u16string_view() : range.substr(middle + 1)};
}
