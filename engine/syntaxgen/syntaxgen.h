// Complete definitions for reports that nobody has written yet.
//
// The columns come from a select, whose database tells them, or from the caller. A short text says how the report looks
// (presentation.h). The result is a text like any other definition: it is compiled, shown and changed as such.
//
//     select or columns → GeneratedTable ─┐
//     description → Presentation ───┴→ GeneratedReport → definition, made by the layout of the style → text
#pragma once

#include "engine/syntaxgen/columns.h"

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

struct GeneratedSyntax {
    Text text;     // not given when there is none
    Text message;  // what is wrong: also of a description that was read only in part
};

// An absent select gives a report without columns.
GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description);

// A table with its columns, source and arguments; what is missing is completed. The new report looks like the model, if
// there is any.
GeneratedSyntax generateFromColumns(GeneratedTable table, std::u16string_view description,
                                    const VX_INSTANCE* model = nullptr);

// A definition in two steps, for callers that say more than a description can.
std::optional<Presentation> readPresentation(std::u16string_view description, const VX_INSTANCE* model = nullptr);
GeneratedSyntax generateFromColumns(GeneratedTable table, const Presentation& wanted);
