// What people can choose from in a column of a page, read once for all of its rows.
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
        int row = 0;  // of its report, or of its table
    };

    PageChoices() = default;
    explicit PageChoices(const CodeTable& codes) {
        for (const CodeTable::Entry& code : codes.entries()) add({code.shown, code.stored, static_cast<int>(size())});
    }
    // Without the rows that show or store nothing.
    explicit PageChoices(const DropDownSource& source) {
        for (int row = 0, count = source.count(); row < count; ++row) {
            auto [shown, stored] = source.entry(row);
            if (shown.given() && stored.given()) add({std::move(shown), std::move(stored), row});
        }
    }

    const std::vector<Entry>& entries() const { return entries_; }
    std::size_t size() const { return entries_.size(); }

    // Null when there is none.
    const Entry* ofRow(int row) const {
        const auto found = std::ranges::lower_bound(entries_, row, {}, &Entry::row);
        return found == entries_.end() || found->row != row ? nullptr : &*found;
    }
    const Entry* showing(const Text& text) const {  // the first of those that read alike
        const auto found = byShown_.find(text.view());
        return found == byShown_.end() ? nullptr : &entries_[found->second];
    }

private:
    void add(Entry entry) {
        entries_.push_back(std::move(entry));
        byShown_.try_emplace(entries_.back().shown.view(), size() - 1);  // its characters stay where they are
    }

    std::vector<Entry> entries_;
    std::unordered_map<std::u16string_view, std::size_t> byShown_;
};
