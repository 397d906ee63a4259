// The types of columns, and which values they can have.
#pragma once

#include "platform/values/date_time.h"

#include <cstdint>

// The type of a column in the result set. Programs and stored files use these numbers.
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

constexpr bool holdsTexts(ColumnType type) { return type == ColumnType::text || type == ColumnType::timestamp; }
constexpr bool holdsDatesOrTimes(ColumnType type) {
    return type == ColumnType::datetime || type == ColumnType::date || type == ColumnType::time;
}
constexpr bool holdsNumbers(ColumnType type) {
    return type == ColumnType::number || type == ColumnType::decimal || type == ColumnType::real ||
           type == ColumnType::wholeNumber || type == ColumnType::unsignedNumber;
}
constexpr bool holdsAmounts(ColumnType type) {  // whether values can have decimal places
    return holdsNumbers(type) && type != ColumnType::wholeNumber && type != ColumnType::unsignedNumber;
}
constexpr bool isLargeObject(ColumnType type) { return type == ColumnType::blob || type == ColumnType::inkBlob; }

// The size of a value in bytes, or 0 if it can have any length
constexpr int sizeOfValues(ColumnType type) {
    if (holdsDatesOrTimes(type)) return 12;
    if (type == ColumnType::decimal) return 16;
    return type == ColumnType::number ? 8 : holdsNumbers(type) ? 4 : 0;
}

// Whether values of the column have a date, a time or both
constexpr DateTimeMode partsOf(ColumnType type) {
    return type == ColumnType::date   ? DateTimeMode::date
           : type == ColumnType::time ? DateTimeMode::time
                                      : DateTimeMode::datetime;
}
