// The code table of a column, as definitions write it: "Red\t1/Blue\t2/" shows Red for the stored value 1. "//" stands
// for a "/". An entry without a TAB is shown as it is stored.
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
// Appends an entry. The table must be empty or end with "/", and ends with "/" afterwards.
void appendCode(std::u16string& table, std::u16string_view shown, std::u16string_view stored);
Text codeTableOf(const CheckBox& box);  // the code table that a check box gives its column
