// One value as expressions, rows and attributes exchange it.
#pragma once

#include "orvex/values.h"
#include "platform/text/text.h"

#include <cstdint>
#include <limits>
#include <variant>

// The types of table columns, by the codes that definitions, requests and stored files use.
enum class ColumnType : std::uint8_t {
    unknown = 0,
    text = 1,    // char(n)
    number = 2,  // double
    datetime = 3,
    date = 4,
    time = 5,
    timestamp = 6,  // a text that the database changes with every update
    blob = 7,
    inkBlob = 8,
    decimal = 10,
    real = 11,
    wholeNumber = 12,     // long
    unsignedNumber = 13,  // ulong
};

constexpr bool holdsNumbers(ColumnType type) {
    return type == ColumnType::number || type == ColumnType::decimal || type == ColumnType::real ||
           type == ColumnType::wholeNumber || type == ColumnType::unsignedNumber;
}

// What an expression yields.
enum class ResultType : std::uint8_t { text = 0, number = 1, boolean = 3, time = 5, date = 6, picture = 7, none = 8 };

// std::monostate is null. A boolean that could not be evaluated is null too.
using Value = std::variant<std::monostate, double, Text, VX_DATETIME, bool, VX_DECIMAL>;

inline bool isNull(const Value& value) { return value.index() == 0; }

// Null where a value has its plain type. A text is null when it was not given(); a date is null without a date part, a
// time without a time part.
inline constexpr double nullNumber = std::numeric_limits<double>::max();
inline constexpr VX_DATETIME nullDateTime = {0, ORVEX_NO_DATE, 0, 0, ORVEX_NO_TIME, 0, 0, 0};
