#include "platform/db/stored_values.h"

#include "platform/db/db.h"

#include <charconv>
#include <cmath>
#include <cstring>

namespace {

bool hasDate(DatabaseType type) { return type != DatabaseType::time; }
bool hasTime(DatabaseType type) { return type != DatabaseType::date; }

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
    static constexpr unsigned char daysOf[] = {31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12 || day < 1 || day > daysOf[month - 1]) return false;
    const bool isLeapYear = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
    if (month == 2 && day == 29 && !isLeapYear) return false;
    value.year = static_cast<std::int16_t>(static_cast<int>(year) - 1900);
    value.month = static_cast<std::uint8_t>(month - 1);
    value.day = static_cast<std::uint8_t>(day);
    return true;
}

bool readTime(DigitReader& text, VX_DATETIME& value) {
    unsigned hour, minute, second = 0;
    if (!text.number(2, hour) || !text.take(':') || !text.number(2, minute)) return false;
    if (text.take(':') && !text.number(2, second)) return false;
    if (hour > 23 || minute > 59 || second > 59) return false;
    value.hour = static_cast<std::uint8_t>(hour);
    value.minute = static_cast<std::uint8_t>(minute);
    value.second = static_cast<std::uint8_t>(second);
    value.microsecond = 0;
    if (!text.take('.')) return true;
    unsigned digit, unit = 100000;
    for (; text.number(1, digit); unit /= 10) value.microsecond += digit * unit;
    return true;
}

}  // namespace

std::string dateTimeText(const VX_DATETIME& value, DatabaseType type) {
    char text[40];
    char* to = text;
    const bool withDate = value.year != ORVEX_NO_DATE && hasDate(type);
    const bool withTime = value.hour != ORVEX_NO_TIME && hasTime(type);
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
        reader.take('Z');
        if (reader.at != reader.end) return false;
    }
    return keepWantedParts(value, type);
}

bool keepWantedParts(VX_DATETIME& value, DatabaseType type) {
    if (!hasDate(type)) value = {value.microsecond, ORVEX_NO_DATE, 0, 0, value.hour, value.minute, value.second, 0};
    if (!hasTime(type)) value = {0, value.year, value.month, value.day, ORVEX_NO_TIME, 0, 0, 0};
    return value.year != ORVEX_NO_DATE || value.hour != ORVEX_NO_TIME;
}

std::string numberText(double value) {
    char text[400];
    // Whole numbers in plain digits: a whole column takes them too.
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

// Until the value room has decimals: digits, places, sign.
std::string decimalText(const VX_DECIMAL& value) {
    std::int64_t digits;
    std::memcpy(&digits, value.word, sizeof digits);
    std::string text = std::to_string(digits);
    const std::size_t places = value.word[4];
    if (text.size() <= places) text.insert(0, places + 1 - text.size(), '0');
    if (places) text.insert(text.size() - places, 1, '.');
    return value.word[5] ? "-" + text : text;
}

bool readDecimal(std::string_view text, int scale, VX_DECIMAL& value) {
    value = {};
    std::string fixed;
    if (text.find_first_of("eE") != std::string_view::npos) {
        double number;
        char digits[400];
        if (!readNumber(text, number)) return false;
        fixed.assign(digits, std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed).ptr);
        text = fixed;
    }
    const bool isNegative = !text.empty() && text.front() == '-';
    if (isNegative) text.remove_prefix(1);
    const std::size_t point = text.find('.');
    std::string digits(text.substr(0, point));
    std::string places(point == std::string_view::npos ? "" : text.substr(point + 1));
    while (!places.empty() && places.back() == '0') places.pop_back();
    if (places.size() < static_cast<std::size_t>(scale)) places.resize(static_cast<std::size_t>(scale), '0');
    digits += places;
    std::int64_t number;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (digits.empty() || error != std::errc() || end != digits.data() + digits.size()) return false;
    std::memcpy(value.word, &number, sizeof number);
    value.word[4] = static_cast<std::uint16_t>(places.size());
    value.word[5] = isNegative;
    return true;
}
