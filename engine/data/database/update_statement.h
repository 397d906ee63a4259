// Statements about single rows of the update table.
//
// What they need of the definition is taken once for each operation: the host may change the definition in an event.
#pragma once

#include "engine/data/database/statement.h"
#include "engine/messages/messages.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"

#include <optional>
#include <span>
#include <vector>

// The code of failures that the engine finds: a row that is gone, a table without a key.
constexpr int foundByEngine = -3;
[[noreturn]] void failWith(MessageName message);

struct UpdateTable {
    UpdateTable(const VX_TABLE& table, Database& database);

    struct Column {
        int number;
        std::u16string name;  // as it stands in statements
        ResultBinding binding;
        ColumnType type;
        bool isKey, isUpdatable, isIdentity, isInWhereClause;
        bool isOfTable;                // a select may name columns of others too
        bool isOnlyRead;               // the select has it as it is, but only the database writes it
        SqlStatement::Form form = {};  // of its values
        bool isExact = false;          // a text of which each letter counts in conditions
        std::u16string exactName;      // as it stands there then; of keys and other types there is none
        bool isComputed = false;       // by the select, of what the table holds, as upper(city) is
    };
    const Column* column(int number) const;               // none: not one that is stored with its row
    const std::vector<DeclaredColumn>& declared() const;  // by the catalogue, which is asked when it matters
    struct LargeObject {
        int number;
        std::u16string name;
    };

    const Database& database;
    std::u16string name;
    Text plainName;
    bool isNamed;                 // else rows go through procedures only
    bool canUpdateInPlace;        // rows that are there
    std::vector<Column> columns;  // without those that the report computes, and large objects
    std::vector<int> keys;
    bool needsIndex;                  // without a key, so that a change doesn't lock the whole table
    int timestamp = 0, identity = 0;  // the columns that the database fills; 0 for none
    VX_TABLE::WhereClause whereClause;
    bool updatesKeyInPlace;
    std::vector<LargeObject> largeObjects;

private:
    mutable std::optional<std::vector<DeclaredColumn>> declared_;
};

bool isInserted(const UpdateTable::Column& column);  // with its row
// Whether the row is only found while the column holds what came.
bool isCompared(const UpdateTable& table, const UpdateTable::Column& column, const RowSet& rows, RowId row);

// Each finds the row by what it held when it came. Texts are empty when there is nothing to send.
enum class Compared {
    asDefined,
    allInserted,  // for a row that an INSERT brings back
};
SqlStatement deleteStatement(const UpdateTable& table, const RowSet& rows, RowId row,
                             Compared compared = Compared::asDefined);
SqlStatement insertStatement(const UpdateTable& table, const RowSet& rows, RowId row);
SqlStatement updateStatement(const UpdateTable& table, const RowSet& rows, RowId row);

// Reads columns of the row, and behind them a mark. `now`: it is already stored with its changes.
enum class KeyValues { before, now };
SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows,
                             std::span<const RowId> some);  // by their only key, as it is now
SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows, RowId row,
                             KeyValues keyValues, std::string_view mark = {});
