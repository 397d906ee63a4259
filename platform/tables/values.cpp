/*
 * Turns database values into text or numbers. appendNeutral() writes text without regional
 * settings, and RegionalValues::append() builds on it for all but dates and times, which use
 * formats prepared once in the constructor. numberIn() and worksheetDate() return nothing for
 * values they cannot express.
 */
#include "platform/db/stored_values.h"
#include "platform/settings/regional.h"
#include "platform/tables/formats.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

std::string neutralNumber(double value, DatabaseType type) {
    // As a double, a real of 0.1 is 0.10000000149011612. Casting it back to float drops these
    // extra digits.
    return type == DatabaseType::real ? numberText(static_cast<float>(value)) : numberText(value);
}

DisplayFormat wholeDates(const char16_t* format, FormatKind kind) {
    DisplayFormat prepared = DisplayFormat::prepare(format, kind).value_or(DisplayFormat());
    vxMakeEditDateFormat(prepared);  // with all digits, as in 03/09/2007
    return prepared;
}

}  // namespace

void appendNeutral(std::u16string& to, const DatabaseValue& value, DatabaseType type) {
    // A variant holds one alternative, so at most one of these tests succeeds. Other values append
    // nothing.
    if (const Text* text = std::get_if<Text>(&value)) to += text->view();
    if (const double* number = std::get_if<double>(&value)) appendFromUtf8(to, neutralNumber(*number, type));
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) appendFromUtf8(to, decimalText(*decimal));
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) appendFromUtf8(to, dateTimeText(*moment, type));
}

std::u16string withSingleLineEnds(std::u16string_view text) {
    std::u16string lines;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isReturn = text[i] == u'\r';
        // Only the CR of a CR LF pair is dropped, as its LF follows in the next step. A lone CR
        // becomes LF: "a\r\nb\rc" gives "a\nb\nc".
        if (isReturn && i + 1 < text.size() && text[i + 1] == u'\n') continue;
        lines += isReturn ? u'\n' : text[i];
    }
    return lines;
}

RegionalValues::RegionalValues()
    : datetime_(wholeDates(u"[SHORTDATE] [TIME]", FormatKind::datetime)),
      date_(wholeDates(u"[SHORTDATE]", FormatKind::date)),
      time_(wholeDates(u"[TIME]", FormatKind::time)),
      decimal_(regionalSettings().decimal) {}

void RegionalValues::append(std::u16string& to, const DatabaseValue& value, DatabaseType type) const {
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment) {
        const std::size_t begin = to.size();
        appendNeutral(to, value, type);
        // Starts at `begin`, so points that `to` held before stay. Points in a Text are content
        // and stay, too.
        if (!std::holds_alternative<Text>(value)) std::replace(to.begin() + long(begin), to.end(), u'.', decimal_);
        return;
    }
    std::u16string text;
    const DisplayFormat& format = type == DatabaseType::date ? date_ : type == DatabaseType::time ? time_ : datetime_;
    format.formatDateTime(*moment, text);
    to += text;
    if (type == DatabaseType::date || moment->microsecond == 0) return;
    // The added million keeps leading zeros: 4500 becomes 1004500, then "004500", and finally
    // "0045". This needs microseconds below 1000000. As 0 has returned above, a digit other than
    // zero is found.
    std::string digits = std::to_string(1000000 + moment->microsecond).substr(1);
    digits.resize(digits.find_last_not_of('0') + 1);
    to += decimal_;
    appendFromUtf8(to, digits);
}

std::optional<double> numberIn(const DatabaseValue& value, DatabaseType type) {
    if (const double* number = std::get_if<double>(&value)) {
        return type == DatabaseType::real ? asWritten(static_cast<float>(*number)) : *number;
    }
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return toDouble(*decimal);
    return {};
}

std::optional<double> worksheetDate(const VX_DATETIME& value) {
    constexpr double secondsOfDay = 86400;
    double day = 0;
    if (hasDate(value)) {
        // Worksheets have a 29 February 1900, which did not exist. So earlier dates would be shown as other days.
        static const VX_DATETIME zero = *makeDate(1899, 12, 30), first = *makeDate(1900, 3, 1);
        if (compareDates(value, first) < 0) return {};
        day = daysBetween(zero, value);
    }
    if (!hasTime(value)) return day;
    // 1 March 1900 is day 61, so 18:00 on it gives 61.75. Without a date, the fraction stands
    // alone.
    return day + (value.hour * 3600 + value.minute * 60 + value.second + value.microsecond / 1e6) / secondsOfDay;
}
