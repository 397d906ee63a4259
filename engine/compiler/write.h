// Writes a report back as the text of its definition. Compiled again, the text gives the same definition.
#pragma once

#include "engine/model/instance.h"

#include <string>

std::u16string vxWriteSyntax(VX_INSTANCE& instance);

// A text in double quotes, as the reader takes it.
std::u16string quotedText(std::u16string_view text);

// The name of a band as "band=" gives it; empty for none.
std::u16string bandName(const VX_INSTANCE& instance, const VX_BAND* band);
// Columns are numbered by those that are written; 0 for one that is not.
int writtenColumnNumber(const VX_TABLE& table, int column);

std::u16string selectText(const SqlText& sql);  // with its host variables back in place
void appendArgumentList(std::u16string& out, const std::vector<RetrievalArgument>& arguments);
void appendSortKeys(std::u16string& out, const VX_SORT_KEYS& keys);
void appendMethodArguments(std::u16string& out, const std::vector<MethodArgument>& arguments);
