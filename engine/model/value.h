// Values of expressions, rows and attributes.
#pragma once

#include "engine/model/column_types.h"
#include "orvex/values.h"
#include "platform/text/text.h"

#include <cstdint>
#include <limits>
#include <variant>

enum class ResultType : std::uint8_t { text = 0, number = 1, boolean = 3, time = 5, date = 6, picture = 7, none = 8 };

// The type of a column for the results of an expression. Columns cannot hold true and false, so conditions count as
// texts.
constexpr ColumnType columnTypeOf(ResultType type) {
    return type == ResultType::none     ? ColumnType::unknown
           : type == ResultType::number ? ColumnType::number
           : type == ResultType::date   ? ColumnType::datetime
           : type == ResultType::time   ? ColumnType::time
                                        : ColumnType::text;
}

// std::monostate is null.
using Value = std::variant<std::monostate, double, Text, VX_DATETIME, bool, VX_DECIMAL>;

inline bool isNull(const Value& value) { return value.index() == 0; }

// Null values of the plain types. A text is null if it is not given(), a date if it has no date part, and a time if it
// has no time part.
inline constexpr double nullNumber = std::numeric_limits<double>::max();
inline constexpr VX_DATETIME nullDateTime = {0, ORVEX_NO_DATE, 0, 0, ORVEX_NO_TIME, 0, 0, 0};

// Each function returns the value if it has the type in the name of the function, otherwise null. numberIn() also
// converts decimals.
double numberIn(const Value& value);
Text textIn(const Value& value);
VX_DATETIME dateTimeIn(const Value& value);
