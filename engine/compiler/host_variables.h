// SQL with its host variables (":name") taken apart; those in literals, quoted names and comments stay text.
#pragma once

#include "engine/model/table.h"

#include <string_view>
#include <vector>

SqlText vxSqlExtractHostVars(std::u16string_view sql);
// Finds the retrieval arguments that they name, and fails when there is none for one.
bool vxResolveHostVarArgs(SqlText& sql, const std::vector<RetrievalArgument>& arguments);
