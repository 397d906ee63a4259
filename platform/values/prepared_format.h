// What a display format is prepared into: sections, each a text in which codes stand where the value goes.
//
// Dates have the codes below 32, which vxMakeEditDateFormat rewrites. The codes of numbers and texts are characters
// that no text may hold.
#pragma once

#include "platform/values/calendar_names.h"
#include "platform/values/display_format.h"

#include <optional>
#include <string>
#include <string_view>

enum DateCode : char16_t {
    dayDigits = 1,  // 1, then 01
    dayTwoDigits,
    dayShortName,
    dayName,
    monthDigits,
    monthTwoDigits,
    monthShortName,
    monthWholeName,
    yearTwoDigits,
    yearFourDigits,
    hourDigits,
    hourTwoDigits,
    hour12Digits,  // with am and pm
    hour12TwoDigits,
    minuteDigits,
    minuteTwoDigits,
    secondDigits,
    secondTwoDigits,
    amPmSmall,
    amPmLarge,
    aPSmall,
    aPLarge,
    literalBegins,  // characters that would be codes
    literalEnds,
    timeOfDayFollows,  // and is left out at midnight
    fraction,          // the next code is the number of digits, 1 to 6
};

// The place of the code behind this one, over literal characters and the digits of a fraction.
inline std::size_t nextDateCode(std::u16string_view codes, std::size_t at) {
    if (codes[at] == literalBegins) at = codes.find(literalEnds, at);
    return at + (codes[at] == fraction ? 2 : 1);
}

// The code that shows the same part in digits of fixed number; any other character stays.
char16_t editingForm(char16_t code);

enum PlaceCode : char16_t {
    wholePlace = 0xFDD0,  // numbers: a digit before the point
    decimalPlace,
    pointPlace,
    exponentPlace,  // with its sign
    generalNumber,
    nextCharacter,  // texts
    restOfText,
    digitPlace,  // edit masks of texts
    upperPlace,
    lowerPlace,
    anyPlace,
    firstPlaceCode = wholePlace,
    lastPlaceCode = 0xFDEF,
};
inline bool isPlaceCode(char16_t c) { return c >= firstPlaceCode && c <= lastPlaceCode; }

struct FormatSection {
    FormatColour colour;
    std::u16string codes;

    // Numbers
    int wholePlaces = 0;
    int wholeZeros = 0;  // so many digits always show
    int decimals = 0;
    int decimalZeros = 0;
    int exponentZeros = 0;
    int percents = 0;
    bool hasExponent = false;
    bool showsPlus = false;  // before the exponent
    bool hasThousands = false;
};

// The characters that numbers are written with.
struct NumberSigns {
    char16_t zero = u'0';
    char16_t decimal = u'.';
    char16_t thousands = u',';
};

struct PreparedFormat {
    FormatKind kind = FormatKind::text;
    NumberSigns signs;
    const CalendarNames* names = nullptr;  // for dates
    FormatSection value;
    std::optional<FormatSection> belowZero, zero, null;
};

// The characters of texts in the places of an edit mask. A blank stands in a place that was left empty.
bool fitsPlace(char16_t place, char16_t character);
char16_t shownInPlace(char16_t place, char16_t character);

// Nothing for a format that makes no sense.
std::optional<PreparedFormat> parseFormat(std::u16string_view format, FormatKind kind);
std::optional<PreparedFormat> parseMask(std::u16string_view mask, FormatKind kind);  // a blank one is no mask
