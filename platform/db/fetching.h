// Putting values that come from a database into rows, as the columns are wanted.
//
// A value that does not fit its column is a failure that names the column: it is never cut.
#pragma once

#include "platform/db/db.h"

struct WantedColumn {
    int source = 0;  // its number in the result, from 0
    ResultBinding as;
    DatabaseType described = DatabaseType::unknown;
    Text name;
};

std::vector<WantedColumn> wantedColumns(const std::vector<ResultBinding>& bindings,
                                        const std::vector<ResultColumn>& described);

// Each puts one value into column `number` of the row that is being filled.
void putOtherNumber(RowBlock& rows, int number, const WantedColumn& column, double value);
inline void putNumber(RowBlock& rows, int number, const WantedColumn& column, double value) {
    if (column.as.type == DatabaseType::number && !column.as.isKey)
        return rows.column(number).set(rows.rowCount(), value);
    putOtherNumber(rows, number, column, value);
}
inline void putWholeNumber(RowBlock& rows, int number, const WantedColumn& column, std::int64_t value) {
    if (column.as.type == DatabaseType::wholeNumber && value == static_cast<std::int32_t>(value))
        return rows.column(number).set(rows.rowCount(), static_cast<std::int32_t>(value));
    putNumber(rows, number, column, static_cast<double>(value));
}
// One of 32 bits: what people see has its digits, and not those that it gets in a double.
void putReal(RowBlock& rows, int number, const WantedColumn& column, double value);
void putMoment(RowBlock& rows, int number, const WantedColumn& column, VX_DATETIME value);
// For a database that keeps moments and numbers as texts: other programs write them in other ways.
void putStoredText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text);
// What no column can hold, like zeros, days before Christ and a time without end, comes as null; but its row is found
// by it. So is one by the offset from UTC, where the database tells it.
void putMomentText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text);
void putTextAsWanted(RowBlock& rows, int number, const WantedColumn& column, std::string_view utf8);

void putText(RowBlock& rows, int number, std::string_view utf8);
