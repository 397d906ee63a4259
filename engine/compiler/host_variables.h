// Divides SQL into text and host variables (":name"). A name in a literal, a quoted name or a comment is not a
// variable, and stays part of the text. But in the select notation (platform/db/select_notation.h), double quotes can
// contain variables.
#pragma once

#include "engine/model/table.h"

#include <string_view>
#include <vector>

SqlText vxSqlExtractHostVars(std::u16string_view sql);
// Finds the retrieval arguments for the host variables in `sql`. Returns false if a variable has no argument.
bool vxResolveHostVarArgs(SqlText& sql, const std::vector<RetrievalArgument>& arguments);
