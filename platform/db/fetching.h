// Puts values from a database into a RowBlock, in the types that are wanted.
//
// A value that cannot be converted usually causes an error that names the column. For the values that become null
// instead, see putStoredText() and putMomentText().
#pragma once

#include "platform/db/db.h"

struct WantedColumn {
    int source = 0;  // the number of the column in the result, from 0
    ResultBinding as;
    DatabaseType described = DatabaseType::unknown;
    Text name;
};

std::vector<WantedColumn> wantedColumns(const std::vector<ResultBinding>& bindings,
                                        const std::vector<ResultColumn>& described);

// Each of these functions puts one value into column `number` of the row that is being filled.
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
// Puts a floating-point number of 32 bits. The row gets the number that people see, such as 0.1, and not the digits
// that it has as a double.
void putReal(RowBlock& rows, int number, const WantedColumn& column, double value);
void putMoment(RowBlock& rows, int number, const WantedColumn& column, VX_DATETIME value);
// Puts a date, a time or a number that the database stores as a text. The text is added to RowBlock::unrounded if it
// may be needed to find the row, because another program may have written the value in another way. An empty text
// becomes null.
void putStoredText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text);
// Puts a date or time that the driver returns as a text. If the value cannot be read, as with 0000-00-00, a day before
// Christ or "infinity", it becomes null. The text is then added to RowBlock::unrounded, because a condition that has to
// find this row later can only compare the column with the text. The text of a time with an offset from UTC is added,
// too, if it may be needed to find the row.
void putMomentText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text);
void putTextAsWanted(RowBlock& rows, int number, const WantedColumn& column, std::string_view utf8);

void putText(RowBlock& rows, int number, std::string_view utf8);
