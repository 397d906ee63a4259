// The columns of a result, and what they are for the columns of a report.
#pragma once

#include "engine/data/database/statement.h"
#include "engine/model/table.h"

#include <optional>
#include <vector>

struct MatchedColumns {
    std::vector<ResultBinding> bindings;
    std::vector<int> columns;  // of the table, for each one that is fetched
};

// Result columns in their order for the table's columns that are fetched. None when they don't suit each other.
std::optional<MatchedColumns> matchColumns(VX_TABLE& table, const std::vector<ResultColumn>& described);

// The columns of a select or procedure that holds all its values. Throws a DatabaseError.
std::vector<ResultColumn> describeStatement(Database& database, const std::u16string& statement);

// What a column of the result is in a report
ColumnType columnTypeFor(DatabaseType described);

// A table as statements have to write it, which quote its name: some databases make the letters small that a select
// doesn't quote.
std::u16string nameOfTable(std::u16string_view written, const std::vector<ResultColumn>& described);

// How the values of a column are fetched
ResultBinding bindingFor(const VX_COLUMN_DESC& column);

// A call may stand behind the number of the result that is wanted.
void vxExecProcedureNumbered(DatabaseRequest& request, const SqlStatement& call);

// A table for a report whose columns are those of its select. They take the names, if there is one for each; else names
// are made from those of the result.
std::unique_ptr<VX_TABLE> vxBuildTableFromResult(const VX_TABLE& current, const std::vector<ResultColumn>& described,
                                                 const std::vector<Text>& names);

// To be asked when a report got another select. Where its rows go back to the database the columns have to be the same,
// and the table that they go to is the one of this select from now on. False when they are not; why, was told.
bool suitsUpdate(VX_INSTANCE& instance);
// A name that definitions can use: 1st name becomes cst_name. It must not be empty.
std::u16string nameForDefinition(std::u16string_view described);
