/*
 * Converts code tables between their text and a list of entries, and builds the table that belongs
 * to a check box. Reading and appending follow the same rules for "/" and TAB, so a change to one
 * needs the same change to the other.
 */
#include "engine/compiler/code_table.h"

#include "engine/model/column_object.h"

std::vector<CodeEntry> readCodeTable(std::u16string_view text) {
    std::vector<CodeEntry> entries;
    CodeEntry entry;
    bool hasBoth = false, isOpen = false;
    // Closes the current entry. Nothing is added if no character came since the last separator, so
    // "Red\t1/" gives one entry.
    const auto end = [&] {
        if (!hasBoth) entry.stored = entry.shown;
        if (isOpen) entries.push_back(entry);
        entry = {};
        hasBoth = isOpen = false;
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isDoubled = text[i] == u'/' && i + 1 < text.size() && text[i + 1] == u'/';
        if (text[i] == u'/' && !isDoubled) {
            end();
            continue;
        }
        isOpen = true;
        // Only the first TAB separates; later ones belong to the stored value.
        if (text[i] == u'\t' && !hasBoth)
            hasBoth = true;
        else
            (hasBoth ? entry.stored : entry.shown) += text[i];
        i += std::size_t{isDoubled};
    }
    // If the text ends with the first TAB of an entry, this TAB is ignored.
    if (!text.empty() && text.back() == u'\t' && entry.stored.empty()) hasBoth = false;
    end();
    return entries;
}

void appendCode(std::u16string& table, std::u16string_view shown, std::u16string_view stored) {
    const auto append = [&](std::u16string_view part) {
        for (const char16_t unit : part) table.append(unit == u'/' ? 2 : 1, unit);
    };
    append(shown);
    table += u'\t';
    append(stored);
    table += u'/';  // otherwise an empty text at the end would not count
}

// All entries show the same text and differ only in the stored value.
Text codeTableOf(const CheckBox& box) {
    std::u16string codes;
    appendCode(codes, box.text, box.on);
    appendCode(codes, box.text, box.off);
    if (box.other.given()) appendCode(codes, box.text, box.other);
    return Text(codes);
}
