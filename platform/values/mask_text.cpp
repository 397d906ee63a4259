// Edit masks of texts. Also contains the rules for fields without a mask, and for fields in which the user can only
// choose a value.
#include "platform/text/unicode.h"
#include "platform/values/mask_rules.h"
#include "platform/values/prepared_format.h"

#include <algorithm>

namespace {

// The rules without a mask: any text can be typed.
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
    bool read(std::u16string_view text, std::u16string& typed) const override { return put(text, typed); }
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override { return typed; }
    bool isNull(const std::u16string& typed) const override { return typed.empty(); }
    int end(const std::u16string& typed) const override { return static_cast<int>(typed.size()); }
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

// A mask of texts has a place for each typed character, and fixed text between the places.
class TextPlaces : public MaskRules {
public:
    explicit TextPlaces(std::u16string codes) : codes_(std::move(codes)) {
        std::copy_if(codes_.begin(), codes_.end(), std::back_inserter(places_), isPlaceCode);
        takesMarks_ = places_.find(anyPlace) != std::u16string::npos;
    }

    MaskView show(const std::u16string& typed) const override { return showPlaces(codes_, typed); }
    bool put(std::u16string_view value, std::u16string& typed) const override;
    bool read(std::u16string_view text, std::u16string& typed) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override { return end(typed) == 0; }
    int end(const std::u16string& typed) const override {
        return static_cast<int>(std::u16string_view(typed).substr(0, places_.size()).find_last_not_of(emptyPlace) + 1);
    }
    PlainText plain(const std::u16string& typed, int caret) const override;
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    bool spin(std::u16string&, int, int, const MaskOptions&) const override { return false; }

private:
    bool move(std::u16string& typed, int from, int to, int by) const;
    void makeRoom(std::u16string& typed, int place) const;
    bool putShown(std::u16string_view text, std::u16string& typed) const;
    std::u16string_view fixedTextBefore(int place) const;
    bool endsPart(char16_t mark, int place) const;
    // The user may also type the fixed text of the mask. Returns how many characters of the fixed text before the caret
    // the user has already passed. If there are any, `typed` ends with the position of the caret and this number.
    std::size_t typedAlong(const std::u16string& typed, int caret) const {
        const std::size_t count = places_.size();
        return typed.size() > count + 1 && typed[count] == caret ? typed[count + 1] : 0;
    }
    void keepTypedAlong(std::u16string& typed, int caret, std::size_t length) const {
        typed.resize(places_.size());
        typed += {static_cast<char16_t>(caret), static_cast<char16_t>(length)};
    }
    static char16_t typedIn(char16_t place, char16_t character) {
        return character == u' ' && place != anyPlace ? emptyPlace : shownInPlace(place, character);
    }

    std::u16string codes_, places_;
    // Whether the mask has a "*". This place accepts any character, so a typed separator such as "-" can belong to the
    // value.
    bool takesMarks_;
};

// Puts a value into the mask. Values usually lack the fixed text of the mask, but a complete value with the fixed text
// is accepted, too.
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

bool TextPlaces::read(std::u16string_view text, std::u16string& typed) const {
    std::u16string read;
    if (!putShown(text, read)) {
        read.assign(places_.size(), emptyPlace);
        int caret = 0;
        for (const char16_t character : text)
            if (type(read, caret, character) == MaskAnswer::refused) return false;
    }
    typed = read;
    return true;
}

std::optional<std::u16string> TextPlaces::valueOf(const std::u16string& typed) const {
    std::u16string value = typed.substr(0, places_.size());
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

// Whether the mark ends a part of the mask before all of its places are filled, as in 26/0815 with the mask ####/####.
// Returns false if the place follows fixed text, because the user may have typed the mark instead of that text, as in
// 212-555 with the mask (###) ###-####.
bool TextPlaces::endsPart(char16_t mark, int place) const {
    if (isWhiteSpace(mark) || !fixedTextBefore(place).empty()) return false;
    int passed = 0;
    return std::ranges::any_of(codes_, [&](char16_t code) {
        passed += isPlaceCode(code);
        return code == mark && passed > place;
    });
}

PlainText TextPlaces::plain(const std::u16string& typed, int caret) const {
    PlainText plain = MaskRules::plain(typed, caret);
    const std::size_t along = typedAlong(typed, caret);
    if (along == 0) return plain;
    const std::u16string_view fixed = fixedTextBefore(caret);
    if (plain.before.ends_with(fixed)) plain.before.resize(plain.before.size() - fixed.size());
    plain.before += fixed.substr(0, along);
    return plain;
}

// Moves characters by `by` places, as in a text without a mask: forwards to make space for another one, or back after a
// deletion. Returns false and changes nothing if they do not fit there.
bool TextPlaces::move(std::u16string& typed, int from, int to, int by) const {
    const std::u16string moved = typed.substr(from, to - from);
    for (int i = 0; i < to - from; ++i)
        if (!fitsPlace(places_[from + i + by], moved[i])) return false;
    std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
    for (int i = 0; i < to - from; ++i) typed[from + i + by] = typedIn(places_[from + i + by], moved[i]);
    return true;
}

void TextPlaces::makeRoom(std::u16string& typed, int place) const {
    const std::size_t empty = typed.find(emptyPlace, place);
    if (empty != typed.npos) move(typed, place, static_cast<int>(empty), 1);
}

int TextPlaces::erase(std::u16string& typed, int from, int to) const {
    typed.resize(places_.size());
    std::fill(typed.begin() + from, typed.begin() + to, emptyPlace);
    const std::size_t empty = typed.find(emptyPlace, to);
    if (from < to) move(typed, to, static_cast<int>(std::min(empty, typed.size())), from - to);
    return from;
}

// Types a character. The user may also type the fixed text, even if it has digits: +49 170 in a mask that begins with
// +49. Once begun, this text has to be typed up to its last letter or digit, so "+1" and "+ 49" are refused there.
//
// Other spaces, and separators such as "-", are often typed only to make a text more readable. So they are ignored if
// the mask has no place for them at the caret. But a separator is refused if:
//
// - it ends a part of the mask before all places of this part are filled (endsPart()), because then the user has left
// out characters
// - the mask contains "*", because the separator could then belong to the value
MaskAnswer TextPlaces::type(std::u16string& typed, int& caret, char16_t character) const {
    const std::u16string_view fixed = fixedTextBefore(caret);
    const std::size_t along = typedAlong(typed, caret);
    if (along > 0 && along < fixed.size()) {
        if (fixed[along] == character) {
            keepTypedAlong(typed, caret, along + 1);
            return MaskAnswer::done;
        }
        if (!std::ranges::all_of(fixed.substr(along), isMark)) return MaskAnswer::refused;
    }
    const auto place = static_cast<std::size_t>(caret);
    const bool hasPlace = place < places_.size() && (character != u' ' || places_[place] == anyPlace) &&
                          fitsPlace(places_[place], character);
    // A separator or a space fits into a place for any character. But if the fixed text before this place contains it,
    // the user probably meant the fixed text, so it is not added to the value. A separator that is typed again belongs
    // to the value. So does the "." of .5 in the mask Nr. ***, because the user has not typed the letters before the
    // ".".
    std::size_t found = fixed.find(character, along);
    if (!hasPlace || character == u' ') {
        if (found == fixed.npos) found = fixed.find(character);
    } else if (found != fixed.npos && !std::ranges::all_of(fixed.substr(along, found + 1 - along), isMark)) {
        found = fixed.npos;
    }
    if (found != fixed.npos) {
        keepTypedAlong(typed, caret, found + 1);
        return MaskAnswer::done;
    }
    if (!hasPlace) {
        const bool isPassedOver = character == u' ' || (isMark(character) && !takesMarks_);
        return isPassedOver && !endsPart(character, caret) ? MaskAnswer::done : MaskAnswer::refused;
    }
    typed.resize(places_.size());
    makeRoom(typed, caret);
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
    bool read(std::u16string_view text, std::u16string& typed) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override { return typed; }
    bool isNull(const std::u16string& typed) const override { return typed.empty() && find(typed) < 0; }
    int end(const std::u16string& typed) const override { return isNull(typed) ? 0 : 1; }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int, int) const override {
        typed.clear();
        return 0;
    }
    bool choose(std::u16string& typed, std::u16string_view word) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    int find(std::u16string_view value) const {
        const auto found = std::find_if(choices_.begin(), choices_.end(),
                                        [&](const MaskChoice& choice) { return choice.value == value; });
        return found == choices_.end() ? -1 : static_cast<int>(found - choices_.begin());
    }

    std::vector<MaskChoice> choices_;
};

bool Choices::read(std::u16string_view text, std::u16string& typed) const {
    const auto found = std::ranges::find_if(choices_, [&](const MaskChoice& c) { return sameName(c.shown, text); });
    if (found == choices_.end()) return false;
    typed = found->value.view();
    return true;
}

MaskAnswer Choices::type(std::u16string& typed, int& caret, char16_t character) const {
    if (!choose(typed, {&character, 1})) return MaskAnswer::refused;
    caret = 1;
    return MaskAnswer::full;
}

// Selects the next choice that begins with the word. If the word has several characters, the current choice stays
// selected as long as it begins with them.
bool Choices::choose(std::u16string& typed, std::u16string_view word) const {
    const auto count = static_cast<int>(choices_.size());
    const int first = find(typed) + (word.size() == 1 ? 1 : 0);
    for (int i = 0; i < count; ++i) {
        const MaskChoice& choice = choices_[(std::max(first, 0) + i) % count];
        if (choice.shown.empty() || !sameName(choice.shown.view().substr(0, word.size()), word)) continue;
        typed = choice.value.view();
        return true;
    }
    return false;
}

bool Choices::spin(std::u16string& typed, int, int steps, const MaskOptions&) const {
    const int now = find(typed), last = static_cast<int>(choices_.size()) - 1;
    const int next = std::clamp(now < 0 && steps < 0 ? last : now + steps, 0, last);
    typed = choices_[next].value.view();
    return next != now;
}

}  // namespace

bool isMark(char16_t character) {
    constexpr char16_t firstPunctuation = 0x2000, lastPunctuation = 0x206F;
    const bool isComparison = character >= u'<' && character <= u'>';  // search conditions begin with these characters
    const bool isPlain = character < 0x7F && character != shownForEmpty && !isComparison;
    return isWhiteSpace(character) || (isPlain && !isDigit(character) && !isLetter(character)) ||
           (character >= firstPunctuation && character <= lastPunctuation);
}

PlainText MaskRules::plain(const std::u16string& typed, int caret) const {
    if (isNull(typed)) return {};
    const MaskView view = show(typed);
    PlainText plain = {.before = view.text.substr(0, static_cast<std::size_t>(view.places[caret])), .behind = {}};
    int from = view.places[caret];
    for (int i = caret; i < end(typed); ++i) {
        if (typed[i] != emptyPlace) plain.behind.append(view.text, from, view.places[i] + 1 - from);
        from = view.places[i] + 1;
    }
    return plain;
}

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
