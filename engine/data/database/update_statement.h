// Statements for rows of the update table.
//
// What they need from the definition is copied at the beginning of an operation, because the program may change the
// definition in an event.
#pragma once

#include "engine/data/database/statement.h"
#include "engine/messages/messages.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"

#include <optional>
#include <span>
#include <vector>

// The code of most failures that the engine itself finds, such as a missing row or a table without a key.
constexpr int foundByEngine = -3;
[[noreturn]] void failWith(MessageName message);

// Returns a value from RowSet::unrounded() as it is sent to the database. The type of the parameter depends on the
// value and not on the column, because the type of the column in the report may not keep all of the value.
DatabaseParameter unroundedParameter(const Value& value);

struct UpdateTable {
    UpdateTable(const VX_TABLE& table, Database& database);

    struct Column {
        int number;
        std::u16string name;  // as written in statements
        ResultBinding binding;
        ColumnType type;
        bool isKey, isUpdatable, isIdentity, isInWhereClause;
        bool isOfTable;  // false if the definition names another table of the select for this column
        // Updates never write this column, but the select returns its values as they are in the table. Always false for
        // keys and timestamps.
        bool isOnlyRead;
        SqlStatement::Form form = {};  // how its values are written
        // Conditions compare the text character by character.
        bool isExact = false;
        // How the column is written in exact comparisons; empty for keys and for types other than text.
        std::u16string exactName;
        bool isComputed = false;  // the select computes it, as in upper(city)
    };
    // Null if the column is gone, if the report computes it, or if it contains large objects.
    const Column* column(int number) const;
    // The columns according to the database, which is asked only when necessary.
    const std::vector<DeclaredColumn>& declared() const;
    struct LargeObject {
        int number;
        std::u16string name;
    };

    const Database& database;
    std::u16string name;
    Text plainName;
    bool isNamed;           // false if the definition names no table, so that only procedures can save rows
    bool canUpdateInPlace;  // whether existing rows can be changed without being replaced
    // Without columns that are gone or that the report computes, and without large objects.
    std::vector<Column> columns;
    std::vector<int> keys;
    // Set if the definition names no key, and the database locks all rows that it reads while it looks for the row to
    // change. Then conditions are written so that the database can use an index.
    bool needsIndex;
    int timestamp = 0, identity = 0;  // the columns that the database fills; 0 for none
    VX_TABLE::WhereClause whereClause;
    bool updatesKeyInPlace;
    std::vector<LargeObject> largeObjects;

private:
    mutable std::optional<std::vector<DeclaredColumn>> declared_;
};

bool isInserted(const UpdateTable::Column& column);  // whether an INSERT can contain the column
// Whether an update finds the row only if the column still has its old value. Do not call this function if the table
// has a timestamp, because updates then compare the timestamp instead.
bool isCompared(const UpdateTable& table, const UpdateTable::Column& column, const RowSet& rows, RowId row);

// deleteStatement(), insertStatement() and updateStatement() return the statement for one row. DELETE and UPDATE find
// the row by its old values. The text is empty if there is nothing to send.
enum class Compared {
    asDefined,
    // For a row that is deleted and inserted again. The DELETE also compares the columns whose old values the INSERT
    // writes again. If updates compare only keys or a timestamp, it does so only for columns that the select computes.
    allInserted,
};
SqlStatement deleteStatement(const UpdateTable& table, const RowSet& rows, RowId row,
                             Compared compared = Compared::asDefined);
SqlStatement insertStatement(const UpdateTable& table, const RowSet& rows, RowId row);
SqlStatement updateStatement(const UpdateTable& table, const RowSet& rows, RowId row);

// Select some columns of rows in the update table. With `now`, the row is found by its new key, because it has already
// been saved. If `mark` is not empty, it is written as the last column of the select, so that the row can be
// recognised.
enum class KeyValues { before, now };
SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows,
                             std::span<const RowId> some);  // saved rows of a table with a single key column
SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows, RowId row,
                             KeyValues keyValues, std::string_view mark = {});
