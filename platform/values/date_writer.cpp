/*
 * Writes a date, a time or both as text, following the codes of a display format. writeDateTime()
 * walks through the codes once, copies fixed text and hands other codes to writeDateCode() or
 * writeTimeCode(), which append to the same output. Codes and operands share one string, so the
 * loop must step over operands itself. writeFixedText() uses the same codes but leaves out
 * everything that depends on a value.
 */
#include "platform/values/date_writer.h"

#include "platform/values/date_time.h"
#include "platform/values/prepared_format.h"

#include <algorithm>

namespace {

// Needs the codes from hourDigits to aPLarge to stay together in DateCode, with no date code among
// them.
bool isTimeCode(char16_t code) { return (code >= hourDigits && code <= aPLarge) || code == fraction; }

void writeFraction(TextOutput& text, std::uint32_t microsecond, int digits) {
    static constexpr unsigned units[] = {1000000, 100000, 10000, 1000, 100, 10, 1};
    // Cuts off and does not round: 123456 with 3 digits is divided by 1000 and gives 123. `digits`
    // must be 0 to 6.
    text.addNumber(microsecond % 1000000 / units[digits], digits);
}

void writeHalfDay(TextOutput& text, char16_t code, bool isAfternoon) {
    const char16_t toSmall = code == amPmSmall || code == aPSmall ? u'a' - u'A' : 0;
    text += static_cast<char16_t>((isAfternoon ? u'P' : u'A') + toSmall);
    if (code == amPmSmall || code == amPmLarge) text += static_cast<char16_t>(u'M' + toSmall);
}

void writeDateCode(TextOutput& text, char16_t code, const CalendarNames& names, const VX_DATETIME& value) {
    const auto year = static_cast<unsigned>(std::max(value.year + 1900, 0));
    // Limits the index for names of months. The numbers below still show the month as stored.
    const unsigned month = std::min<unsigned>(value.month, 11);
    switch (code) {
        case dayDigits:
            return text.addNumber(value.day, 1);
        case dayTwoDigits:
            return text.addNumber(value.day, 2);
        case dayShortName:
            return text.add(names.weekdays[1][weekday(value)]);
        case dayName:
            return text.add(names.weekdays[0][weekday(value)]);
        case monthDigits:
            return text.addNumber(value.month + 1u, 1);
        case monthTwoDigits:
            return text.addNumber(value.month + 1u, 2);
        case monthShortName:
            return text.add(names.months[1][month]);
        case monthWholeName:
            return text.add(names.months[0][month]);
        case yearTwoDigits:
            return text.addNumber(year % 100, 2);
        case yearFourDigits:
            return text.addNumber(year, 4);
        default:
            return;
    }
}

void writeTimeCode(TextOutput& text, char16_t code, const VX_DATETIME& value) {
    switch (code) {
        case hourDigits:
            return text.addNumber(value.hour, 1);
        case hourTwoDigits:
            return text.addNumber(value.hour, 2);
        case hour12Digits:
            // Puts 12 where the remainder would be 0: hour 0 gives 12, 12 gives 12, and 13 gives
            // 1.
            return text.addNumber((value.hour + 11u) % 12 + 1, 1);
        case hour12TwoDigits:
            return text.addNumber((value.hour + 11u) % 12 + 1, 2);
        case minuteDigits:
            return text.addNumber(value.minute, 1);
        case minuteTwoDigits:
            return text.addNumber(value.minute, 2);
        case secondDigits:
            return text.addNumber(value.second, 1);
        case secondTwoDigits:
            return text.addNumber(value.second, 2);
        default:
            // writeDateTime() handles fractions itself, so what remains are the codes for am and
            // pm.
            return writeHalfDay(text, code, value.hour >= 12);
    }
}

}  // namespace

void writeDateTime(TextOutput& text, std::u16string_view codes, const CalendarNames& names, const VX_DATETIME& value) {
    static constexpr VX_DATETIME midnight = {};
    const VX_DATETIME& time = hasTime(value) ? value : midnight;
    std::size_t at = 0;
    // Without a date, starts at the first time code, so that separators after the date are not
    // written.
    if (!hasDate(value))
        while (at < codes.size() && !isTimeCode(codes[at])) at = nextDateCode(codes, at);
    for (; at < codes.size(); ++at) {
        const char16_t code = codes[at];
        if (code >= u' ') {
            text += code;
        } else if (code == literalBegins) {
            while (codes[++at] != literalEnds) text += codes[at];
        } else if (code == timeOfDayFollows) {
            // Midnight ends the text here, and readDateTime() accepts a text that ends at this
            // code.
            if (isMidnight(time)) return;
        } else if (code == fraction) {
            // The code after `fraction` is the number of digits; ++at also keeps the loop from
            // writing it.
            writeFraction(text, time.microsecond, codes[++at]);
        } else if (isTimeCode(code)) {
            writeTimeCode(text, code, time);
        } else if (hasDate(value)) {
            writeDateCode(text, code, names, value);
        }
    }
}

void writeFixedText(TextOutput& text, std::u16string_view codes) {
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        if (codes[at] >= u' ')
            text += codes[at];
        else if (codes[at] == literalBegins)
            for (std::size_t i = at + 1; codes[i] != literalEnds; ++i) text += codes[i];
    }
}
