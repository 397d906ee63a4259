// The formats of numbers, dates and money. They come from section "intl" of the settings, or otherwise from the
// language of the desktop. The values below are used if there is neither.
#pragma once

#include <cstdint>
#include <string>

enum class DateOrder : std::uint8_t { monthDayYear, dayMonthYear, yearMonthDay };

struct RegionalSettings {
    std::u16string shortDate = u"m/d/yy";           // sShortDate, a display format
    bool isShortDateChosen = false;                 // whether the settings have a value for sShortDate
    std::u16string longDate = u"mmmm d, yyyy";      // sLongDate
    std::u16string timeSeparator = u":";            // sTime; not taken from the desktop
    char16_t decimal = u'.';                        // sDecimal
    char16_t thousands = u',';                      // sThousand; never the same as `decimal`
    DateOrder dateOrder = DateOrder::monthDayYear;  // iDate; if it is not set, the order in the short date
    int currencyDigits = 2;                         // iCurrDigits
    int positiveCurrency = 0;                       // iCurrency, 0 to 3
    int negativeCurrency = 0;                       // iNegCurr, 0 to 7
    std::u16string currency = u"$";                 // sCurrency
    bool metric = false;                            // iMeasure; false if it is 1
    std::string locale = "en_US";                   // sLocale: names of months and days, sort order of texts

    bool operator==(const RegionalSettings&) const = default;
};

// Returns the current formats. The object never changes, and is valid until the program ends. If the formats change, a
// later call returns another one.
const RegionalSettings& regionalSettings();

// Display formats for money, for example $#,##0.00 and ($#,##0.00). They have "." and "," whatever the separators are.
std::u16string positiveCurrencyFormat(const RegionalSettings& region);
std::u16string negativeCurrencyFormat(const RegionalSettings& region);
