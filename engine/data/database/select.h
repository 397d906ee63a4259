// The statement of a retrieve: the select of the definition with the values of its retrieval arguments.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/database/statement.h"

#include <optional>
#include <string_view>

// Stores the arguments for the retrieve if they match the definition. Otherwise tells the user why they do not.
bool vxSetRetrieveArgs(VX_INSTANCE& instance, const GivenArguments& given);

// Builds the statement of a retrieve, with all criteria. Returns std::nullopt if a value is missing, for example
// because an argument was never set.
std::optional<SqlStatement> vxBuildRetrieveSQL(VX_INSTANCE& instance, const Database& database);

// Returns the select with a dummy value for each argument, to ask a database for nothing but the columns. Returns
// std::nullopt if the select names an unknown argument. If there is no `database`, arguments for dates and times count
// as unknown, because each database writes them differently.
std::optional<std::u16string> vxDefaultArgs(std::u16string_view select, const std::vector<RetrievalArgument>& arguments,
                                            const Database* database, const Value& text = Text(u"0"));

// The result of describeWithoutArguments()
struct DescribedSelect {
    std::u16string sql;  // with dummy values
    std::vector<ResultColumn> columns;
};
// Asks the database for the columns of a select whose arguments have no values yet. Returns std::nullopt if the select
// names an unknown argument. Throws a DatabaseError if the database refuses the select.
std::optional<DescribedSelect> describeWithoutArguments(Database& database, std::u16string_view select,
                                                        const std::vector<RetrievalArgument>& arguments);

// Returns a mark that stands for a value while a select is being put together. It begins with U+FFFF, which is not a
// character, so texts of users and definitions normally do not contain it. The values are numbered from 0: first the
// retrieval arguments, then the values in criteria.
std::u16string valueMark(std::size_t number);

// Adds criteria to a select, for programs that run it themselves. The select then contains the values, and not marks
// for them.
std::u16string selectWithCriteria(VX_INSTANCE& instance, std::u16string_view select, const RowSet& criteria,
                                  const Database& database);

// Return a select with further conditions, or with another sort order. These have to be written like `select`, either
// in SQL or in the select notation (platform/db/select_notation.h).
std::u16string selectAddCriteria(std::u16string_view select, std::u16string_view criteria);
std::u16string selectAddSort(std::u16string_view select, std::u16string_view order);
