// Matches the columns of a result set with the columns of a report.
#pragma once

#include "engine/data/database/statement.h"
#include "engine/model/table.h"

#include <optional>
#include <string_view>
#include <vector>

struct MatchedColumns {
    std::vector<ResultBinding> bindings;
    std::vector<int> columns;  // the column of the table for each fetched column
};

// Assigns the result columns, in their order, to the columns of the table that are fetched. Returns std::nullopt if
// some are missing or have unsuitable types.
std::optional<MatchedColumns> matchColumns(VX_TABLE& table, const std::vector<ResultColumn>& described);

// Returns the position of each column of a table in the select list of `sql`, counted from 1. The index is the number
// of the column. A select can leave out large objects, because their values are read separately. Such a column has the
// position 0, or a position after the end of the list.
std::vector<int> placesInSelect(const VX_TABLE& table, std::u16string_view sql);

// Returns the columns in the result of a select or of a procedure call. To find them out, a procedure is executed. The
// text must contain all values, because none are bound to it. Throws a DatabaseError on failure.
std::vector<ResultColumn> describeStatement(Database& database, const std::u16string& statement);

// The type that a report column gets for a result column of this type
ColumnType columnTypeFor(DatabaseType described);

// Returns the name of a table as the database spells it, or `written` if the database does not report such a name. Some
// databases convert a name in a select to lower case if it is not in quotes. For such a database, the statements that
// save rows have the name in quotes, so it must be spelled exactly.
std::u16string nameOfTable(std::u16string_view written, const std::vector<ResultColumn>& described);

ResultBinding bindingFor(const VX_COLUMN_DESC& column);

// Executes a procedure. `call` can begin with the number of the result set that is to be fetched.
void vxExecProcedureNumbered(DatabaseRequest& request, const SqlStatement& call);

// Makes a table with the columns of a select. They get the names in `names` if there is one for each. Otherwise names
// are made from those of the result columns.
std::unique_ptr<VX_TABLE> vxBuildTableFromResult(const VX_TABLE& current, const std::vector<ResultColumn>& described,
                                                 const std::vector<Text>& names);

// Adapts a report to its select after the select was replaced. If the report saves its rows to a table, changes go to
// the table of the new select from now on. If this select does not clearly read a single table, changes are not saved
// any more. Returns false if the columns of the select do not suit the report, or if they cannot be found out. They
// must have suitable types in the same order, but can have other names.
bool suitsUpdate(VX_INSTANCE& instance);
// Makes a name that definitions can use: "1st name" becomes "cst_name". If the first character is not a letter, "c"
// replaces it. "_" replaces each other character that is not allowed. `described` must not be empty.
std::u16string nameForDefinition(std::u16string_view described);
