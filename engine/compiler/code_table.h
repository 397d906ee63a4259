// The code table of a column, as definitions write it: what is shown and what is stored, "Red\t1/Blue\t2/". "//" stands
// for a "/", and an entry without a TAB is both.
#pragma once

#include "platform/text/text.h"

#include <string>
#include <string_view>
#include <vector>

struct CheckBox;

struct CodeEntry {
    std::u16string shown, stored;
};
std::vector<CodeEntry> readCodeTable(std::u16string_view text);
// To a table that is empty or ends with a stroke, as it does then.
void appendCode(std::u16string& table, std::u16string_view shown, std::u16string_view stored);
Text codeTableOf(const CheckBox& box);  // it brings the code table of its column
