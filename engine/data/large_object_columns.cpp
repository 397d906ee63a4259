#include "engine/data/large_object_columns.h"

#include "engine/data/data.h"
#include "engine/data/database/update_statement.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/key_clause.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>

// The condition by which the database finds the row whose large object is read or written.
struct KeyCondition {
    SqlStatement sql;        // with bound values
    std::u16string told;     // the condition as error messages show it
    bool isComplete = true;  // false if a column in the condition is missing, or cannot be compared
    bool isAsBefore = true;  // the condition finds the same row as when the object was read
};

namespace {

// Writes the values of a row into a key clause, in place of the columns that the clause names. If the user has edited
// one of these columns, KeyCondition::isAsBefore becomes false, because the new value may find another row. It stays
// true for columns in `ownKeys`, because an update writes their new values to the same row before it sends large
// objects.
KeyCondition vxExpandKeyClause(VX_INSTANCE& owner, const Database& database, const RowSet& rows, RowId row,
                               std::u16string_view clause, std::span<const int> ownKeys, KeyValues values) {
    KeyCondition condition;
    for (const KeyClausePart& part : partsOfKeyClause(owner, clause)) {
        if (!part.isReference) {
            condition.sql.text += part.text;
            condition.told += part.text;
            continue;
        }
        const ColumnType type = part.column > 0 ? rows.type(part.column) : ColumnType::unknown;
        if (type == ColumnType::unknown || type == ColumnType::timestamp || isLargeObject(type)) {
            condition.isComplete = false;
            continue;
        }
        const DatabaseParameter value = databaseValue(
            type, values == KeyValues::now ? rows.value(row, part.column) : rows.valueBefore(row, part.column));
        condition.sql.add(database, value);
        condition.told += database.literal(value);
        condition.isAsBefore &= !rows.original(row, part.column) || std::ranges::count(ownKeys, part.column) > 0;
    }
    return condition;
}

}  // namespace

LargeObjectColumns::LargeObjectColumns(VX_INSTANCE& owner, Database& database)
    : owner_(owner),
      database_(database),
      mustBeAsRead_(owner.table->updateWhere != VX_TABLE::WhereClause::keys),
      keys_(owner.table->keyColumns),
      updateTable_(lastName(owner.table->updateTable)) {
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
    object.inDatabase = object.content;
    const int position = column.background ? rows->positionOf(row, RowBuffer::primary) : -1;
    VX_INSTANCE* const report = position >= 0 ? findInstance(column.report) : nullptr;
    if (report) {
        // The expression may call the program. While the RowWalk exists, the program cannot add, remove or move rows.
        const RowWalk walk(*report);
        const EvaluationRow scope(*report, position);
        const Text name = vxEvalStringAttr(*report, column.background);
        if (!name.empty()) object.background = read(column, lastName(name), row);
    }
    rows->storeLargeObject(row, column.number, std::move(object));
}

bool LargeObjectColumns::isOfUpdateTable(const Column& column) const {
    return sameName(lastName(column.table), updateTable_);
}

KeyCondition LargeObjectColumns::conditionFor(const Column& column, const RowSet& rows, RowId row,
                                              KeyValues values) const {
    VX_INSTANCE* const report = findInstance(column.report);
    const std::span<const int> ownKeys = isOfUpdateTable(column) ? std::span(keys_) : std::span<const int>();
    return vxExpandKeyClause(report ? *report : owner_, database_, rows, row, column.keyClause, ownKeys, values);
}

LargeBytes LargeObjectColumns::read(const Column& column, std::u16string_view name, RowId row) const {
    const KeyCondition key = conditionFor(column, *owner_.rows.set, row, KeyValues::now);
    try {
        return read(column, name, key);
    } catch (const DatabaseError& error) {
        throw DatabaseError(error.code(),
                            vxFormatMessage(MessageName::badKeyClause, {column.name, column.keyClause, error.text()}));
    }
}

LargeBytes LargeObjectColumns::read(const Column& column, std::u16string_view name, const KeyCondition& key) const {
    const auto bytes = database_.readLargeObject({column.table, name, key.sql.text, key.sql.values});
    return bytes ? LargeBytes(std::as_bytes(std::span(*bytes))) : LargeBytes();
}

bool LargeObjectColumns::canRestore(const RowSet& rows, RowId row, int column) const {
    const Column* found = find(column);
    return found && rows.largeObject(row, column) && isOfUpdateTable(*found);
}

void LargeObjectColumns::mustBeAsRead(const RowSet& rows, RowId row) const {
    if (!mustBeAsRead_) return;
    for (const Column& column : columns_) {
        const LargeObject* object = rows.largeObject(row, column.number);
        if (!object || !object->inDatabase) continue;
        const KeyCondition key = conditionFor(column, rows, row, KeyValues::before);
        if (key.isComplete && !holds(column, key, *object->inDatabase)) failWith(MessageName::rowChanged);
    }
}

bool LargeObjectColumns::send(const RowSet& rows, RowId row, Which which, std::u16string& statement) const {
    bool hasSent = false;
    for (const Column& column : columns_) {
        const LargeObject* object = rows.largeObject(row, column.number);
        const bool isChanged = rows.original(row, column.number).has_value();
        if (!object || !(isChanged || (which == all && object->content.given()))) continue;
        const KeyCondition key = conditionFor(column, rows, row, KeyValues::now);
        statement = u"UPDATEBLOB  FROM " + std::u16string(column.table) + u" WHERE " + key.told;
        const bool isCompared = mustBeAsRead_ && which == changed && key.isComplete && key.isAsBefore;
        const bool isAsRead = !isCompared || !object->inDatabase || holds(column, key, *object->inDatabase);
        // If the object was changed in the database since it was read, the update has to fail. But write the new
        // content first: if the row is gone, write() throws, and the user sees this reason instead.
        write(column, object->content, key);
        if (!isAsRead) failWith(MessageName::rowChanged);
        hasSent = true;
    }
    return hasSent;
}

// Earlier versions left an empty document when a row lost its document. So an empty one is the same as none.
bool LargeObjectColumns::holds(const Column& column, const KeyCondition& key, const LargeBytes& content) const {
    const LargeBytes now = read(column, column.name, key);
    return now.size() == 0 ? content.size() == 0 : now.holds(content.read());
}

bool LargeObjectColumns::store(const Column& column, const LargeBytes& content, const KeyCondition& key) const {
    const std::vector<std::byte> bytes = content.read();
    const std::span sent(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
    return database_.writeLargeObject({column.table, column.name, key.sql.text, key.sql.values}, sent);
}

bool LargeObjectColumns::takeAway(const Column& column, const KeyCondition& key) const {
    DatabaseRequest request(database_);
    request.prepare(u"UPDATE " + database_.quotedName(column.table) + u" SET " + database_.quotedName(column.name) +
                    u" = NULL WHERE " + key.sql.text);
    key.sql.execute(request);
    return request.rowsMatched() > 0;
}

void LargeObjectColumns::write(const Column& column, const LargeBytes& content, const KeyCondition& key) const {
    constexpr int writeFailed = -4;
    try {
        // An incomplete condition could find other rows.
        if (key.isComplete && (content.given() ? store(column, content, key) : takeAway(column, key))) return;
    } catch (const DatabaseError& error) { throw DatabaseError(writeFailed, error.text()); }
    throw DatabaseError(writeFailed, vxFormatMessage(MessageName::noRowForBlob));
}
