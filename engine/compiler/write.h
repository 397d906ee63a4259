// Writes a report back as the text of its definition. Compiled again, the text gives the same definition.
#pragma once

#include "engine/model/instance.h"

#include <initializer_list>
#include <string>
#include <string_view>

// A new definition also gives further settings of the report, which one that is written back leaves out. What holds for
// the whole report, such as its paper, may be that of another one.
std::u16string vxWriteSyntax(VX_INSTANCE& instance, std::initializer_list<std::string_view> further = {},
                             VX_INSTANCE* settings = nullptr);

// A text in double quotes, as the reader takes it.
std::u16string quotedText(std::u16string_view text);
std::u16string wordOrQuoted(std::u16string_view name);  // a name may be more than a word

// The name of a band as "band=" gives it; empty for none.
std::u16string bandName(const VX_INSTANCE& instance, const VX_BAND* band);
// Columns are numbered by those that are written; 0 for one that is not.
int writtenColumnNumber(const VX_TABLE& table, int column);

std::u16string columnTypeText(const VX_COLUMN_DESC& column);  // "char(10)"; empty for none that can be written

std::u16string selectText(const SqlText& sql);                       // with its host variables back in place
std::u16string argumentTypeText(const RetrievalArgument& argument);  // "stringlist"
void appendArgumentList(std::u16string& out, const std::vector<RetrievalArgument>& arguments);
std::u16string sortText(const VX_SORT_KEYS& keys);  // "name A, price D"
void appendMethodArguments(std::u16string& out, const std::vector<MethodArgument>& arguments);
