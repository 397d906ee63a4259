#include "engine/data/database/update_keys.h"

#include "engine/expr/compare.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <map>
#include <optional>

namespace {

bool isKeyChanged(const UpdateTable& table, const RowSet& rows, RowId row) {
    return rows.hasOriginals(row) && std::ranges::any_of(table.columns, [&](const UpdateTable::Column& column) {
               return column.isKey && rows.original(row, column.number);
           });
}

// Whether rows can be deleted and inserted again: the report can write all columns that the database does not compute,
// and no foreign key refers to the table.
bool canReplaceRows(const UpdateTable& table, Database& database) {
    const std::vector<DeclaredColumn>& held = table.declared();
    const auto isCarried = [&](const DeclaredColumn& column) {
        const std::u16string name = quotedColumn(database, quotedWith(column.name, u'"'));
        const auto isMeant = [&](const auto& each) { return sameName(each.name, name); };
        return column.isComputed || std::ranges::any_of(table.largeObjects, isMeant) ||
               std::ranges::any_of(table.columns, [&](const UpdateTable::Column& each) {
                   return isMeant(each) && each.isOfTable && isInserted(each);
               });
    };
    return !held.empty() && std::ranges::all_of(held, isCarried) && !database.isReferredTo(table.plainName);
}

// Whether this row can be deleted and inserted again. Large objects are not inserted with their row, so the report must
// have all of them. It must also have the exact values of the other columns. If a value did not fit into its column of
// the report, the report has only a rounded value, which must not be inserted. This does not matter if the value was
// changed.
bool canReplace(const UpdateTable& table, const LargeObjectColumns& largeObjects, const RowSet& rows, RowId row) {
    return std::ranges::all_of(table.largeObjects,
                               [&](const UpdateTable::LargeObject& object) {
                                   return largeObjects.canRestore(rows, row, object.number);
                               }) &&
           std::ranges::none_of(table.columns, [&](const UpdateTable::Column& column) {
               return rows.unrounded(row, column.number) && !rows.original(row, column.number);
           });
}

using Key = std::vector<Value>;

struct KeyOrder {
    bool operator()(const Key& a, const Key& b) const {
        return std::ranges::lexicographical_compare(
            a, b, [](const Value& one, const Value& other) { return compareValues(one, other, true) < 0; });
    }
};

// Rows whose key has changed. Until such a row is updated, the database still has its old key, and a row that is to get
// this key has to wait. Rows that are deleted and inserted again are left out, because all of them are deleted before
// any row is updated.
class KeyHolders {
public:
    KeyHolders(const UpdateTable& table, const SentRows& rows, const std::vector<bool>& isReplaced)
        : table_(table), values_(rows.values()) {
        for (const SentRow& row : rows.all()) {
            if (row.buffer == RowBuffer::deleted || isReplaced[row.copy] || !isKeyChanged(table, values_, row.copy))
                continue;
            Key key;
            for (const int column : table.keys) key.push_back(values_.valueBefore(row.copy, column));
            holders_.emplace(std::move(key), &row);
        }
    }

    // Returns the row that has to be updated before this one, because in the database it still has the key that this
    // one is to get. Null if there is none.
    const SentRow* before(const SentRow& row) const {
        if (holders_.empty()) return nullptr;
        Key key;
        for (const int column : table_.keys) key.push_back(values_.value(row.copy, column));
        const auto found = holders_.find(key);
        return found == holders_.end() || found->second == &row ? nullptr : found->second;
    }

    // Finds rows that exchange their keys in a circle, so that each of them waits for the next one. Returns a value for
    // each row. The index is SentRow::copy.
    std::vector<bool> inRounds() const {
        std::vector<bool> areInRounds(values_.lastId() + 1);
        std::vector<const SentRow*> reachedFrom(areInRounds.size());
        for (const auto& [key, first] : holders_) {
            const SentRow* row = first;
            for (; row && !reachedFrom[row->copy]; row = before(*row)) reachedFrom[row->copy] = first;
            if (!row || reachedFrom[row->copy] != first) continue;
            for (; !areInRounds[row->copy]; row = before(*row)) areInRounds[row->copy] = true;
        }
        return areInRounds;
    }

private:
    const UpdateTable& table_;
    const RowSet& values_;
    std::map<Key, const SentRow*, KeyOrder> holders_;
};

// Whether a row can safely be deleted and inserted again, although another user may have changed it. For this, the
// DELETE has to fail if that user has changed anything that the INSERT will write. This is not necessary if updates
// compare only keys, because they overwrite changes of other users anyway. If the select computes a column that the
// INSERT writes, the result is always false, because the report then does not know what the table has.
bool isWhollyCompared(const UpdateTable& table, const RowSet& rows, RowId row) {
    const auto isRewritten = [](const UpdateTable::Column& column) { return column.isComputed && isInserted(column); };
    if (std::ranges::any_of(table.columns, isRewritten)) return false;
    if (table.whereClause == VX_TABLE::WhereClause::keys || table.timestamp) return true;
    return table.largeObjects.empty() && std::ranges::all_of(table.columns, [&](const UpdateTable::Column& column) {
               return !column.isOfTable || !isInserted(column) || isCompared(table, column, rows, row);
           });
}

}  // namespace

std::vector<bool> replacedRows(const UpdateTable& table, Database& database, const LargeObjectColumns& largeObjects,
                               const SentRows& rows) {
    std::vector<bool> isReplaced(rows.all().size() + 1), isInRound;
    if (table.updatesKeyInPlace) return isReplaced;
    std::optional<bool> canBeReplaced;  // determined once, and only if necessary
    for (const SentRow& row : rows.all()) {
        if (row.buffer == RowBuffer::deleted || rows.values().marks(row.copy).isNew) continue;
        if (!isKeyChanged(table, rows.values(), row.copy)) continue;
        if (!canBeReplaced) {
            canBeReplaced = table.canUpdateInPlace && canReplaceRows(table, database);
            isInRound = KeyHolders(table, rows, isReplaced).inRounds();
        }
        isReplaced[row.copy] =
            !table.canUpdateInPlace || (*canBeReplaced && canReplace(table, largeObjects, rows.values(), row.copy) &&
                                        (isInRound[row.copy] || isWhollyCompared(table, rows.values(), row.copy)));
    }
    return isReplaced;
}

std::vector<const SentRow*> rowsInOrderOfKeys(const UpdateTable& table, const SentRows& rows,
                                              const std::vector<bool>& isReplaced) {
    const KeyHolders holders(table, rows, isReplaced);
    std::vector<const SentRow*> order;
    std::vector<bool> isPlaced(isReplaced.size());
    for (const SentRow& row : rows.all()) {
        if (row.buffer == RowBuffer::deleted) continue;
        const auto first = static_cast<std::ptrdiff_t>(order.size());
        for (const SentRow* next = &row; next && !isPlaced[next->copy]; next = holders.before(*next)) {
            isPlaced[next->copy] = true;
            order.push_back(next);
        }
        std::reverse(order.begin() + first, order.end());
    }
    return order;
}
