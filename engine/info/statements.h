// Texts that people type into a design tool, before there is a report that has them; and what a report of a library
// needs besides itself.
#pragma once

#include "engine/model/instance.h"
#include "orvex/info.h"

#include <optional>

// The expressions of a text, in the order in which they stand there. What is wrong goes into the statement.
enum class CheckedAs : std::uint8_t { compute, filter, list };
std::optional<std::vector<Text>> checkStatement(VX_INFO_STATEMENT& statement, VX_INSTANCE* report, CheckedAs kind);

std::vector<Text> resourceNames(VX_INSTANCE& instance);  // a name for each use

// Which retrieval argument a select never names, from 0; -1 for none.
int unusedArgument(std::u16string_view select, const std::vector<RetrievalArgument>& arguments);
