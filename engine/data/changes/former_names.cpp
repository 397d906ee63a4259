#include "engine/data/changes/former_names.h"

#include "engine/data/changes/form.h"
#include "engine/expr/compare.h"
#include "engine/model/table.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// A list of values that identifies a row. The first is the index of the report that has created the row. Then come the
// values of the key columns, or a null and the values of other columns (see ofNew()). The list is empty if these values
// cannot identify the row.
using Key = std::vector<Value>;

struct KeyOrder {
    bool operator()(const Key& a, const Key& b) const {
        const auto isLess = [](const Value& one, const Value& other) { return compareValues(one, other, true) < 0; };
        return std::ranges::lexicographical_compare(a, b, isLess);
    }
};

class Keys {
public:
    explicit Keys(const VX_TABLE& table) : columns_(table.keyColumns) {
        for (int column = 1; column <= table.columnCount(); ++column)
            if (changes_form::travels(table.column(column).type) &&
                std::ranges::find(columns_, column) == columns_.end())
                others_.push_back(column);
    }
    template <class ValueOf>
    Key of(ExchangedRow name, ValueOf valueOf) const {
        Key key = {double{1} * name.madeBy};
        for (const int column : columns_) key.push_back(valueOf(column));
        return columns_.empty() || std::ranges::any_of(key, isNull) ? Key() : key;
    }
    // Returns a key that consists of values outside the key columns. It is for new rows whose keys are made by the
    // database, and for tables without a key.
    template <class ValueOf>
    Key ofNew(ExchangedRow name, ValueOf valueOf) const {
        Key key = {double{1} * name.madeBy, Value()};
        for (const int column : others_) key.push_back(valueOf(column));
        return std::ranges::count_if(key, isNull) == std::ssize(others_) + 1 ? Key() : key;
    }

private:
    std::vector<int> columns_, others_;
};

// Whether the row can get another name. It can if its present name comes from this report. If its present name comes
// from another report, it must be a name that the sender of the changes no longer uses. Older senders do not say which
// names they use, so such a name then stays.
bool isFormer(const RowExchange& exchange, RowId row, ExchangedRow name, const IncomingChanges& changes) {
    if (!exchange.names.contains(row)) return true;
    return changes.answers && name.number - changes.numbersFrom - 1 >= changes.numberCount;
}

}  // namespace

std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const IncomingChanges& changes) {
    RowSet& rows = *owner.rows.set;
    std::vector<const IncomingRow*> unknown;
    std::set<std::uint32_t> makers;
    std::set<RowId> known;
    for (const IncomingRow& incoming : changes.rows) {
        const RowId row = rowOfName(rows, incoming.name);
        if (row) known.insert(row);
        if (incoming.isStored || incoming.marks.isNew || row) continue;
        unknown.push_back(&incoming);
        makers.insert(incoming.name.madeBy);
    }
    const std::vector<int>& columns = owner.table->keyColumns;
    const auto isThere = [&](int column) { return owner.table->hasColumn(column); };
    if (unknown.empty() || !std::ranges::all_of(columns, isThere)) return {};

    const Keys keys(*owner.table);
    std::multimap<Key, RowId, KeyOrder> former;
    for (const changes_form::Section& section : changes_form::sections) {
        for (const RowId row : rows.rows(section.buffer)) {
            const ExchangedRow name = exchangedName(rows, row);
            if (!makers.contains(name.madeBy) || known.contains(row)) continue;
            if (!isFormer(*rows.exchange, row, name, changes)) continue;
            const auto valueHere = [&](int column) { return rows.value(row, column); };
            const Key key = keys.of(name, valueHere);
            const bool hasNone = key.empty() && (columns.empty() || rows.marks(row).isNew);
            former.emplace(hasNone ? keys.ofNew(name, valueHere) : key, row);
        }
    }
    if (former.empty()) return {};
    std::vector<RowId> named;
    for (const IncomingRow* incoming : unknown) {
        const auto valueBefore = [&](int column) {
            const IncomingItem& item = incoming->items[column - 1];
            return item.original.value_or(item.value);
        };
        auto found = former.find(keys.of(incoming->name, valueBefore));
        if (found == former.end()) found = former.find(keys.ofNew(incoming->name, valueBefore));
        if (found == former.end() || found->first.empty()) continue;
        setExchangedName(rows, found->second, incoming->name);
        named.push_back(found->second);
        former.erase(found);
    }
    return named;
}
