// Code tables: what a column shows in place of the values that it stores, and the way back.
//
// "null!" stands for null wherever values are compared with texts.
#pragma once

#include "engine/model/instance.h"

#include <string_view>
#include <unordered_map>
#include <vector>

inline constexpr std::u16string_view nullWord = u"null!";
bool isNullWord(std::u16string_view text);  // in any case

class CodeTable {
public:
    struct Entry {
        Text shown, stored;
    };
    // The stored text may mean a value that is usually written in another way: here as programs write it.
    void add(Entry entry, const Text& meaning = {});

    const std::vector<Entry>& entries() const { return entries_; }
    const Entry* storing(std::u16string_view value) const;  // null when there is none
    const Entry* meaning(const Text& value) const;
    const Entry* showing(std::u16string_view text) const;
    const std::vector<Entry>& choices() const { return choices_; }  // each text and each value once

private:
    struct Characters {
        std::size_t operator()(std::u16string_view text) const { return std::hash<std::u16string_view>()(text); }
    };
    std::vector<Entry> entries_, choices_;
    std::unordered_map<std::u16string_view, std::size_t, Characters> byStored_, byShown_;
    std::unordered_map<Text, std::size_t> byMeaning_;
};

// Those of a column of the table, from 1. Null when its values are shown as they are.
const CodeTable* codeTableOf(VX_INSTANCE& instance, int column);
// null when there is none
const CodeTable::Entry* codeFor(const CodeTable& codes, const Value& value, ColumnType type);

// Gives the table another entry, or one more behind the last. Programs fill lists one by one, so that the others are
// not read again for each.
void setCodeEntry(VX_INSTANCE& instance, int column, int place, const CodeTable::Entry& entry);
bool dropCodes(VX_INSTANCE& instance, int column);  // until there are others; false: the column has none
