// The built-in functions of the expression language: one table for the compiler, the lists that people choose from and
// the repainting of what has changed. What a function yields follows from its kind (kinds.h).
//
// A new function begins as a row here. It names its kind, a line in kinds.h; the compiler then wants the rule that
// computes it (eval_number.cpp, eval_text.cpp ...), and tests ask for its value and its form in web pages.
#pragma once

#include "engine/expr/kinds.h"
#include "engine/model/value.h"

#include <array>
#include <span>
#include <string_view>
#include <vector>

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

// What its value depends on besides its arguments, so that it is painted again when that changes.
enum class Reads : std::uint8_t {
    arguments,  // nothing else
    clock,
    rows,       // which there are
    rowsShown,  // the same, and which of them the window shows
    currentRow,
    changes,  // to any value of the row
    selection,
    layout,  // and what else changes only when the whole window is painted again
    moment,  // what somebody types, or chance: nobody tells when it changes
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

    constexpr std::array<ExprKind, 5> all() const { return {number, text, date, time, picture}; }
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
    std::u16string_view name;     // upper case
    std::u16string_view example;  // to choose from a list, with names as arguments; none for a second name
    KindsByType kinds;
    CallForm form = CallForm::plain;
    std::array<Argument, 4> arguments{};
    int required = 0;  // so many of the arguments must be given
    Reads reads = Reads::arguments;
};

std::span<const ExprFunction> exprFunctions();                   // sorted by name
const ExprFunction* findExprFunction(std::u16string_view name);  // in any case; null for an unknown name
Reads readsOf(ExprKind kind);

// As people choose them from a list. An argument that has to be replaced begins with "#", or stands between the
// parentheses. The range of the aggregates is "page", "group 2" ...; "%s" leaves its place open.
std::vector<Text> functionExamples(std::u16string_view range = u"all");
