/*
 * Turns one row value at a time into text: a literal for scripts, an entry for the page state, or
 * a key for sorting. The kind of data that the value holds and the type of its column together
 * choose the notation, and the first test that fits wins, so the order of the tests matters.
 * WriteStateValue gets its text from stateText and escapes it with WriteTildeEscaped. Numbers for
 * scripts and for the state share one helper.
 */
#include "engine/web/script/values.h"

#include "engine/web/script/script_text.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/encryption.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>

namespace {

// Returns the text of a value in a text column. Returns null if the value is null, and for all other columns. It also
// returns null for timestamps, although they are texts, because only the database understands them.
const Text* textIn(ColumnType type, const Value& value) {
    const Text* text = std::get_if<Text>(&value);
    return type == ColumnType::text && text && text->given() ? text : nullptr;
}

// Both callers first exclude null and columns without numbers. A decimal is copied from its plain
// text and does not go through numberIn.
void appendColumnNumber(std::u16string& out, ColumnType type, const Value& value) {
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value))
        out += plainText(*decimal).view();
    else
        appendScriptNumber(out, numberIn(value), type == ColumnType::real ? 10 : 20);
}

// Whether a number may have too many digits for a browser. Only 15 digits are always exact.
bool isLong(std::u16string_view number) {
    constexpr std::ptrdiff_t certain = 15;
    // Leading zeros don't count: 0.00123 has three digits here. For 0.00 the search returns npos,
    // which min turns into the size, because substr throws if it starts beyond the end.
    const std::size_t first = std::min(number.find_first_of(u"123456789"), number.size());
    return std::ranges::count_if(number.substr(first), isDigit) > certain;
}

void appendMoment(std::u16string& out, ColumnType type, const VX_DATETIME& value) {
    // Both calls of add share this flag, so that a comma also separates the day from the hour.
    bool isFirst = true;
    const auto add = [&](std::initializer_list<std::int64_t> parts) {
        for (const std::int64_t part : parts) {
            if (!std::exchange(isFirst, false)) out += u',';
            appendNumber(out, part);
        }
    };
    // A date without a time gets midnight, so that the constructor for a date and time still
    // receives seven arguments.
    const VX_DATETIME time = hasTime(value) ? value : *makeTime(0, 0, 0);
    out += type == ColumnType::date   ? u"new VX_DateClass("
           : type == ColumnType::time ? u"new VX_TimeClass("
                                      : u"new VX_DatetimeClass(";
    if (type != ColumnType::time) add({value.year, value.month, value.day});
    if (type != ColumnType::date) add({time.hour, time.minute, time.second, time.microsecond});
    out += u')';
}

}  // namespace

// Long decimals are tested before other numbers, because scripts read a number literal as a
// double: 9007199254740993 would become 9007199254740992. Infinite numbers and NaN are written as
// null.
void WriteValueLiteral(std::u16string& out, ColumnType type, const Value& value) {
    if (const Text* text = textIn(type, value))
        out += u'"' + scriptText(*text) + u'"';
    else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        appendMoment(out, type, *moment);
    else if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value); decimal && isLong(plainText(*decimal)))
        out += u"new VX_LongDecimal(\"" + std::u16string(plainText(*decimal)) + u"\")";
    else if (holdsNumbers(type) && !isNull(value) && std::isfinite(numberIn(value)))
        appendColumnNumber(out, type, value);
    else if (const bool* yes = std::get_if<bool>(&value))
        out += *yes ? u"true" : u"false";
    else
        out += u"null";
}

std::optional<std::u16string> stateText(ColumnType type, const Value& value) {
    if (const Text* text = textIn(type, value)) return withoutBroken(*text);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return std::u16string(plainText(*moment, partsOf(type)).view());
    // This precedes the check of the column type, so a bool gets a text whatever type the column
    // has.
    if (const bool* yes = std::get_if<bool>(&value)) return *yes ? u"1" : u"0";
    if (!holdsNumbers(type) || isNull(value)) return {};
    std::u16string number;
    appendColumnNumber(number, type, value);
    return number;
}

void WriteStateValue(std::u16string& out, int column, ColumnType type, const Value& value, std::u16string_view key) {
    out += u'(';
    appendNumber(out, column);
    const std::optional<std::u16string> state = stateText(type, value);
    // Null gets 1 with or without a key, and no quotes follow it.
    out += !state ? u" 1 " : key.empty() ? u" 0 '" : u" 2 '";
    if (state) {
        // Encryption comes before escaping, so a reader must undo the escapes before it decrypts.
        // Without a key, true in column 2 gives (2 0 '1').
        WriteTildeEscaped(out, key.empty() ? *state : encrypted(key, *state));
        out += u'\'';
    }
    out += u')';
}

std::u16string sortText(const Value& value) {
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return std::u16string(plainText(*decimal).view());
    if (const double* number = std::get_if<double>(&value)) {
        // The longest doubles in fixed notation need fewer than 330 characters, so the buffer
        // suffices. 1e21 becomes a 1 with 21 zeros.
        char digits[400];  // XSLT can't read exponents
        return {digits, std::to_chars(digits, std::end(digits), *number, std::chars_format::fixed).ptr};
    }
    // The column type is not known here, so the parts that the value contains choose the format.
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return std::u16string(plainText(*moment, !hasDate(*moment)   ? DateTimeMode::time
                                                 : !hasTime(*moment) ? DateTimeMode::date
                                                                     : DateTimeMode::datetime)
                                  .view());
    return std::u16string(textIn(value).view());
}

// The tilde is in the set too, because otherwise a reader could not tell a tilde of the text from
// an escape. The single quote would end the text that WriteStateValue encloses.
void WriteTildeEscaped(std::u16string& out, std::u16string_view text) { appendEscaped(out, text, u"\"'~\n\r"); }
