/*
 * Turns typed or computed texts into retrieval arguments and checks beforehand whether that would
 * distort them. Both ways split lists with elementsOf() and convert with converted(), so a text is
 * checked as it will be read. Numbers are checked more strictly, because their conversion also
 * accepts a text that only begins with one.
 */
#include "engine/data/arguments.h"

#include "platform/settings/regional.h"
#include "platform/text/list_elements.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <string>

namespace {

Value converted(std::u16string_view text, ColumnType type, NumberForm numbers) {
    // Only types that are neither text nor moments get past this line. An empty text thus stays a
    // text in a text column, but is null as a number.
    if (auto value = textOrMoment(text, type)) return *std::move(value);
    return text.empty() ? Value() : Value(leadingNumber(text, numbers));
}

// Splits a list. If the comma is the decimal separator, it cannot separate numbers.
std::vector<std::u16string_view> elementsOf(std::u16string_view text, ColumnType type) {
    const bool mayHoldCommas = type == ColumnType::number && regionalSettings().decimal == u',';
    return listElements(text, mayHoldCommas ? ListSeparator::blanks : ListSeparator::both);
}

// Returns false if a whole number would lose digits as an argument. Arguments are doubles, so a long whole number, such
// as a key with 17 digits, can become another number.
bool keepsDigits(std::u16string_view number, NumberForm form) {
    const std::string digits = asciiNumber(number, form);
    std::int64_t whole = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), whole);
    if (error == std::errc::result_out_of_range) return false;
    // Text with a fraction stops the parser early and passes. Whole numbers must survive the way
    // to double and back: 9007199254740993 returns as 9007199254740992 and is refused.
    return end != digits.data() + digits.size() || static_cast<std::int64_t>(static_cast<double>(whole)) == whole;
}

}  // namespace

std::optional<Value> textOrMoment(std::u16string_view text, ColumnType type) {
    if (type == ColumnType::text) return Text(text);
    if (!holdsDatesOrTimes(type)) return {};
    const auto moment = parseDateTime(text, partsOf(type));
    return moment ? Value(*moment) : Value();
}

GivenArgument vxRetrievalArgFromText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers) {
    GivenArgument argument = {.type = declared.type, .isList = declared.isList};
    // An empty list has no values, while a single argument always has one, which may be null.
    if (declared.isList)
        for (const std::u16string_view element : elementsOf(text, declared.type))
            argument.values.push_back(converted(element, declared.type, numbers));
    else
        argument.values.push_back(converted(text, declared.type, numbers));
    return argument;
}

bool isArgumentText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers) {
    const auto isValue = [&](std::u16string_view each) {
        return declared.type == ColumnType::number ? isNumber(each, numbers) && keepsDigits(each, numbers)
                                                   : !isNull(converted(each, declared.type, numbers));
    };
    if (declared.isList) return std::ranges::all_of(elementsOf(text, declared.type), isValue);
    // Blanks alone count as empty here. A list without elements passes above, because no element
    // fails.
    return trimmed(text).empty() || isValue(text);
}
