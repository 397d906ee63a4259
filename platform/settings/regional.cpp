/*
 * Combines the formats of the desktop with section intl of the settings, and caches the result.
 * readRegion() starts with regionOfDesktop(), then lets usable settings replace its values.
 * regionalSettings() repeats this only after settingsGeneration() has changed, and keeps earlier
 * results alive for callers that hold references. The two currency functions use numbers of a
 * region as positions in a table of patterns, so these must be in the ranges that readRegion()
 * enforces.
 */
#include "platform/settings/regional.h"

#include "platform/settings/desktop_region.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <mutex>

namespace {

// These functions read a value from the settings. They keep the default if the value is missing or out of range, or has
// impossible characters. A word in place of a number counts as 0.
void take(std::u16string& value, std::u16string_view key) {
    const Text text = setting(u"intl", key);
    const auto isNoCharacter = [](char16_t c) { return c >= 0xFDD0 && c <= 0xFDEF; };
    if (!text.empty() && std::none_of(text.view().begin(), text.view().end(), isNoCharacter)) value = text.view();
}

void take(int& value, std::u16string_view key, int most) {
    // The present value is the fallback, so a missing key changes nothing. iCurrDigits=12 is
    // beyond 9 and is ignored as well.
    const int number = settingNumber(u"intl", key, value);
    if (number >= 0 && number <= most) value = number;
}

void takeSeparator(char16_t& value, std::u16string_view key) {
    const Text text = setting(u"intl", key);
    // Only the first character counts. An empty text is expected to give its terminating zero,
    // which is below a space and so leaves the value alone.
    const char16_t c = text.c_str()[0];
    const bool couldBePartOfNumber = isDigit(c) || c == u'-' || c == u'+' || c == u'e' || c == u'E';
    if (c >= u' ' && !couldBePartOfNumber) value = c;
}

DateOrder orderOf(std::u16string_view dateFormat) {
    const std::size_t first = dateFormat.find_first_of(u"dDmMyY");
    if (first == dateFormat.npos) return DateOrder::monthDayYear;
    const char16_t letter = dateFormat[first] | 0x20;
    return letter == u'd'   ? DateOrder::dayMonthYear
           : letter == u'y' ? DateOrder::yearMonthDay
                            : DateOrder::monthDayYear;
}

std::string plainLetters(std::u16string_view text) {
    std::string letters;
    for (const char16_t c : text)
        if (c > u' ' && c < 0x7F) letters += static_cast<char>(c);
    return letters;
}

RegionalSettings readRegion() {
    RegionalSettings region = regionOfDesktop();
    take(region.shortDate, u"sShortDate");
    region.isShortDateChosen = !setting(u"intl", u"sShortDate").empty();
    take(region.longDate, u"sLongDate");
    take(region.timeSeparator, u"sTime");
    take(region.currency, u"sCurrency");
    take(region.currencyDigits, u"iCurrDigits", 9);
    take(region.positiveCurrency, u"iCurrency", 3);
    take(region.negativeCurrency, u"iNegCurr", 7);
    takeSeparator(region.decimal, u"sDecimal");
    takeSeparator(region.thousands, u"sThousand");
    // The decimal separator wins a conflict. If sDecimal is a comma and thousands is still a
    // comma, thousands becomes a full stop.
    if (region.thousands == region.decimal) region.thousands = region.decimal == u',' ? u'.' : u',';

    // Needs the final short date: d.m.yy gives dayMonthYear, or 1, unless iDate says otherwise.
    // The limit of 2 keeps the cast to DateOrder valid.
    int order = static_cast<int>(orderOf(region.shortDate));
    take(order, u"iDate", 2);
    region.dateOrder = static_cast<DateOrder>(order);
    region.metric = settingNumber(u"intl", u"iMeasure", region.metric ? 0 : 1) != 1;
    if (const Text locale = setting(u"intl", u"sLocale"); !locale.empty()) region.locale = plainLetters(locale);
    return region;
}

// The currency formats for each value of iCurrency and iNegCurr. S is the symbol, D the digits.
constexpr std::u16string_view positivePatterns[] = {u"SD", u"DS", u"S D", u"D S"};
constexpr std::u16string_view negativePatterns[] = {u"(SD)", u"-SD", u"S-D", u"SD-", u"(DS)", u"-DS", u"D-S", u"DS-"};

std::u16string currencyFormat(std::u16string_view pattern, const RegionalSettings& region) {
    std::u16string digits = u"#,##0";
    if (region.currencyDigits > 0) digits += u'.' + std::u16string(region.currencyDigits, u'0');
    std::u16string symbol;
    for (const char16_t c : region.currency) {
        if (std::u16string_view(u"0#.,%eE;[\"\\").find(c) != std::u16string_view::npos) symbol += u'\\';
        symbol += c;
    }
    std::u16string format;
    // Goes through the pattern once instead of replacing S and D in it, so letters S or D in the
    // symbol stay as they are.
    for (const char16_t piece : pattern) {
        if (piece == u'S')
            format += symbol;
        else if (piece == u'D')
            format += digits;
        else
            format += piece;
    }
    return format;
}

}  // namespace

const RegionalSettings& regionalSettings() {
    static std::mutex lock;
    static std::deque<RegionalSettings> known;  // all that were ever used, because callers keep references to them
    static std::atomic<const RegionalSettings*> current = nullptr;
    static std::atomic<std::uint32_t> seen = 0;

    // Read before the settings are. If they change in between, `seen` gets the older number and
    // the next call reads them again.
    const std::uint32_t generation = settingsGeneration();
    if (seen.load(std::memory_order_acquire) == generation) return *current;

    const std::lock_guard guard(lock);
    const RegionalSettings region = readRegion();
    // An equal region is used again, so changes to other settings don't make the list grow. Adding
    // at the end of a deque leaves references to its elements valid.
    auto found = std::find(known.begin(), known.end(), region);
    if (found == known.end()) found = known.insert(found, region);
    current = &*found;
    seen.store(generation, std::memory_order_release);
    return *current;
}

std::u16string positiveCurrencyFormat(const RegionalSettings& region) {
    return currencyFormat(positivePatterns[region.positiveCurrency], region);
}

std::u16string negativeCurrencyFormat(const RegionalSettings& region) {
    return currencyFormat(negativePatterns[region.negativeCurrency], region);
}
