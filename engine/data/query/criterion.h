// What a person types into a cell in query mode: one condition for its column.
//
//     > 10                   a comparison and its value
//     Oslo                   the same as = Oslo
//     like O%, not like O%   a pattern
//     in (1, 2, 3)           one of these; amounts may have semicolons between them where a comma is their decimal sign
//     < today                in a column of dates the one word that is known
//     or < 5                 joined to the conditions before it; else the cells of a row are joined by "and", and the
//                            rows by "or"
//     = :customer            in a nested report: the value that the row around it has there
#pragma once

#include "engine/data/database/statement.h"
#include "platform/values/date_time.h"

#include <optional>
#include <string_view>

struct Criterion {
    enum class Joint : std::uint8_t { usual, byAnd, byOr };

    Joint joint = Joint::usual;
    std::u16string_view operation = u"=";   // as SQL has it
    std::vector<DatabaseParameter> values;  // one, unless it is a list
    Text reference;                         // the column around it, in place of a value

    bool isList() const { return operation == u"in"; }
    bool isEquality() const { return operation == u"="; }
    bool meetsEnd() const;  // of a text: a pattern that does not leave it open
};

// Nothing for a text that is no condition for a column of this type. References only mean something where there is a
// row around the report. Dates are read as in its field, or else as usual here.
std::optional<Criterion> readCriterion(std::u16string_view text, ColumnType type, bool knowsReferences,
                                       const DateHints& dates = {});
