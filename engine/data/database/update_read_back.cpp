#include "engine/data/database/update_read_back.h"

#include <algorithm>

namespace {

constexpr std::size_t rowsOfSelect = 50;  // the way to a server is long, so many come at once

class RowReader {
public:
    RowReader(const UpdateTable& table, Database& database, SentRows& rows, std::vector<int> columns)
        : table_(table), request_(database), rows_(rows), columns_(std::move(columns)) {
        for (const int column : columns_) bindings_.push_back(table.column(column)->binding);
        bindings_.push_back({DatabaseType::wholeNumber});  // which row it is
    }

    void read(std::span<const SentRow* const> some) {
        SqlStatement all;
        for (std::size_t i = 0; i < some.size(); ++i) {
            const SqlStatement one =
                selectStatement(table_, columns_, rows_.values(), some[i]->copy, KeyValues::now, std::to_string(i));
            all.text += (i == 0 ? u"" : u" UNION ALL ") + one.text;
            all.values.insert(all.values.end(), one.values.begin(), one.values.end());
        }
        request_.prepare(all.text);
        request_.bindResults(bindings_);
        all.execute(request_);

        std::vector<Found> found(some.size());
        for (RowBlock block; request_.fetch(block);) take(block, found);
        for (std::size_t i = 0; i < some.size(); ++i) give(*some[i], found[i]);
    }

private:
    struct Found {
        int count = 0;  // of the rows that have the key
        std::vector<Value> values;
        std::vector<std::optional<Value>> unrounded;
    };

    void take(const RowBlock& block, std::vector<Found>& found) const {
        const int last = block.columnCount() - 1;
        const auto rowAt = [&](int row) -> Found& { return found.at(block.values<std::int32_t>(last)[row]); };
        for (int row = 0; row < block.rowCount(); ++row) {
            Found& one = rowAt(row);
            if (++one.count > 1) continue;
            for (int i = 0; i < last; ++i) one.values.push_back(columnValue(block.value(i, row)));
            one.unrounded.resize(one.values.size());
        }
        for (const RowBlock::Unrounded& item : block.unrounded)
            rowAt(item.row).unrounded[item.column] = columnValue(item.value);
    }

    // Of several rows with one key nobody knows which is meant; but a timestamp all of them have got.
    void give(const SentRow& row, const Found& found) {
        if (found.count == 0 && table_.timestamp) failWith(MessageName::rowChanged);
        for (std::size_t i = 0; i < found.values.size(); ++i)
            if (found.count == 1 || columns_[i] == table_.timestamp)
                rows_.receive(row, columns_[i], found.values[i], found.unrounded[i]);
    }

    const UpdateTable& table_;
    DatabaseRequest request_;
    SentRows& rows_;
    const std::vector<int> columns_;
    std::vector<ResultBinding> bindings_;
};

void read(RowReader reader, std::span<const SentRow* const> rows) {
    for (; !rows.empty(); rows = rows.subspan(std::min(rows.size(), rowsOfSelect)))
        reader.read(rows.first(std::min(rows.size(), rowsOfSelect)));
}

}  // namespace

void readBack(const UpdateTable& table, Database& database, SentRows& rows, std::span<const SentRow* const> written) {
    const auto hasKey = [&](const SentRow* row) {
        return std::ranges::none_of(table.keys, [&](int key) { return rows.values().isNull(row->copy, key); });
    };
    std::vector<const SentRow*> known;
    std::ranges::copy_if(written, std::back_inserter(known), hasKey);
    std::vector<int> columns;
    for (const UpdateTable::Column& column : table.columns)
        if (column.isOfTable && (column.isUpdatable || column.isKey || column.number == table.timestamp))
            columns.push_back(column.number);
    if (known.empty() || columns.empty() || table.keys.empty()) return;

    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        read({table, database, rows, columns}, known);
    } catch (const DatabaseError&) {  // a definition may name columns that the table does not have
        database.noteFailure(failureBefore);
        if (table.timestamp) read({table, database, rows, {table.timestamp}}, known);
    }
}
