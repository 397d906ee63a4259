// How numbers, dates and money are written here: section "intl" of the settings, and where that says nothing
// the desktop's language. The values here are those without any.
#pragma once

#include <cstdint>
#include <string>

enum class DateOrder : std::uint8_t { monthDayYear, dayMonthYear, yearMonthDay };

struct RegionalSettings {
    std::u16string shortDate = u"m/d/yy";           // sShortDate, a display format
    bool isShortDateChosen = false;                 // in the settings
    std::u16string longDate = u"mmmm d, yyyy";      // sLongDate
    std::u16string timeSeparator = u":";            // sTime
    char16_t decimal = u'.';                        // sDecimal
    char16_t thousands = u',';                      // sThousand; never the same as `decimal`
    DateOrder dateOrder = DateOrder::monthDayYear;  // iDate, or else that of the short date
    int currencyDigits = 2;                         // iCurrDigits
    int positiveCurrency = 0;                       // iCurrency, 0 to 3
    int negativeCurrency = 0;                       // iNegCurr, 0 to 7
    std::u16string currency = u"$";                 // sCurrency
    bool metric = false;                            // iMeasure 0
    std::string locale = "en_US";                   // sLocale: names of months and days, order of texts

    bool operator==(const RegionalSettings&) const = default;
};

// Those in force now. They never change and stay valid until the end of the program; after a change of the settings the
// next call answers others.
const RegionalSettings& regionalSettings();

// Display formats for money, with "." and "," whatever the separators are: $#,##0.00 and ($#,##0.00).
std::u16string positiveCurrencyFormat(const RegionalSettings& region);
std::u16string negativeCurrencyFormat(const RegionalSettings& region);
