// Checks texts that users type into a design tool, before they are part of a report. Also finds what a report in an
// object library needs besides itself.
#pragma once

#include "engine/model/instance.h"
#include "orvex/info.h"

#include <optional>

enum class CheckedAs : std::uint8_t { compute, filter, list };
// Returns the expressions of a text, in their order. If one is not valid, returns std::nullopt and writes the reason
// into the statement.
std::optional<std::vector<Text>> checkStatement(VX_INFO_STATEMENT& statement, VX_INSTANCE* report, CheckedAs kind);

// Returns the names of all pictures, reports and global functions that the report uses. A name can occur several times.
std::vector<Text> resourceNames(VX_INSTANCE& instance);

// Returns the first retrieval argument that a select does not use, from 0, or -1 if there is none.
int unusedArgument(std::u16string_view select, const std::vector<RetrievalArgument>& arguments);
