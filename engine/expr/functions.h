// The table of all functions that are built into the expression language (functions.cpp). It is used to compile
// expressions, to list the functions for users, and to find out what to repaint. The type of a result follows from the
// kind of the function (kinds.h).
//
// To add a function, begin with a row in the table. It names a kind, which needs a line in kinds.h. Unless the function
// is an aggregate, the C++ compiler then reports an error until you write the code that evaluates this kind (in
// eval_number.cpp, eval_text.cpp ...). Tests fail until one of them calls the function. For most functions, they also
// fail until the function works in web pages.
#pragma once

#include "engine/expr/kinds.h"
#include "engine/model/value.h"

#include <array>
#include <span>
#include <string_view>
#include <vector>

// The type that an argument must have.
enum class Argument : std::uint8_t { none, text, number, boolean, date, time, any, timeOrDate };

// How the arguments of a function are parsed. The comments beside most of these forms list the arguments in their
// order.
enum class CallForm : std::uint8_t {
    plain,              // the types in `arguments`, of which the last ones can be optional
    conditional,        // IF: a condition and two branches of the same type
    date,               // DATE: a text, a datetime, or year, month and day
    datetime,           // DATETIME: a text, or a date and optionally a time
    time,               // TIME: a text or a datetime
    lookup,             // LOOKUPDISPLAY: a column
    crosstab,           // CROSSTABSUM ...: the number of a value; optionally a column key, as its level and its text
    choice,             // CASE
    aggregate,          // the value to aggregate, then the range and DISTINCT keys
    ordered,            // LARGE, SMALL: value to return, value to sort by, position, then the range and DISTINCT keys
    percent,            // PERCENT: the value divided by the sum of the values in the range
    cumulativePercent,  // CUMULATIVEPERCENT: the running sum divided by the sum of the values in the range
    refused,            // a reserved name, which cannot be called
};

// What the value of a function depends on besides its arguments. If that changes, objects that use the function are
// painted again.
enum class Reads : std::uint8_t {
    // Nothing else, or nothing that this table describes. For example, SUM also depends on many rows, and PROFILESTRING
    // on a file.
    arguments,
    clock,
    rows,       // which rows there are
    rowsShown,  // which rows there are, and which of them the window shows
    currentRow,
    changes,  // whether any value of the row was changed
    selection,
    layout,  // something whose changes always repaint the whole window, such as the layout
    // The text that the user is typing, or a random number. Objects that use such a function are not painted again at
    // each change of these, but when another item becomes current.
    moment,
};

// The kind of a function for each type of its arguments. Most functions have only one kind.
struct KindsByType {
    ExprKind number, text, date, time;
    ExprKind picture = number;
    constexpr KindsByType(ExprKind one) : number(one), text(one), date(one), time(one) {}
    constexpr KindsByType(ExprKind ofNumber, ExprKind ofText, ExprKind ofDate, ExprKind ofTime)
        : number(ofNumber), text(ofText), date(ofDate), time(ofTime) {}
    constexpr KindsByType(ExprKind ofNumber, ExprKind ofText, ExprKind ofDate, ExprKind ofTime, ExprKind ofPicture)
        : number(ofNumber), text(ofText), date(ofDate), time(ofTime), picture(ofPicture) {}

    constexpr std::array<ExprKind, 5> all() const { return {number, text, date, time, picture}; }
    constexpr ExprKind of(ResultType type) const {  // a boolean counts as a number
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
    // The function as it is shown in lists, such as "abs( x )". Empty if it is not in these lists.
    std::u16string_view example;
    KindsByType kinds;
    CallForm form = CallForm::plain;
    std::array<Argument, 4> arguments{};
    int required = 0;  // how many of `arguments` cannot be left out
    Reads reads = Reads::arguments;
};

std::span<const ExprFunction> exprFunctions();                   // sorted by name
const ExprFunction* findExprFunction(std::u16string_view name);  // ignores case; null for an unknown name
Reads readsOf(ExprKind kind);

// Returns the functions as texts for lists from which users choose, such as "abs( x )" and "sum( #x for all )". After a
// dialog has inserted such a text, it selects the first argument with "#". If there is none, it selects all arguments.
// `range` is inserted into aggregates, for example "page" or "group 2". Pass "%s" to insert it later.
std::vector<Text> functionExamples(std::u16string_view range = u"all");
