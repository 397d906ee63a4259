// Generates complete definitions.
//
// The columns come from a select, for which the database describes them, or from the caller. A short text describes the
// style of the report (presentation.h). Functions such as makeTabular() add the objects of each style. The result is
// the text of a definition like any other.
//
//     select or columns → GeneratedTable ─┐
//     description → Presentation ─────────┴→ GeneratedReport → text of the definition
#pragma once

#include "engine/syntaxgen/columns.h"

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

struct GeneratedSyntax {
    Text text;  // null if there is none
    // What is wrong. If generateFromSelect() understood only a part of its `description`, there can be a definition,
    // too.
    Text message;
};

// Generates a definition for a select statement. If `select` is null, the report has no columns.
GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description);

// Generates a definition for a table with columns, a source and arguments. Headings, formats and other details that the
// columns lack are added. If `model` is not null, the new report gets the fonts and colours of `model`.
GeneratedSyntax generateFromColumns(GeneratedTable table, std::u16string_view description,
                                    const VX_INSTANCE* model = nullptr);

// These functions generate a definition in two steps, so that the caller can change the settings in between.
std::optional<Presentation> readPresentation(std::u16string_view description, const VX_INSTANCE* model = nullptr);
GeneratedSyntax generateFromColumns(GeneratedTable table, const Presentation& wanted);
