// One value as expressions, rows and attributes exchange it.
#pragma once

#include "engine/model/column_types.h"
#include "orvex/values.h"
#include "platform/text/text.h"

#include <cstdint>
#include <limits>
#include <variant>

// What an expression yields.
enum class ResultType : std::uint8_t { text = 0, number = 1, boolean = 3, time = 5, date = 6, picture = 7, none = 8 };

// What a column would have to be to hold it
constexpr ColumnType columnTypeOf(ResultType type) {
    return type == ResultType::none     ? ColumnType::unknown
           : type == ResultType::number ? ColumnType::number
           : type == ResultType::date   ? ColumnType::datetime
           : type == ResultType::time   ? ColumnType::time
                                        : ColumnType::text;
}

// std::monostate is null. A boolean that could not be evaluated is null too.
using Value = std::variant<std::monostate, double, Text, VX_DATETIME, bool, VX_DECIMAL>;

inline bool isNull(const Value& value) { return value.index() == 0; }

// Null where a value has its plain type. A text is null when it was not given(); a date is null without a date part, a
// time without a time part.
inline constexpr double nullNumber = std::numeric_limits<double>::max();
inline constexpr VX_DATETIME nullDateTime = {0, ORVEX_NO_DATE, 0, 0, ORVEX_NO_TIME, 0, 0, 0};

// One type out of a value that may hold any; null for the others. A decimal is a number too.
double numberIn(const Value& value);
Text textIn(const Value& value);
VX_DATETIME dateTimeIn(const Value& value);
