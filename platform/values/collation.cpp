#include "platform/values/collation.h"

#include "platform/settings/regional.h"

#include <unicode/ucol.h>
#include <unicode/uloc.h>
#include <unicode/uset.h>

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <set>

namespace {

struct Close {
    void operator()(UCollator* collator) const { ucol_close(collator); }
    void operator()(USet* set) const { uset_close(set); }
};
using Collator = std::unique_ptr<UCollator, Close>;
using Characters = std::unique_ptr<USet, Close>;

constexpr int asciiSize = 128;

// The order of ASCII texts, so that most of them can be compared without the collator. Characters have ranks that are
// computed from the collator, so comparing by rank gives the same order as the collator. Both cases of a letter have
// the same rank, and the case only decides if all ranks are equal. Characters that the order ignores have no rank.
// There is no AsciiOrder if ranks cannot express the order of a language, for example because "ch" or "aa" is one
// letter.
struct AsciiOrder {
    std::array<std::uint8_t, asciiSize> rank{};
    int lowerAgainstUpper = -1;  // the result of comparing "a" with "A"
};

struct Order {
    Collator exact;
    std::optional<AsciiOrder> ascii;
};

// Returns the part of a text that is compared. ICU takes the length of a text as an int, and no two real texts differ
// only after this part.
std::u16string_view orderedPart(std::u16string_view text) { return text.substr(0, 0x0FFFFFFF); }

int compareByCollator(const UCollator* collator, std::u16string_view a, std::u16string_view b) {
    a = orderedPart(a);
    b = orderedPart(b);
    return ucol_strcoll(collator, a.data(), static_cast<int>(a.size()), b.data(), static_cast<int>(b.size()));
}

void appendKey(std::string& to, const UCollator* collator, std::u16string_view text) {
    text = orderedPart(text);
    const std::size_t old = to.size();
    std::size_t needed = 2 * text.size() + 32;
    for (std::size_t room = 0; room < needed;) {
        room = needed;
        to.resize(old + room);
        needed = ucol_getSortKey(collator, text.data(), static_cast<int>(text.size()),
                                 reinterpret_cast<std::uint8_t*>(to.data() + old), static_cast<int>(room));
    }
    to.resize(old + needed);
}

bool joinsAsciiCharacters(const UCollator* collator) {
    UErrorCode error = U_ZERO_ERROR;
    const Characters joined(uset_openEmpty()), expanded(uset_openEmpty()), ascii(uset_open(0, asciiSize - 1));
    ucol_getContractionsAndExpansions(collator, joined.get(), expanded.get(), false, &error);
    if (U_FAILURE(error) || uset_containsSome(expanded.get(), ascii.get())) return true;
    for (int item = 0; item < uset_getItemCount(joined.get()); ++item) {
        UChar text[32];
        UChar32 first, last;
        const int size = uset_getItem(joined.get(), item, &first, &last, text, std::size(text), &error);
        if (size >= 2 && uset_containsAllCodePoints(ascii.get(), text, size)) return true;
    }
    return false;
}

// Returns the ranks of ASCII characters, or std::nullopt if ranks cannot reproduce the order of the collator, or if the
// collator reports an error.
std::optional<AsciiOrder> asciiOrderOf(const UCollator* exact) {
    if (joinsAsciiCharacters(exact)) return std::nullopt;
    UErrorCode error = U_ZERO_ERROR;
    const Collator bare(ucol_clone(exact, &error));
    if (U_FAILURE(error)) return std::nullopt;
    ucol_setStrength(bare.get(), UCOL_PRIMARY);

    std::array<std::string, asciiSize> keys;
    for (char16_t unit = 0; unit < asciiSize; ++unit) appendKey(keys[unit], bare.get(), {&unit, 1});
    const std::set<std::string> inOrder(keys.begin(), keys.end());

    AsciiOrder order;
    order.lowerAgainstUpper = compareByCollator(exact, u"a", u"A");
    for (char16_t unit = 0; unit < asciiSize; ++unit) {
        const bool isIgnored = keys[unit].size() <= 1;
        if (!isIgnored) order.rank[unit] = 1 + std::distance(inOrder.begin(), inOrder.find(keys[unit]));
        for (char16_t other = 0; other < unit && !isIgnored; ++other) {
            if (order.rank[other] != order.rank[unit]) continue;
            const bool isOtherCase = unit >= u'a' && unit <= u'z' && other == unit - 32;
            if (!isOtherCase || compareByCollator(exact, {&unit, 1}, {&other, 1}) != order.lowerAgainstUpper) {
                return std::nullopt;
            }
        }
    }
    return order;
}

std::unique_ptr<Order> openOrder(const std::string& locale) {
    UErrorCode error = U_ZERO_ERROR;
    auto order = std::make_unique<Order>();
    order->exact.reset(ucol_open(locale.c_str(), &error));
    if (U_FAILURE(error)) return nullptr;
    order->ascii = asciiOrderOf(order->exact.get());
    return order;
}

std::unique_ptr<Order> orderOf(const std::string& locale) {
    const bool isKnown = locale.empty() || *uloc_getISO3Language(locale.c_str()) != '\0';
    return isKnown ? openOrder(locale) : nullptr;
}

std::unique_ptr<Order>& theOrder() {
    static std::unique_ptr<Order> order = [] {
        auto regional = orderOf(regionalSettings().locale);
        return regional ? std::move(regional) : openOrder("");
    }();
    return order;
}

constexpr int undecided = 2;

// Compares two texts by rank, or returns `undecided` if the collator has to do it. A difference between two characters
// is only certain if each of them is followed by a character with a rank or by the end of its text. Otherwise, an
// accent that follows could change the order.
int compareAscii(const AsciiOrder& order, std::u16string_view a, std::u16string_view b) {
    const auto rankAt = [&](std::u16string_view text, std::size_t i) {
        return text[i] < asciiSize ? order.rank[text[i]] : 0;
    };
    const auto isSafe = [&](std::u16string_view text, std::size_t i) { return i >= text.size() || rankAt(text, i); };
    int byCase = 0;
    const std::size_t shorter = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < shorter; ++i) {
        const int rankA = rankAt(a, i), rankB = rankAt(b, i);
        if (!rankA || !rankB) return undecided;
        if (rankA != rankB) return !isSafe(a, i + 1) || !isSafe(b, i + 1) ? undecided : rankA < rankB ? -1 : 1;
        if (!byCase && a[i] != b[i]) byCase = a[i] > b[i] ? order.lowerAgainstUpper : -order.lowerAgainstUpper;
    }
    if (!isSafe(a, shorter) || !isSafe(b, shorter)) return undecided;
    if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
    return byCase;
}

}  // namespace

bool setTextOrder(std::string_view locale) {
    std::unique_ptr<Order> order = orderOf(std::string(locale));
    if (!order) return false;
    theOrder() = std::move(order);
    return true;
}

int compareTexts(std::u16string_view a, std::u16string_view b) {
    const Order& order = *theOrder();
    const int result = order.ascii ? compareAscii(*order.ascii, a, b) : undecided;
    return result != undecided ? result : compareByCollator(order.exact.get(), a, b);
}

void appendSortKey(std::string& to, std::u16string_view text) { appendKey(to, theOrder()->exact.get(), text); }
