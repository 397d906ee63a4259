// Code tables translate the values that a column stores into the texts that it shows, and back.
//
// The text "null!" stands for null, both in the stored values of a table and in a text that is accepted for an item.
#pragma once

#include "engine/model/instance.h"

#include <string_view>
#include <unordered_map>
#include <vector>

inline constexpr std::u16string_view nullWord = u"null!";
bool isNullWord(std::u16string_view text);  // in upper or lower case

class CodeTable {
public:
    struct Entry {
        Text shown, stored;
    };
    // Adds an entry. `meaning` is the value for which `entry.stored` stands, as vxValueToPlainText() writes it. For
    // example, it is "1" if `entry.stored` is "01" and the column stores numbers. It is null if the column stores
    // texts, or if `entry.stored` is not a value of the column.
    void add(Entry entry, const Text& meaning = {});

    const std::vector<Entry>& entries() const { return entries_; }
    const Entry* storing(std::u16string_view value) const;  // null if there is none
    const Entry* meaning(const Text& value) const;
    const Entry* showing(std::u16string_view text) const;
    // The entries, without those that repeat a shown or a stored text
    const std::vector<Entry>& choices() const { return choices_; }

private:
    struct Characters {
        std::size_t operator()(std::u16string_view text) const { return std::hash<std::u16string_view>()(text); }
    };
    std::vector<Entry> entries_, choices_;
    std::unordered_map<std::u16string_view, std::size_t, Characters> byStored_, byShown_;
    std::unordered_map<Text, std::size_t> byMeaning_;
};

// The code table of a column, or null if it has none. Columns count from 1.
const CodeTable* codeTableOf(VX_INSTANCE& instance, int column);
// The entry for a value, or null if there is none.
const CodeTable::Entry* codeFor(const CodeTable& codes, const Value& value, ColumnType type);

// Replaces an entry, counted from 1, or adds one at the end. Adding an entry usually does not read the entries before
// it again, so programs can fill long lists entry by entry.
void setCodeEntry(VX_INSTANCE& instance, int column, int place, const CodeTable::Entry& entry);
bool dropCodes(VX_INSTANCE& instance, int column);  // false if the column has none
