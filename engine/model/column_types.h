// What the types of columns hold, besides numbers: see holdsNumbers().
#pragma once

#include "engine/model/value.h"

constexpr bool holdsTexts(ColumnType type) { return type == ColumnType::text || type == ColumnType::timestamp; }
constexpr bool holdsDatesOrTimes(ColumnType type) {
    return type == ColumnType::datetime || type == ColumnType::date || type == ColumnType::time;
}
constexpr bool isLargeObject(ColumnType type) { return type == ColumnType::blob || type == ColumnType::inkBlob; }
