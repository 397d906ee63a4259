#include "engine/data/database/update_read_back.h"

#include "engine/expr/compare.h"

#include <algorithm>
#include <map>

namespace {

// Many rows are read with one statement, because each request to a server takes time. `rowsOfList` is for rows that are
// found by a list of keys. `rowsOfSelect` is for rows that have a condition of their own. It is smaller, because the
// server has to plan each condition.
constexpr std::size_t rowsOfList = 500, rowsOfSelect = 50;

struct KeyOrder {
    bool operator()(const Value& a, const Value& b) const { return compareValues(a, b, true) < 0; }
};

class RowReader {
public:
    RowReader(const UpdateTable& table, Database& database, SentRows& rows, std::vector<int> columns,
              KeyValues keyValues = KeyValues::now)
        : table_(table), request_(database), rows_(rows), columns_(std::move(columns)), keyValues_(keyValues) {
        for (const int column : columns_) bindings_.push_back(table.column(column)->binding);
    }

    // Reads the rows, and takes over what the database has for them. Returns whether all new rows were found.
    bool read(std::span<const SentRow* const> all) {
        std::vector<const SentRow*> left(all.begin(), all.end());
        const auto key = std::ranges::find(columns_, table_.keys.front());
        if (table_.keys.size() == 1 && key != columns_.end()) left = readByList(all, key - columns_.begin());
        // readEach() also selects the index of each row, as the last column.
        bindings_.push_back({DatabaseType::wholeNumber});
        bool areFound = true;
        forEachPart(left, rowsOfSelect, [&](std::span<const SentRow* const> some) { areFound &= readEach(some); });
        return areFound;
    }

private:
    struct Found {
        int count = 0;               // how many rows have the key
        bool haveOneVersion = true;  // whether all these rows have the same timestamp
        std::vector<Value> values;
        std::vector<std::optional<Value>> unrounded;
    };

    template <class Read>
    static void forEachPart(std::span<const SentRow* const> rows, std::size_t size, Read readPart) {
        for (; !rows.empty(); rows = rows.subspan(std::min(rows.size(), size)))
            readPart(rows.first(std::min(rows.size(), size)));
    }

    // Reads rows by a list of their keys. Returns those that were not found, for example because the database writes
    // their keys differently.
    std::vector<const SentRow*> readByList(std::span<const SentRow* const> all, std::ptrdiff_t key) {
        const int column = table_.keys.front();
        const auto isExact = [&](const SentRow* row) {
            return !rows_.values().unrounded(row->copy, column) || rows_.values().original(row->copy, column);
        };
        std::vector<const SentRow*> exact, left;
        std::ranges::partition_copy(all, std::back_inserter(exact), std::back_inserter(left), isExact);
        forEachPart(exact, rowsOfList, [&](std::span<const SentRow* const> some) {
            std::map<Value, std::size_t, KeyOrder> places;
            std::vector<RowId> copies;
            for (std::size_t i = 0; i < some.size(); ++i) {
                places.emplace(rows_.values().value(some[i]->copy, column), i);
                copies.push_back(some[i]->copy);
            }
            const std::vector<Found> found =
                ask(selectStatement(table_, columns_, rows_.values(), copies), some.size(),
                    [&](const RowBlock& block, int row) {
                        const auto place = places.find(columnValue(block.value(static_cast<int>(key), row)));
                        return place == places.end() ? some.size() : place->second;
                    });
            for (std::size_t i = 0; i < some.size(); ++i)
                found[i].count > 0 ? give(*some[i], found[i]) : left.push_back(some[i]);
        });
        return left;
    }

    bool readEach(std::span<const SentRow* const> some) {
        SqlStatement all;
        for (std::size_t i = 0; i < some.size(); ++i) {
            const SqlStatement one =
                selectStatement(table_, columns_, rows_.values(), some[i]->copy, keyValues_, std::to_string(i));
            all.text += (i == 0 ? u"" : u" UNION ALL ") + one.text;
            all.values.insert(all.values.end(), one.values.begin(), one.values.end());
        }
        const std::vector<Found> found = ask(all, some.size(), [&](const RowBlock& block, int row) {
            return static_cast<std::size_t>(block.values<std::int32_t>(block.columnCount() - 1)[row]);
        });
        bool areFound = true;
        for (std::size_t i = 0; i < some.size(); ++i) {
            give(*some[i], found[i]);
            areFound &= found[i].count > 0 || !rows_.values().marks(some[i]->copy).isNew;
        }
        return areFound;
    }

    // Executes a statement, and returns what it has found for each of `count` rows. `placeOf` returns the position of a
    // result among these rows, or `count` if it belongs to none of them.
    template <class PlaceOf>
    std::vector<Found> ask(const SqlStatement& statement, std::size_t count, PlaceOf placeOf) {
        request_.prepare(statement.text);
        request_.bindResults(bindings_);
        statement.execute(request_);
        const auto version = std::ranges::find(columns_, table_.timestamp) - columns_.begin();
        std::vector<Found> found(count + 1);
        for (RowBlock block; request_.fetch(block);) {
            for (int row = 0; row < block.rowCount(); ++row) {
                Found& one = found.at(placeOf(block, row));
                if (++one.count > 1) {
                    one.haveOneVersion &=
                        version == std::ssize(columns_) ||
                        areSameValues(columnValue(block.value(static_cast<int>(version), row)), one.values[version]);
                    continue;
                }
                for (std::size_t i = 0; i < columns_.size(); ++i)
                    one.values.push_back(columnValue(block.value(static_cast<int>(i), row)));
                one.unrounded.resize(one.values.size());
            }
            for (const RowBlock::Unrounded& item : block.unrounded)
                found.at(placeOf(block, item.row)).unrounded[item.column] = columnValue(item.value);
        }
        return found;
    }

    // Takes over what the database has for a row. If several rows have the same key, only the timestamp is taken,
    // because the other values may be those of another row. If the timestamps differ, the row keeps the old one, so
    // that the next update of the row fails. With the timestamp of another row, it would overwrite that row.
    void give(const SentRow& row, const Found& found) {
        if (found.count == 0 && table_.timestamp) failWith(MessageName::rowChanged);
        for (std::size_t i = 0; i < found.values.size(); ++i) {
            const bool isStillToBeSent =
                keyValues_ == KeyValues::before && rows_.values().original(row.copy, columns_[i]).has_value();
            if (!isStillToBeSent && (found.count == 1 || (columns_[i] == table_.timestamp && found.haveOneVersion)))
                rows_.receive(row, columns_[i], found.values[i], found.unrounded[i]);
        }
    }

    const UpdateTable& table_;
    DatabaseRequest request_;
    SentRows& rows_;
    const std::vector<int> columns_;
    const KeyValues keyValues_;
    std::vector<ResultBinding> bindings_;
};

// Tries to read rows again. Returns std::nullopt if that fails. The update can still succeed then: a definition may
// name columns that the table does not have, and the user may be allowed to use nothing but procedures.
std::optional<bool> tryToRead(Database& database, RowReader reader, std::span<const SentRow* const> rows) {
    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        return reader.read(rows);
    } catch (const DatabaseError&) {
        database.noteFailure(failureBefore);
        return {};
    }
}

}  // namespace

bool readBack(const UpdateTable& table, Database& database, SentRows& rows, std::span<const SentRow* const> written) {
    const auto hasKey = [&](const SentRow* row) {
        return std::ranges::none_of(table.keys, [&](int key) { return rows.values().isNull(row->copy, key); });
    };
    std::vector<const SentRow*> known;
    std::ranges::copy_if(written, std::back_inserter(known), hasKey);
    std::vector<int> all, sent;
    for (const UpdateTable::Column& column : table.columns) {
        const bool isWritten = column.isUpdatable || column.isKey || column.number == table.timestamp;
        if (column.isOfTable && isWritten) sent.push_back(column.number);
        if (column.isOfTable && (isWritten || column.isOnlyRead)) all.push_back(column.number);
    }
    if (known.empty() || all.empty() || table.keys.empty()) return true;

    std::optional<bool> areFound = tryToRead(database, RowReader(table, database, rows, all), known);
    if (!areFound && sent.size() < all.size() && !sent.empty())
        areFound = tryToRead(database, RowReader(table, database, rows, sent), known);
    if (areFound) return *areFound;
    return !table.timestamp || RowReader(table, database, rows, {table.timestamp}).read(known);
}

void readRewritten(const UpdateTable& table, Database& database, SentRows& rows,
                   std::span<const SentRow* const> replaced) {
    std::vector<int> columns;
    for (const UpdateTable::Column& column : table.columns)
        if (column.isComputed && !column.isKey && isInserted(column)) columns.push_back(column.number);
    if (!columns.empty()) tryToRead(database, RowReader(table, database, rows, columns, KeyValues::before), replaced);
}
