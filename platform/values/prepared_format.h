// The prepared form of display formats and edit masks. Each section is a text with codes in the places where parts of
// the value are written.
//
// Codes of dates are below 32. Codes of numbers and texts are Unicode noncharacters, which no format may contain.
#pragma once

#include "platform/values/calendar_names.h"
#include "platform/values/display_format.h"

#include <optional>
#include <string>
#include <string_view>

enum DateCode : char16_t {
    dayDigits = 1,  // writes 1 for the first day; the next code writes 01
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
    hour12Digits,  // writes 1 to 12, for formats with am or pm
    hour12TwoDigits,
    minuteDigits,
    minuteTwoDigits,
    secondDigits,
    secondTwoDigits,
    amPmSmall,
    amPmLarge,
    aPSmall,
    aPLarge,
    literalBegins,  // comes before fixed text that could be taken for codes
    literalEnds,
    // The rest of the format is the time of day. Display formats leave it out after a date if it is midnight.
    timeOfDayFollows,
    fraction,  // writes a fraction of a second; the next code is the number of digits, 1 to 6
};

// Returns the index after the code or character at `at`. A text between literalBegins and literalEnds is skipped as a
// whole. After `fraction`, the next character is skipped, too, because it is the number of digits.
inline std::size_t nextDateCode(std::u16string_view codes, std::size_t at) {
    if (codes[at] == literalBegins) at = codes.find(literalEnds, at);
    return at + (codes[at] == fraction ? 2 : 1);
}

// Returns the code with which the user can type a part of a date: the one that shows this part as a number of fixed
// length. For a day or a weekday, this is dayTwoDigits. The codes for am and pm become a space. Any other character is
// returned unchanged.
char16_t editingForm(char16_t code);

enum PlaceCode : char16_t {
    wholePlace = 0xFDD0,  // in formats of numbers: a digit before the point
    decimalPlace,
    pointPlace,
    exponentPlace,  // the exponent with its sign
    generalNumber,
    nextCharacter,  // in formats of texts: the next character of the text
    restOfText,
    digitPlace,  // in edit masks of texts: a place for a digit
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
    int wholeZeros = 0;  // the least number of digits before the point
    int decimals = 0;
    int decimalZeros = 0;
    int exponentZeros = 0;
    int percents = 0;
    bool hasExponent = false;
    bool showsPlus = false;  // writes "+" before an exponent that is not below zero
    bool hasThousands = false;
};

// The characters with which numbers are written.
struct NumberSigns {
    char16_t zero = u'0';
    char16_t decimal = u'.';
    char16_t thousands = u',';
};

struct PreparedFormat {
    FormatKind kind = FormatKind::text;
    NumberSigns signs;
    const CalendarNames* names = nullptr;  // the names of months and weekdays; only set for dates and times
    FormatSection value;
    std::optional<FormatSection> belowZero, zero, null;
};

// Whether a character fits into a place of a text mask, and how it is shown there. A space always fits. In a field with
// the mask, a space in the value leaves its place empty, except in a place for any character ("*").
bool fitsPlace(char16_t place, char16_t character);
char16_t shownInPlace(char16_t place, char16_t character);

// Parse a display format or an edit mask. Return std::nullopt if it is invalid.
std::optional<PreparedFormat> parseFormat(std::u16string_view format, FormatKind kind);
// A mask that contains only spaces is the same as an empty one.
std::optional<PreparedFormat> parseMask(std::u16string_view mask, FormatKind kind);
