#include "platform/db/stored_values.h"

#include "platform/db/db.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <charconv>
#include <cmath>

namespace {

char* writeNumber(char* to, unsigned value, int digits) {
    for (int i = digits - 1; i >= 0; --i, value /= 10) to[i] = static_cast<char>('0' + value % 10);
    return to + digits;
}

char* writeTime(char* to, const VX_DATETIME& value) {
    to = writeNumber(to, value.hour, 2);
    *to++ = ':';
    to = writeNumber(to, value.minute, 2);
    *to++ = ':';
    to = writeNumber(to, value.second, 2);
    if (value.microsecond == 0) return to;
    *to++ = '.';
    to = writeNumber(to, value.microsecond, 6);
    while (to[-1] == '0') --to;
    return to;
}

// Takes digits and separators from the front of a text.
struct DigitReader {
    const char* at;
    const char* end;

    bool take(char separator) { return at < end && *at == separator && ++at; }
    void takeUtc() {
        const std::string_view rest(at, end);
        for (const std::string_view utc : {"Z", "+00:00", " +00:00", "+00"})
            if (rest == utc) at = end;
    }
    bool number(int digits, unsigned& value) {
        if (end - at < digits) return false;
        value = 0;
        for (int i = 0; i < digits; ++i) {
            const unsigned digit = static_cast<unsigned char>(at[i]) - unsigned{'0'};
            if (digit > 9) return false;
            value = value * 10 + digit;
        }
        at += digits;
        return true;
    }
};

bool readDate(DigitReader& text, VX_DATETIME& value) {
    unsigned year, month, day;
    if (!text.number(4, year) || !text.take('-') || !text.number(2, month) || !text.take('-') || !text.number(2, day))
        return false;
    const std::optional<VX_DATETIME> date =
        makeDate(static_cast<int>(year), static_cast<int>(month), static_cast<int>(day));
    if (date) value = *date;
    return date.has_value();
}

bool readTime(DigitReader& text, VX_DATETIME& value) {
    unsigned hour, minute, second = 0;
    if (!text.number(2, hour) || !text.take(':') || !text.number(2, minute)) return false;
    if (text.take(':') && !text.number(2, second)) return false;
    unsigned microsecond = 0, digit;
    if (text.take('.'))
        for (unsigned unit = 100000; text.number(1, digit); unit /= 10) microsecond += digit * unit;
    const std::optional<VX_DATETIME> time = makeTime(static_cast<int>(hour), static_cast<int>(minute),
                                                     static_cast<int>(second), static_cast<int>(microsecond));
    if (time) value = joinDateTime(value, *time);
    return time.has_value();
}

}  // namespace

std::u16string sqlText(std::string_view utf8) { return std::u16string(fromUtf8(utf8)); }

std::string dateTimeText(const VX_DATETIME& value, DatabaseType type) {
    char text[40];
    char* to = text;
    const bool withDate = hasDate(value) && type != DatabaseType::time;
    const bool withTime = hasTime(value) && type != DatabaseType::date;
    if (withDate) {
        const int year = value.year + 1900;
        if (year < 0) throw DatabaseError(foundHere, u"A year before the year 0 can't be stored.");
        to = writeNumber(to, static_cast<unsigned>(year), year > 9999 ? 5 : 4);
        *to++ = '-';
        to = writeNumber(to, value.month + 1u, 2);
        *to++ = '-';
        to = writeNumber(to, value.day, 2);
    }
    if (withDate && withTime) *to++ = ' ';
    if (withTime) to = writeTime(to, value);
    return {text, to};
}

bool readDateTime(std::string_view text, DatabaseType type, VX_DATETIME& value) {
    value = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
    DigitReader reader{text.data(), text.data() + text.size()};
    const bool startsWithDate = text.size() > 4 && text[4] == '-';
    if (startsWithDate) {
        if (!readDate(reader, value)) return false;
        if (reader.at < reader.end && !reader.take(' ') && !reader.take('T')) return false;
    }
    if (!startsWithDate || reader.at < reader.end) {
        if (!readTime(reader, value)) return false;
        reader.takeUtc();
        if (reader.at != reader.end) return false;
    }
    return keepWantedParts(value, type);
}

bool keepWantedParts(VX_DATETIME& value, DatabaseType type) {
    if (type == DatabaseType::date) value = dateOf(value);
    if (type == DatabaseType::time) value = timeOf(value);
    return hasDate(value) || hasTime(value);
}

std::string numberText(double value) {
    char text[400];
    // Write whole numbers without an exponent, so that columns of whole numbers accept them, too.
    const bool isWhole = std::abs(value) < 1e18 && value == std::trunc(value);
    const auto end = isWhole ? std::to_chars(text, text + sizeof text, static_cast<long long>(value)).ptr
                             : std::to_chars(text, text + sizeof text, value).ptr;
    return {text, end};
}

std::string numberText(float value) {
    char text[60];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

std::string exponentText(double value) {
    char text[40];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr;
    std::string digits(text, end), exponent;
    const std::size_t mark = digits.find('e');
    exponent = digits.substr(mark);
    digits.resize(mark);
    if (digits.find('.') == std::string::npos) digits += ".0";
    while (exponent.size() > 3 && exponent[2] == '0') exponent.erase(2, 1);
    return digits + exponent;
}

bool readNumber(std::string_view text, double& value) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    if (!text.empty() && text.front() == '+') text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && end == text.data() + text.size() && std::isfinite(value);
}

std::string decimalText(const VX_DECIMAL& value) {
    char text[longestDecimal];
    return {text, writeDecimal(text, value)};
}

std::string shortDecimalText(const VX_DECIMAL& value) {
    std::string text = decimalText(value);
    if (text.find('.') == text.npos) return text;
    text.resize(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text;
}

bool readDecimal(std::string_view text, int scale, VX_DECIMAL& value) {
    // Remove zeros at the end, because some databases add them and others do not.
    if (text.find('.') != text.npos && text.find_first_of("eE") == text.npos) {
        text = text.substr(0, text.find_last_not_of('0') + 1);
        if (text.ends_with('.')) text.remove_suffix(1);
    }
    std::optional<VX_DECIMAL> read = parseDecimal(text, keepScale);
    if (read && scaleOf(*read) < scale) read = rescaled(*read, scale);
    if (read) value = *read;
    return read.has_value();
}
