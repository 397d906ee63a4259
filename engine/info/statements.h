// Checks texts that users type into a design tool, before they are part of a report. Also finds what a report in an
// object library needs besides itself.
#pragma once

#include "engine/model/instance.h"
#include "orvex/info.h"

#include <optional>

enum class CheckedAs : std::uint8_t { compute, filter, list };
// Checks a text. For a list, returns its expressions in their order, otherwise an empty vector. If the text is not
// valid, returns std::nullopt and writes the reason into the statement.
std::optional<std::vector<Text>> checkStatement(VX_INFO_STATEMENT& statement, VX_INSTANCE* report, CheckedAs kind);

// Returns the names of pictures, reports and global functions that the report uses, such as "products.vxo" and
// "tax.fun". A name can occur several times. Some uses are left out, for example pictures of buttons, and functions in
// attributes such as colours.
std::vector<Text> resourceNames(VX_INSTANCE& instance);

// Returns the index of the first retrieval argument that a select does not use. Returns -1 if the select uses all of
// them, or if it uses an argument that does not exist.
int unusedArgument(std::u16string_view select, const std::vector<RetrievalArgument>& arguments);
