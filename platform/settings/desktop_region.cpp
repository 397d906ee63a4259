/*
 * Derives number, date and money formats from the language of the desktop with the help of ICU.
 * regionOfDesktop() starts with the built-in defaults and looks up a locale separately for dates,
 * numbers and money, so one category can fail without spoiling the others. The helpers overwrite a
 * default only when ICU gives something usable. Date patterns also pass through displayFormat(),
 * because ICU writes them differently from the display formats of the program.
 */
#include "platform/settings/desktop_region.h"

#include "platform/text/desktop_language.h"

#include <unicode/datefmt.h>
#include <unicode/decimfmt.h>
#include <unicode/locid.h>
#include <unicode/smpdtfmt.h>
#include <unicode/ulocdata.h>

#include <memory>
#include <optional>

namespace {

// ICU accepts well-formed names of languages it doesn't know. Such a locale has no three-letter
// code, so the last test rejects it.
std::optional<icu::Locale> localeFor(const char* category) {
    const std::string language = desktopLanguage(category);
    if (language.empty()) return {};
    const icu::Locale locale = icu::Locale::createCanonical(language.c_str());
    return locale.isBogus() || !*locale.getISO3Language() ? std::nullopt : std::optional(locale);
}

char16_t only(const icu::UnicodeString& text, char16_t otherwise) { return text.isEmpty() ? otherwise : text[0]; }

// Converts a date pattern of ICU to a display format. The pattern has "M" or "L" for the month, texts in single quotes,
// and a single "y" for the whole year.
std::u16string displayFormat(const icu::UnicodeString& pattern) {
    std::u16string format;
    bool isQuoted = false;
    for (std::int32_t i = 0; i < pattern.length(); ++i) {
        const char16_t c = pattern[i];
        if (c == u'\'') {
            isQuoted = !isQuoted;
        } else if (isQuoted) {
            // In quoted text, a backslash goes before each character but a space. So d 'de' MMMM
            // 'de' y becomes d \d\e mmmm \d\e yyyy.
            if (c != u' ') format += u'\\';
            format += c;
        } else if (c == u'y') {
            // Looks at both neighbours, so that only a single y grows to yyyy, and yy remains a
            // year of two digits.
            const bool isAlone = (i == 0 || pattern[i - 1] != c) && (i + 1 == pattern.length() || pattern[i + 1] != c);
            format += isAlone ? u"yyyy" : u"y";
        } else {
            format += c == u'M' || c == u'L' ? u'm' : c;
        }
    }
    return format;
}

std::u16string dateFormat(const icu::Locale& locale, icu::DateFormat::EStyle style, const std::u16string& otherwise) {
    const std::unique_ptr<icu::DateFormat> format(icu::DateFormat::createDateInstance(style, locale));
    const auto* simple = dynamic_cast<icu::SimpleDateFormat*>(format.get());
    // Also true if createDateInstance() returned null, since the cast of a null pointer is null.
    if (!simple) return otherwise;
    icu::UnicodeString pattern;
    simple->toPattern(pattern);
    const std::u16string result = displayFormat(pattern);
    // displayFormat() does not convert eras, weekdays and the like. Use the default instead of such a pattern.
    return result.find_first_of(u"GEQuUrc") == result.npos ? result : otherwise;
}

void takeNumbers(RegionalSettings& region, const icu::Locale& locale) {
    UErrorCode failed = U_ZERO_ERROR;
    const icu::DecimalFormatSymbols symbols(locale, failed);
    if (U_FAILURE(failed)) return;
    region.decimal = only(symbols.getConstSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol), region.decimal);
    region.thousands =
        only(symbols.getConstSymbol(icu::DecimalFormatSymbols::kGroupingSeparatorSymbol), region.thousands);
    region.metric = ulocdata_getMeasurementSystem(locale.getName(), &failed) != UMS_US;
}

void takeMoney(RegionalSettings& region, const icu::Locale& locale) {
    UErrorCode failed = U_ZERO_ERROR;
    const std::unique_ptr<icu::NumberFormat> format(icu::NumberFormat::createCurrencyInstance(locale, failed));
    const auto* money = dynamic_cast<icu::DecimalFormat*>(format.get());
    if (U_FAILURE(failed) || !money) return;
    icu::UnicodeString before, behind;
    money->getPositivePrefix(before);
    money->getPositiveSuffix(behind);
    const bool isBefore = behind.isEmpty();
    icu::UnicodeString symbol = isBefore ? before : behind;
    // The length before blanks are removed tells later whether there was one. A suffix of a
    // no-break space and € shrinks from 2 to 1, so positiveCurrency becomes 1 + 2 = 3: digits,
    // blank, symbol.
    const std::int32_t withBlank = symbol.length();
    symbol.findAndReplace(u"\u00A0", u"").findAndReplace(u"\u202F", u"").trim();
    if (symbol.isEmpty() || symbol == u"¤") return;  // a language without a country has no currency
    region.currency.assign(symbol.getBuffer(), symbol.length());
    region.currencyDigits = money->getMinimumFractionDigits();
    region.positiveCurrency = (isBefore ? 0 : 1) + (withBlank > symbol.length() ? 2 : 0);
    region.negativeCurrency = isBefore ? 1 : 5;
}

}  // namespace

RegionalSettings regionOfDesktop() {
    RegionalSettings region;
    if (const auto locale = localeFor("LC_TIME")) {
        region.locale = locale->getName();
        region.shortDate = dateFormat(*locale, icu::DateFormat::kShort, region.shortDate);
        region.longDate = dateFormat(*locale, icu::DateFormat::kLong, region.longDate);
    }
    const RegionalSettings american;
    if (const auto locale = localeFor("LC_NUMERIC")) takeNumbers(region, *locale);
    // For en_US the defaults stay, because takeMoney() would change negativeCurrency from 0, as in
    // ($1.00), to 1, as in -$1.00.
    if (const auto locale = localeFor("LC_MONETARY"); locale && locale->getName() != american.locale)
        takeMoney(region, *locale);
    return region;
}
