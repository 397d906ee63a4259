/*
 * Converts a value to what a column of a given type can hold. valueForColumn() always gives a
 * result, which is null if no valid date or decimal comes out. valueFitting() compares that result
 * with the input and returns an empty optional if it doesn't fit, whereas a null input gives an
 * optional that holds null. Text passes through both unchanged.
 */
#include "engine/data/column_value.h"

#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <cmath>

namespace {

Value momentFor(VX_DATETIME moment, ColumnType type) {
    if (type == ColumnType::time) moment = timeOf(moment);
    if (type == ColumnType::date) moment = dateOf(moment);
    // A date alone gets midnight as its time.
    if (type == ColumnType::datetime && !hasTime(moment)) moment = joinDateTime(moment, *makeTime(0, 0, 0));
    return isValid(moment) ? Value(moment) : Value();
}

}  // namespace

Value valueForColumn(const Value& value, const VX_COLUMN_DESC& column) {
    if (isNull(value) || std::holds_alternative<Text>(value)) return value;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return momentFor(*moment, column.type);
    const VX_DECIMAL* exact = std::get_if<VX_DECIMAL>(&value);
    switch (column.type) {
        case ColumnType::decimal: {
            const auto decimal = exact ? rescaled(*exact, column.decimalPlaces)
                                       : makeDecimal(std::get<double>(value), column.decimalPlaces);
            return decimal ? Value(*decimal) : Value();
        }
        case ColumnType::wholeNumber:
            return double{1} * lowInt32(numberIn(value));
        case ColumnType::unsignedNumber:
            // Reads the same 32 bits without a sign, so -1 becomes 4294967295.
            return double{1} * static_cast<std::uint32_t>(lowInt32(numberIn(value)));
        case ColumnType::real:
            return double{1} * static_cast<float>(numberIn(value));
        default:
            return numberIn(value);
    }
}

std::optional<Value> valueFitting(const Value& value, const VX_COLUMN_DESC& column) {
    const Value kept = valueForColumn(value, column);
    if (isNull(value) || std::holds_alternative<Text>(value)) return kept;
    if (isNull(kept)) return {};
    if (std::holds_alternative<VX_DATETIME>(value)) return kept;
    const double given = numberIn(value), held = numberIn(kept);
    const bool isWhole = column.type == ColumnType::wholeNumber || column.type == ColumnType::unsignedNumber;
    // A lost fraction is accepted, but not a number out of range: 2.7 stays within 1 of its whole
    // number, while 3000000000 is far from any signed 32-bit one.
    const bool isHeld = std::isfinite(held) && (!isWhole || std::abs(given - held) < 1);
    return isHeld ? std::optional(kept) : std::nullopt;
}
