/*
 * Converts in both directions between texts and the values of a column. Reading takes texts for
 * text columns as they are, turns blanks into null, and sends the rest to the parser for the
 * column's type. Writing a date makes a candidate text first, parses it again with the same
 * moment() that reading uses, and falls back to the plain form if isSameValue() finds a
 * difference. A change to the parsing of dates therefore also changes which texts are written.
 */
#include "engine/items/typed_text.h"

#include "engine/expr/default_formats.h"
#include "engine/expr/value_text.h"
#include "engine/model/column_types.h"
#include "platform/settings/regional.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <cmath>
#include <limits>

namespace {

// The lenient parser only gets texts that the strict one refuses, so it cannot give a complete
// date another meaning.
std::optional<Value> moment(std::u16string_view text, DateTimeMode mode, const TypedAs& typed) {
    auto read = parseDateTime(text, mode, typed.dates);
    if (!read && typed.guessesDates) read = parseDateTimeLeniently(text, mode, typed.dates);
    return read ? std::optional<Value>(*read) : std::nullopt;
}

// Reads a number for a column of this type. Columns for whole numbers drop the fraction, after the number has been
// compared with their limits.
std::optional<Value> number(std::u16string_view text, ColumnType type, NumberForm form) {
    const std::optional<double> read = parseNumber(text, form);
    if (!read) return {};
    // The limit is tested before the cast, because casting a double outside the range of float is
    // undefined. The value then keeps only the precision of a float: 0.1 becomes about
    // 0.100000001.
    if (type == ColumnType::real)
        return std::abs(*read) <= std::numeric_limits<float>::max()
                   ? std::optional<Value>(static_cast<double>(static_cast<float>(*read)))
                   : std::nullopt;
    // The text is parsed again as a whole number instead of casting the double, so whatever
    // parseLong() refuses gives no value.
    if (type == ColumnType::wholeNumber) {
        const auto whole = parseLong(text, form);
        return whole ? std::optional<Value>(static_cast<double>(*whole)) : std::nullopt;
    }
    if (type == ColumnType::unsignedNumber) {
        const auto whole = parseULong(text, form);
        return whole ? std::optional<Value>(static_cast<double>(*whole)) : std::nullopt;
    }
    return Value(*read);
}

}  // namespace

std::optional<Value> readTypedText(std::u16string_view text, const VX_COLUMN_DESC& column, TypedAs typed) {
    // This has to come before the test for blanks, so that spaces remain a text here and do not
    // become null. The length counts UTF-16 units, and a length of 0 sets no limit.
    if (holdsTexts(column.type)) {
        const bool isTooLong = column.length > 0 && text.size() > static_cast<std::size_t>(column.length);
        return isTooLong ? std::nullopt : std::optional<Value>(Text(text));
    }
    if (text.find_first_not_of(u' ') == std::u16string_view::npos) return Value();
    const bool mayBeThousands = typed.numbers == NumberForm::exchanged && column.holdsWholeNumbers();
    // If 1.234 is a fraction in one form and 1234 in the other, the column gets no value rather
    // than a wrong one. Two failed readings are equal, so such a text goes on to the switch.
    if (mayBeThousands && parseNumber(text, NumberForm::typed) != parseNumber(text, NumberForm::regional)) return {};
    switch (column.type) {
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return moment(text, partsOf(column.type), typed);
        // Decimals bypass number(), because a double cannot hold all digits of a long decimal.
        case ColumnType::decimal: {
            const auto exact = parseDecimal(text, column.decimalPlaces, typed.numbers);
            return exact ? std::optional<Value>(*exact) : std::nullopt;
        }
        case ColumnType::number:
        case ColumnType::real:
        case ColumnType::wholeNumber:
        case ColumnType::unsignedNumber:
            return number(text, column.type, typed.numbers);
        default:
            return {};
    }
}

namespace {

// Whether reading the text gives this value again. In a column for dates with times, a date alone means midnight.
bool readsBack(const Text& text, const Value& value, ColumnType type) {
    // The default TypedAs also lets the lenient parser try, as readTypedText() does by default.
    const std::optional<Value> read = moment(text, partsOf(type), {});
    const auto* const day = type == ColumnType::datetime ? std::get_if<VX_DATETIME>(&value) : nullptr;
    const bool isDay = day && hasDate(*day) && !hasTime(*day);
    return read && isSameValue(*read, isDay ? joinDateTime(*day, *makeTime(0, 0, 0)) : value, type);
}

}  // namespace

Text textThatReadsBack(const Value& value, ColumnType type) {
    const Text text = vxValueToEditText(value, type);
    const bool isMoment = std::holds_alternative<VX_DATETIME>(value);
    // Only dates and times are tested. Other values keep their usual text even if it reads back
    // differently.
    return !isMoment || readsBack(text, value, type) ? text : vxValueToPlainText(value, type);
}

Text textToEdit(const Value& value, ColumnType type) {
    const auto* date = std::get_if<VX_DATETIME>(&value);
    // A time without a date has no year to write out, so it takes the usual text, which is not
    // tested by reading it again.
    if (!date || !hasDate(*date) || regionalSettings().isShortDateChosen) return vxValueToEditText(value, type);
    std::u16string whole;
    appendWithWholeYear(*date, whole);
    const Text text(whole);
    return readsBack(text, value, type) ? text : vxValueToPlainText(value, type);
}

Text textToExchange(const Value& value, ColumnType type) {
    const auto* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment || !hasDate(*moment)) return textToEdit(value, type);
    // Midnight is left out: 2031-08-09 00:00:00 is written as 2031-08-09.
    if (!hasTime(*moment) || isMidnight(*moment)) return plainText(*moment, DateTimeMode::date);
    // Spreadsheets cut off what is below a thousandth of a second. A more precise time is written so that they treat it
    // as a text.
    constexpr std::uint32_t thousandth = 1000;
    const Text plain = plainText(*moment, DateTimeMode::datetime);
    if (moment->microsecond % thousandth != 0) return plain;
    std::u16string text(plain.view().substr(0, std::u16string_view(u"yyyy-mm-dd hh:mm:ss").size()));
    if (moment->microsecond != 0) {
        text += regionalSettings().decimal;
        // The text now has 19 characters and the separator, so its size, 20, is where the digits
        // begin in the plain text. For 250 thousandths and a decimal comma, 14:30:05 becomes
        // 14:30:05,250. This needs a separator of one character.
        text += plain.view().substr(text.size(), 3);
    }
    return Text(text);
}

bool isSameValue(const Value& a, const Value& b, ColumnType type) {
    if (isNull(a) || isNull(b)) return isNull(a) && isNull(b);
    if (const auto* text = std::get_if<Text>(&a)) return std::holds_alternative<Text>(b) && *text == std::get<Text>(b);
    if (const auto* moment = std::get_if<VX_DATETIME>(&a)) {
        const auto* other = std::get_if<VX_DATETIME>(&b);
        if (!other) return false;
        // The column type decides, not the content: 10:00 and 12:00 on one day are the same in a
        // date column, but not in a datetime column.
        return type == ColumnType::date   ? compareDates(*moment, *other) == 0
               : type == ColumnType::time ? compareTimes(*moment, *other) == 0
                                          : compareDateTimes(*moment, *other) == 0;
    }
    const auto exact = [](const Value& value) { return std::get_if<VX_DECIMAL>(&value); };
    // Two decimals are compared exactly. A decimal and another number are compared as the numbers
    // that numberIn() gives.
    if (exact(a) && exact(b)) return compareDecimals(*exact(a), *exact(b)) == 0;
    return numberIn(a) == numberIn(b);
}
