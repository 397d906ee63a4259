// Complete definitions for reports that nobody has written yet.
//
// The columns come from a select, whose database tells them, or from the caller. A short text says how the report looks
// (presentation.h). The result is a text like any other definition: it is compiled, shown and changed as such.
//
//     select or columns → GeneratedTable ─┐
//     description → Presentation ───┴→ GeneratedReport → parts, then the layout of the style → text
#pragma once

#include "engine/syntaxgen/columns.h"

#include <memory>
#include <string_view>
#include <vector>

struct GeneratedSyntax {
    Text text;     // not given when there is none
    Text message;  // what is wrong: also of a description that was read only in part
};

// An absent select gives a report without columns.
GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description);

// The source is a select or the call of a procedure. The new report looks like the given one, if there is any.
GeneratedSyntax generateFromColumns(std::vector<GeneratedColumn> columns, const Text& source,
                                    const std::vector<RetrievalArgument>& arguments, std::u16string_view description,
                                    VX_INSTANCE* model = nullptr);
