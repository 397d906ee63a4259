// The statement of a retrieve: the select of the definition with the values of its retrieval arguments.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/database/statement.h"

#include <optional>
#include <string_view>

// Keeps the arguments for the retrieve when they suit the definition. Else a person is told why.
bool vxSetRetrieveArgs(VX_INSTANCE& instance, const GivenArguments& given);

// Nothing when an argument has no value. Criteria of query mode are in it.
std::optional<SqlStatement> vxBuildRetrieveSQL(VX_INSTANCE& instance, const Database& database);

// A select with a value of no meaning for each argument, for a database that is only to tell its columns. Nothing when
// it names an argument that is not there, or a date or time and there is no database to write it for.
std::optional<std::u16string> vxDefaultArgs(std::u16string_view select, const std::vector<RetrievalArgument>& arguments,
                                            const Database* database, const Value& text = Text(u"0"));

// What a database tells of a select while its arguments have no values. Nothing when it names an argument that is not
// there. Throws a DatabaseError.
struct DescribedSelect {
    std::u16string sql;  // with values of no meaning
    std::vector<ResultColumn> columns;
};
std::optional<DescribedSelect> describeWithoutArguments(Database& database, std::u16string_view select,
                                                        const std::vector<RetrievalArgument>& arguments);

// The place of a value while a select is worked on. It takes no part of any text that people or definitions give. The
// values are those of the retrieval arguments, then those that people typed as criteria.
std::u16string valueMark(std::size_t number);

// A select with further criteria, as a text for those who run it themselves: values are written out.
std::u16string selectWithCriteria(VX_INSTANCE& instance, std::u16string_view select, const RowSet& criteria,
                                  const Database& database);

// Puts clauses into a select, which is SQL or written in the notation; the clauses are of the same kind.
std::u16string selectAddCriteria(std::u16string_view select, std::u16string_view criteria);
std::u16string selectAddSort(std::u16string_view select, std::u16string_view order);
