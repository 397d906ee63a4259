// The built-in functions of the expression language: one table for the compiler, the lists that people choose from and
// the translation into other languages. What a function yields follows from its kind (kinds.h).
#pragma once

#include "engine/expr/kinds.h"
#include "engine/model/value.h"

#include <array>
#include <span>
#include <string_view>

// What an argument has to be.
enum class Argument : std::uint8_t { none, text, number, boolean, date, time, any, timeOrDate };

// How the arguments are read.
enum class CallForm : std::uint8_t {
    plain,              // by `arguments`, of which the last ones may be left out
    conditional,        // IF: two branches of one type
    date,               // DATE: a text, a datetime, or year, month and day
    datetime,           // DATETIME: a text, or a date and perhaps a time
    time,               // TIME: a text or a datetime
    lookup,             // LOOKUPDISPLAY: a column
    crosstab,           // the number of a value, or that number, a level and a key
    choice,             // CASE
    aggregate,          // one value, then range and DISTINCT keys
    ordered,            // LARGE, SMALL: value, order, position, then range and DISTINCT keys
    percent,            // the value by the sum of the values
    cumulativePercent,  // the running sum by the sum
    refused,            // known by name only
};

// The kinds of a function that has one for each type of its argument.
struct KindsByType {
    ExprKind number, text, date, time;
    ExprKind picture = number;
    constexpr KindsByType(ExprKind one) : number(one), text(one), date(one), time(one) {}
    constexpr KindsByType(ExprKind ofNumber, ExprKind ofText, ExprKind ofDate, ExprKind ofTime)
        : number(ofNumber), text(ofText), date(ofDate), time(ofTime) {}
    constexpr KindsByType(ExprKind ofNumber, ExprKind ofText, ExprKind ofDate, ExprKind ofTime, ExprKind ofPicture)
        : number(ofNumber), text(ofText), date(ofDate), time(ofTime), picture(ofPicture) {}

    constexpr ExprKind of(ResultType type) const {  // booleans are numbers here
        switch (type) {
            case ResultType::text:
                return text;
            case ResultType::date:
                return date;
            case ResultType::time:
                return time;
            case ResultType::picture:
                return picture;
            default:
                return number;
        }
    }
};

struct ExprFunction {
    std::u16string_view name;  // upper case
    KindsByType kinds;
    CallForm form = CallForm::plain;
    std::array<Argument, 4> arguments{};
    int required = 0;  // so many of the arguments must be given
};

std::span<const ExprFunction> exprFunctions();                   // sorted by name
const ExprFunction* findExprFunction(std::u16string_view name);  // in any case; null for an unknown name
