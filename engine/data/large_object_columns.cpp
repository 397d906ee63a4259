#include "engine/data/large_object_columns.h"

#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>

// Which row of the table an object lies in.
struct KeyCondition {
    SqlStatement sql;        // that is run, with bound values
    std::u16string told;     // that people read when it fails
    bool isComplete = true;  // no reference is missing
};

namespace {

bool beginsName(char16_t character) { return character > 127 || isLetter(character); }
bool isOfName(char16_t character) { return character > 127 || isInName(character); }

class KeyClauseReader {
public:
    KeyClauseReader(VX_INSTANCE& owner, const Database& database, const RowSet& rows, RowId row)
        : owner_(owner), database_(database), rows_(rows), row_(row) {}

    KeyCondition vxExpandKeyClause(std::u16string_view clause) {
        for (rest_ = clause; !rest_.empty();) {
            if (rest_.front() == u'\'') {
                copy(std::min(rest_.find(u'\'', 1), rest_.size() - 1) + 1);
            } else if (beginsReference()) {
                addReference();
            } else {
                copy(rest_.starts_with(u"::") ? 2 : 1);  // a cast names no column
            }
        }
        return std::move(condition_);
    }

private:
    void copy(std::size_t count) {
        condition_.sql.text += rest_.substr(0, count);
        condition_.told += rest_.substr(0, count);
        rest_.remove_prefix(count);
    }

    bool beginsReference() const {
        if (rest_.front() != u':' || rest_.size() < 2) return false;
        return rest_[1] == u'#' || beginsName(rest_[1]);
    }

    void addReference() {
        rest_.remove_prefix(rest_[1] == u'#' ? 2 : 1);
        const auto end = std::ranges::find_if_not(rest_, isOfName);
        const std::u16string_view name = rest_.substr(0, end - rest_.begin());
        rest_.remove_prefix(name.size());
        const int column = columnNamed(name);
        const ColumnType type = owner_.table->hasColumn(column) ? rows_.type(column) : ColumnType::unknown;
        if (type == ColumnType::unknown || type == ColumnType::timestamp || isLargeObject(type)) {
            condition_.isComplete = false;
            return;
        }
        const DatabaseParameter value = databaseValue(type, rows_.value(row_, column));
        condition_.sql.add(database_, value);
        condition_.told += database_.literal(value);
    }

    int columnNamed(std::u16string_view name) const {
        if (name.empty() || !isDigit(name.front())) return findColumn(symbolsOf(owner_), name);
        int number = 0;
        for (const char16_t digit : name) {
            if (!isDigit(digit) || number > owner_.table->columnCount()) return 0;
            number = 10 * number + (digit - u'0');
        }
        return number;
    }

    VX_INSTANCE& owner_;
    const Database& database_;
    const RowSet& rows_;
    const RowId row_;
    std::u16string_view rest_;
    KeyCondition condition_;
};

}  // namespace

LargeObjectColumns::LargeObjectColumns(VX_INSTANCE& owner, Database& database) : owner_(owner), database_(database) {
    if (std::ranges::none_of(owner.table->columns, isLargeObject, &VX_COLUMN_DESC::type)) return;
    for (VX_INSTANCE* shows : owner.rows.set->shownBy) addColumnsOf(*shows);
}

void LargeObjectColumns::addColumnsOf(VX_INSTANCE& shows) {
    const VX_TABLE& table = *shows.table;
    const auto isLarge = [&](int column) {
        return table.hasColumn(column) && isLargeObject(table.column(column).type);
    };
    forEachObject(shows, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        if (!source || !isLarge(source->column) || find(source->column)) return;
        const auto* drawing = as<VX_GOB_INKPIC>(&object);
        columns_.push_back({shows.handle, source->column, lastName(table.column(source->column).databaseName),
                            source->table, source->keyClause, drawing ? drawing->backImage : Attr()});
    });
}

const LargeObjectColumns::Column* LargeObjectColumns::find(int column) const {
    const auto found = std::ranges::find(columns_, column, &Column::number);
    return found == columns_.end() ? nullptr : &*found;
}

void LargeObjectColumns::fetch(RowId row) const {
    for (const Column& column : columns_) fetch(column, row);
}

void LargeObjectColumns::fetchUnread(RowId row) const {
    const std::shared_ptr<RowSet> rows = owner_.rows.set;
    for (const Column& column : columns_)
        if (!rows->largeObject(row, column.number)) fetch(column, row);
}

void LargeObjectColumns::fetch(const Column& column, RowId row) const {
    const std::shared_ptr<RowSet> rows = owner_.rows.set;
    LargeObject object = {read(column, column.name, row), {}};
    const int position = column.background ? rows->positionOf(row, RowBuffer::primary) : -1;
    VX_INSTANCE* const report = position >= 0 ? findInstance(column.report) : nullptr;
    if (report) {
        const RowWalk walk(*report);  // the host's code may be asked for the name
        const EvaluationRow scope(*report, position);
        const Text name = vxEvalStringAttr(*report, column.background);
        if (!name.empty()) object.background = read(column, lastName(name), row);
    }
    rows->storeLargeObject(row, column.number, std::move(object));
}

KeyCondition LargeObjectColumns::conditionFor(const Column& column, const RowSet& rows, RowId row) const {
    VX_INSTANCE* const report = findInstance(column.report);
    return KeyClauseReader(report ? *report : owner_, database_, rows, row).vxExpandKeyClause(column.keyClause);
}

LargeBytes LargeObjectColumns::read(const Column& column, std::u16string_view name, RowId row) const {
    const KeyCondition key = conditionFor(column, *owner_.rows.set, row);
    const auto bytes = database_.readLargeObject({column.table, name, key.sql.text, key.sql.values});
    return bytes ? LargeBytes(std::as_bytes(std::span(*bytes))) : LargeBytes();
}

bool LargeObjectColumns::canRestore(const RowSet& rows, RowId row, int column, std::u16string_view updateTable) const {
    const Column* found = find(column);
    return found && rows.largeObject(row, column) && sameName(lastName(found->table), lastName(updateTable));
}

bool LargeObjectColumns::send(const RowSet& rows, RowId row, Which which, std::u16string& statement) const {
    bool hasSent = false;
    for (const Column& column : columns_) {
        const LargeObject* object = rows.largeObject(row, column.number);
        const bool isChanged = rows.original(row, column.number).has_value();
        if (!object || !(isChanged || (which == all && object->content.given()))) continue;
        const KeyCondition key = conditionFor(column, rows, row);
        statement = u"UPDATEBLOB  FROM " + std::u16string(column.table) + u" WHERE " + key.told;
        write(column, object->content, key);
        hasSent = true;
    }
    return hasSent;
}

void LargeObjectColumns::write(const Column& column, const LargeBytes& content, const KeyCondition& key) const {
    constexpr int writeFailed = -4;
    const std::vector<std::byte> bytes = content.read();
    const std::span sent(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
    try {
        // Without one of its values the condition could mean other rows.
        if (key.isComplete &&
            database_.writeLargeObject({column.table, column.name, key.sql.text, key.sql.values}, sent))
            return;
    } catch (const DatabaseError& error) { throw DatabaseError(writeFailed, error.text()); }
    throw DatabaseError(writeFailed, vxFormatMessage(MessageName::noRowForBlob));
}
