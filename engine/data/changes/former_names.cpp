#include "engine/data/changes/former_names.h"

#include "engine/data/changes/form.h"
#include "engine/expr/compare.h"
#include "engine/model/table.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

using Key = std::vector<Value>;  // who made the row, and what finds it in the database; empty when nothing does

struct KeyOrder {
    bool operator()(const Key& a, const Key& b) const {
        const auto isLess = [](const Value& one, const Value& other) { return compareValues(one, other, true) < 0; };
        return std::ranges::lexicographical_compare(a, b, isLess);
    }
};

template <class ValueOf>
Key keyOf(ExchangedRow name, const std::vector<int>& columns, ValueOf valueOf) {
    Key key = {double{1} * name.madeBy};
    for (const int column : columns) key.push_back(valueOf(column));
    return std::ranges::any_of(key, isNull) ? Key() : key;
}

// Nobody knows of senders of before what their rows are called now.
bool isFormer(const RowExchange& exchange, RowId row, ExchangedRow name, const ComingChanges& changes) {
    if (!exchange.names.contains(row)) return true;
    return changes.answers && name.number - changes.numbersFrom - 1 >= changes.numberCount;
}

}  // namespace

std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const ComingChanges& changes) {
    RowSet& rows = *owner.rows.set;
    std::vector<const ComingRow*> unknown;
    std::set<std::uint32_t> makers;
    for (const ComingRow& coming : changes.rows) {
        if (coming.isStored || coming.marks.isNew || rowOfName(rows, coming.name)) continue;
        unknown.push_back(&coming);
        makers.insert(coming.name.madeBy);
    }
    const std::vector<int>& columns = owner.table->keyColumns;
    const auto isThere = [&](int column) { return owner.table->hasColumn(column); };
    if (unknown.empty() || columns.empty() || !std::ranges::all_of(columns, isThere)) return {};

    std::multimap<Key, RowId, KeyOrder> former;
    for (const changes_form::Section& section : changes_form::sections) {
        for (const RowId row : rows.rows(section.buffer)) {
            const ExchangedRow name = exchangedName(rows, row);
            if (makers.contains(name.madeBy) && isFormer(*rows.exchange, row, name, changes))
                former.emplace(keyOf(name, columns, [&](int column) { return rows.value(row, column); }), row);
        }
    }
    if (former.empty()) return {};
    std::vector<RowId> named;
    for (const ComingRow* coming : unknown) {
        const auto found = former.find(keyOf(coming->name, columns, [&](int column) {
            const ComingItem& item = coming->items[column - 1];
            return item.original.value_or(item.value);
        }));
        if (found == former.end() || found->first.empty()) continue;
        setExchangedName(rows, found->second, coming->name);
        named.push_back(found->second);
        former.erase(found);
    }
    return named;
}
