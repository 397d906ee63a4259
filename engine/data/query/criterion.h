// What the user types into a cell in query mode: a condition for its column.
//
//     > 10                   a comparison and its value
//     Oslo                   the same as = Oslo
//     like O%, not like O%   a pattern
//     in (1, 2, 3)           one of these. Semicolons can separate numbers with decimal commas, as in (1,5; 2,5)
//     < today                "today" is known in columns of dates
//     or < 5                 joined to the conditions before it; otherwise the cells of a row are joined by "and", and
//                            the rows by "or"
//     = :customer            in a nested report: the value of "customer" in its row of the parent
#pragma once

#include "engine/data/database/statement.h"
#include "platform/values/date_time.h"

#include <optional>
#include <string_view>

struct Criterion {
    enum class Joint : std::uint8_t { usual, byAnd, byOr };

    Joint joint = Joint::usual;
    std::u16string_view operation = u"=";   // as in SQL
    std::vector<DatabaseParameter> values;  // the values to compare with; only `in` can have several
    Text reference;                         // or the column of the parent report that has the value

    bool isList() const { return operation == u"in"; }
    bool isEquality() const { return operation == u"="; }
    bool meetsEnd() const;  // whether it is a pattern that says how the text ends
};

// Reads a condition. Returns std::nullopt if the text is not a condition for a column of this type. `knowsReferences`
// says whether a text such as :customer is read as a reference, and `dates` how the field writes dates.
std::optional<Criterion> readCriterion(std::u16string_view text, ColumnType type, bool knowsReferences,
                                       const DateHints& dates = {});
