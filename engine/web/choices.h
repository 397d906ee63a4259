// The choices that a column offers on a web page, such as the entries of its code table. They are read once and used
// for all rows of the page.
#pragma once

#include "engine/items/codes.h"
#include "engine/items/drop_down.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

class PageChoices {
public:
    struct Entry {
        Text shown, stored;
        int row = 0;  // position in the report or code table that the entry comes from
    };

    PageChoices() = default;
    explicit PageChoices(const CodeTable& codes) {
        for (const CodeTable::Entry& code : codes.entries()) add({code.shown, code.stored, static_cast<int>(size())});
    }
    // Leaves out rows whose text to show or text to store is null.
    explicit PageChoices(const DropDownSource& source) {
        for (int row = 0, count = source.count(); row < count; ++row) {
            auto [shown, stored] = source.entry(row);
            if (shown.given() && stored.given()) add({std::move(shown), std::move(stored), row});
        }
    }

    const std::vector<Entry>& entries() const { return entries_; }
    std::size_t size() const { return entries_.size(); }

    // Returns the entry whose Entry::row is `row`, or null. That is not its index in entries(), because rows can be
    // left out.
    const Entry* ofRow(int row) const {
        const auto found = std::ranges::lower_bound(entries_, row, {}, &Entry::row);
        return found == entries_.end() || found->row != row ? nullptr : &*found;
    }
    // Returns the first entry that shows this text, or null.
    const Entry* showing(const Text& text) const {
        const auto found = byShown_.find(text.view());
        return found == byShown_.end() ? nullptr : &entries_[found->second];
    }

private:
    void add(Entry entry) {
        entries_.push_back(std::move(entry));
        // The key is still valid after entries_ has grown: when a Text is moved, its characters stay where they are.
        byShown_.try_emplace(entries_.back().shown.view(), size() - 1);
    }

    std::vector<Entry> entries_;
    std::unordered_map<std::u16string_view, std::size_t> byShown_;
};
