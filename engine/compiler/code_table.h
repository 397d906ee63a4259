// The code table of a column, as definitions write it: what is shown and what is stored, "Red\t1/Blue\t2/". "//" stands
// for a "/", and an entry without a TAB is both.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct CodeEntry {
    std::u16string shown, stored;
};
std::vector<CodeEntry> readCodeTable(std::u16string_view text);
void appendCode(std::u16string& table, std::u16string_view shown, std::u16string_view stored);
// With another entry in the place of one, from 1, or at the end when there are fewer.
std::u16string withCode(std::u16string_view table, int place, const CodeEntry& entry);
