// Writes a report as the text of its definition, without its rows. This text can be compiled again. The text of a rich
// text report lacks the settings for web pages and exports.
#pragma once

#include "engine/model/instance.h"

#include <initializer_list>
#include <string>
#include <string_view>

// Writes the definition of a report. `further` names attributes of the whole report that are written after the usual
// ones. If `settings` is not null, settings for the whole report, such as its paper, come from that report.
std::u16string vxWriteSyntax(VX_INSTANCE& instance, std::initializer_list<std::string_view> further = {},
                             VX_INSTANCE* settings = nullptr);

// A text in double quotes, as the compiler reads it.
std::u16string quotedText(std::u16string_view text);
std::u16string wordOrQuoted(std::u16string_view name);  // quotes a name that is not a single word

// The name of a band as "band=" needs it. Empty if there is none.
std::u16string bandName(const VX_INSTANCE& instance, const VX_BAND* band);
// Returns the number that a column gets in the written definition, which leaves out removed columns. Returns 0 if the
// column itself is left out.
int writtenColumnNumber(const VX_TABLE& table, int column);

std::u16string columnTypeText(const VX_COLUMN_DESC& column);  // such as "char(10)"; empty if it cannot be written

std::u16string selectText(const SqlText& sql);                       // including its host variables
std::u16string argumentTypeText(const RetrievalArgument& argument);  // such as "stringlist"
void appendArgumentList(std::u16string& out, const std::vector<RetrievalArgument>& arguments);
std::u16string sortText(const VX_SORT_KEYS& keys);  // such as "name A, price D"
void appendMethodArguments(std::u16string& out, const std::vector<MethodArgument>& arguments);
