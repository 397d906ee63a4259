// Divides SQL into text and host variables (":name"). Those in literals, quoted names and comments stay part of the
// text.
#pragma once

#include "engine/model/table.h"

#include <string_view>
#include <vector>

SqlText vxSqlExtractHostVars(std::u16string_view sql);
// Finds the retrieval arguments for these variables. Returns false if there is none for one of them.
bool vxResolveHostVarArgs(SqlText& sql, const std::vector<RetrievalArgument>& arguments);
