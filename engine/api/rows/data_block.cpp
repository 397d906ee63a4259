// Copies rows from the memory of the program into a report.
#include "orvex/import.h"

#include "engine/api/functions.h"
#include "engine/data/column_value.h"
#include "engine/data/target.h"
#include "engine/model/column_types.h"
#include "platform/values/date_time.h"

#include <cstring>
#include <optional>

namespace {

// Takes a block of rows from the program's memory, converts it and appends it to a report. The
// work has two phases: readBlock checks the column types and converts every value into a list of
// its own, and only then does vxLoadDataBlock touch the report. A block that fails these checks
// therefore leaves the existing rows alone. A long load can come in several blocks, where the
// first may clear the old rows and the last has the rows arranged.
enum ValueType : std::uint16_t { text = 1, number, datetime, date, time, shortNumber, longNumber, otherLongNumber };

// Decides by type alone, before a value is read. Text may go into many kinds of column, because
// valueIn reads it according to the column, while the number types need a number column. Unknown
// types are refused here, so the default case of valueAt receives only datetime, date and time.
bool fits(std::uint16_t type, ColumnType column) {
    switch (type) {
        case text:
            return !isLargeObject(column) && column != ColumnType::timestamp;
        case number:
        case shortNumber:
        case longNumber:
        case otherLongNumber:
            return column == ColumnType::number;
        case datetime:
            return holdsDatesOrTimes(column);
        case date:
            return column == ColumnType::date;
        case time:
            return column == ColumnType::time;
        default:
            return false;
    }
}

std::optional<Value> valueIn(std::u16string_view text, const VX_COLUMN_DESC& column) {
    // Only text columns with a length are cut. With length 5, "Hamburg" becomes "Hambu". Text for
    // other columns is read whole, since a shortened number or date would be a different value.
    if (column.type == ColumnType::text && column.length > 0) text = text.substr(0, column.length);
    return valueReadFrom(text, column);
}

template <class Number>
Value numberAt(const void* place) {
    Number number;
    // Copies the bytes because the program's memory need not be aligned for the number type.
    std::memcpy(&number, place, sizeof number);
    return static_cast<double>(number);
}

std::optional<Value> valueAt(const void* place, std::uint16_t type, const VX_COLUMN_DESC& column) {
    // A null pointer in place of a value means an empty value, whatever the type. It is not an
    // error, unlike an empty optional.
    if (!place) return Value();
    switch (type) {
        case text:
            return valueIn(static_cast<const char16_t*>(place), column);
        case number: {
            const Value value = numberAt<double>(place);
            // One special number stands for an empty value and must be caught before the number is
            // fitted to the column.
            return numberIn(value) == nullNumber ? Value() : valueFitting(value, column);
        }
        case shortNumber:
            return numberAt<std::int16_t>(place);
        case longNumber:
        case otherLongNumber:
            return numberAt<std::int32_t>(place);
        default: {
            VX_DATETIME moment = *static_cast<const VX_DATETIME*>(place);
            // The month is lowered by one before the check, so 12 becomes 11. A moment without a
            // date keeps its month. This works on a copy, and the program's memory stays
            // unchanged.
            if (hasDate(moment)) --moment.month;
            return isValid(moment) ? std::optional<Value>(moment) : std::nullopt;
        }
    }
}

using Rows = std::vector<std::vector<Value>>;

Status readBlock(const VX_TABLE& table, const VX_DATA_BLOCK& block, Rows& rows) {
    // The types are checked once for the whole block, even if it has no rows. The count must be
    // compared first, because the loop reads one type for each column of the table.
    if (block.columnCount != table.columns.size()) return Status::blockOfOtherColumns;
    for (std::size_t column = 0; column < table.columns.size(); ++column)
        if (!fits(block.types[column], table.columns[column].type)) return Status::blockOfOtherTypes;
    for (int row = 0; row < block.rowCount; ++row) {
        std::vector<Value>& values = rows.emplace_back();
        for (std::size_t column = 0; column < table.columns.size(); ++column) {
            const auto value = valueAt(block.rows[row][column], block.types[column], table.columns[column]);
            // One value that cannot be converted refuses the whole block, including the rows
            // already read.
            if (!value) return Status::noDate;
            values.push_back(*value);
        }
    }
    return Status::ok;
}

Status vxLoadDataBlock(const VX_DATA_BLOCK& block, VX_INSTANCE& instance) {
    Rows rows;
    if (const Status read = readBlock(*instance.table, block, rows); read != Status::ok) return read;
    if (block.startsAgain) vxResetRows(instance);
    checkPinned();
    RowSet& to = *instance.rows.set;
    for (const std::vector<Value>& values : rows) {
        const RowId row = to.append();
        // Columns count from 1 and the values from 0, so column 3 takes values[2].
        for (int column = 1; column <= to.columnCount(); ++column) to.store(row, column, values[column - 1]);
    }
    // Arranging waits for the last block, so a load in many blocks pays for it once.
    if (block.isLast) arrangeRows(instance);
    return Status::ok;
}

Status setBlock(VX_INSTANCE& instance, const VX_DATA_BLOCK* block) {
    // The rows may be null if the row count is 0, so an empty block can still clear the rows or
    // end a load. The types are needed in either case.
    if (!block || block->rowCount < 0 || !block->types || (block->rowCount > 0 && !block->rows))
        return Status::badArgument;
    return onData(instance, Target::Rows::ofOwner, Status::badArgument,
                  [&](VX_INSTANCE& target) { return vxLoadDataBlock(*block, target); });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpSetDataBlock, -5, setBlock, (const VX_DATA_BLOCK* block), (block))
