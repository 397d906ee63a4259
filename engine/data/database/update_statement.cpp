#include "engine/data/database/update_statement.h"

#include "engine/compiler/write.h"
#include "engine/data/database/result.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/update_rule.h"
#include "engine/rows/rows.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

namespace {

// The type with which a value from the database is sent back, if the type of its column does not suit it.
ColumnType typeOfHeld(const Value& value) {
    if (std::holds_alternative<Text>(value)) return ColumnType::text;
    if (std::holds_alternative<VX_DECIMAL>(value)) return ColumnType::decimal;
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment) return ColumnType::number;
    return !hasTime(*moment) ? ColumnType::date : hasDate(*moment) ? ColumnType::datetime : ColumnType::time;
}

// Whether `value`, which comes from the database, can be sent back with the type of its column. False for columns of
// numbers, because their type may have too few digits for the value. Dates and times can be sent back if the column can
// hold all their parts.
bool isLikeItsColumn(ColumnType type, const Value& value) {
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment) return !holdsNumbers(type);
    if (type == ColumnType::date) return !hasTime(*moment);
    return hasDate(*moment) == (type == ColumnType::datetime);
}

bool mayBeInIndex(const Value& value) {
    constexpr std::size_t longest = 3072;
    const Text* const text = std::get_if<Text>(&value);
    return text && text->size() <= longest;
}

class RowStatement {
public:
    RowStatement(const UpdateTable& table, const RowSet& rows, RowId row) : table_(table), rows_(rows), row_(row) {}

    void add(std::u16string_view sql) { statement_.text += sql; }
    void addValue(const UpdateTable::Column& column, const Value& value) {
        statement_.add(table_.database, databaseValue(column.type, value), column.form);
    }
    void addCurrent(const UpdateTable::Column& column) { addValue(column, rows_.value(row_, column.number)); }

    void addWhere(Compared compared = Compared::asDefined) {
        if (table_.whereClause == VX_TABLE::WhereClause::keys || table_.timestamp) {
            addKeys(KeyValues::before);
            if (table_.timestamp) {
                add(u" AND ");
                addComparison(*table_.column(table_.timestamp), rows_.value(row_, table_.timestamp));
            }
            if (compared == Compared::allInserted) addComputed();
            return;
        }
        add(u" WHERE ");
        bool isFirst = true;
        for (const UpdateTable::Column& column : table_.columns) {
            const bool isUsual = isCompared(table_, column, rows_, row_);
            const bool isBroughtBack = compared == Compared::allInserted && column.isOfTable && comesBack(column);
            if (!isUsual && !isBroughtBack) continue;
            if (!std::exchange(isFirst, false)) add(u"AND ");
            addComparisonBefore(isBroughtBack ? comparable(column) : column);
        }
        if (isFirst) failWith(MessageName::noKey);
    }

    void addKeys(KeyValues values) {
        add(u" WHERE ");
        if (table_.keys.empty()) failWith(MessageName::noKey);
        for (const int key : table_.keys) {
            const UpdateTable::Column* column = table_.column(key);
            if (!column || column->type == ColumnType::timestamp) failWith(MessageName::noKey);
            if (key != table_.keys.front()) add(u"AND ");
            if (values == KeyValues::now && rows_.original(row_, key))
                addComparison(*column, rows_.value(row_, key));
            else
                addComparisonBefore(*column);
        }
    }

    SqlStatement take() { return std::move(statement_); }

private:
    // For a row that is deleted and inserted again: whether the INSERT writes the old value of this column again.
    bool comesBack(const UpdateTable::Column& column) const {
        return isInserted(column) && !rows_.original(row_, column.number);
    }

    // Adds conditions to the DELETE for a row that is deleted and inserted again. They are for columns that the select
    // computes, as in upper(city), and are needed even if updates compare only keys. The INSERT will write the text
    // that `rows_` has for such a column. If the table has another text, the DELETE must fail, so that the text in the
    // table is not lost.
    void addComputed() {
        for (const UpdateTable::Column& column : table_.columns) {
            if (!column.isComputed || !comesBack(column)) continue;
            add(u"AND ");
            addComparisonBefore(comparable(column));
        }
    }

    // Returns the column in a form that can always be compared, for rows that are deleted and inserted again. Texts
    // outside the key are compared character by character. Some databases have types that "=" cannot compare, so
    // columns of these types are compared as texts. Other updates do not do this, so the definition has to exclude such
    // columns from their conditions with updatewhereclause=no.
    UpdateTable::Column comparable(UpdateTable::Column column) const {
        const Database& database = table_.database;
        column.isExact = column.type == ColumnType::text && !column.isKey;
        for (const DeclaredColumn& each : table_.declared())
            if (!each.isComparable && sameName(quotedColumn(database, quotedWith(each.name, u'"')), column.name))
                column.name = column.exactName = database.likeOperand(column.name);
        return column;
    }

    void addComparisonBefore(const UpdateTable::Column& column) {
        const std::optional<Value> unrounded = rows_.unrounded(row_, column.number);
        if (!unrounded) return addComparison(column, rows_.valueBefore(row_, column.number));
        if (isNull(*unrounded) || isLikeItsColumn(column.type, *unrounded)) return addComparison(column, *unrounded);
        add(column.name + u" = ");
        statement_.add(table_.database, unroundedParameter(*unrounded));
        add(u" ");
    }

    void addComparison(const UpdateTable::Column& column, const Value& value) {
        if (isNull(value)) return add(column.name + u" IS NULL ");
        if (!column.isExact) return addEqual(column.name, column, value);
        if (table_.needsIndex && mayBeInIndex(value)) {
            addEqual(column.name, column, value);
            add(u"AND ");
        }
        addEqual(column.exactName, column, value);
    }

    void addEqual(std::u16string_view compared, const UpdateTable::Column& column, const Value& value) {
        add(compared);
        add(u" = ");
        addValue(column, value);
        add(u" ");
    }

    const UpdateTable& table_;
    const RowSet& rows_;
    const RowId row_;
    SqlStatement statement_;
};

// Whether a definition names no update table, because changes are saved only by procedures.
bool namesNoTable(const Text& updateTable) {
    return updateTable.empty() || sameName(updateTable, u"Stored Procedure") || sameName(updateTable, u"Procedure");
}

// Finds out which columns of a select belong to the update table. The name of a column can begin with the name of its
// table, or with the alias of this table. If the select does not name the update table, it must be reading it through a
// view or another select. Then all columns count as columns of the update table.
class UpdatedColumns {
public:
    UpdatedColumns(const VX_TABLE& table, const Database& database)
        : updateTable_(lastName(table.updateTable)),
          isSavedByProcedure_(table.updateMethod && table.updateMethod->type == UpdateMethod::Type::storedProcedure),
          sql_(selectText(table.sql)) {
        if (isSelectNotation(sql_)) sql_ = selectNotationToSql(sql_, database);
        tables_ = selectedTables(sql_);
        if (timesUpdated() == 0) tables_.clear();
    }

    bool has(std::u16string_view databaseName) const {
        const auto parts = nameParts(databaseName);
        if (!parts || parts->size() < 2) return true;
        const std::u16string& owner = parts->end()[-2];
        const auto selected = std::ranges::find_if(tables_, [&](const SelectedTable& table) {
            const auto name = nameParts(table.alias.empty() ? table.name : table.alias);
            return name && sameName(name->back(), owner);
        });
        return selected == tables_.end() || isUpdated(*selected);
    }

    std::vector<int> places(const VX_TABLE& table) const { return placesInSelect(table, sql_); }

    bool isComputed(int place) const {
        const std::u16string_view expression = selectListExpression(sql_, place);
        return !expression.empty() && !nameParts(expression);
    }

    // Whether the select returns this column of the table unchanged as its result column number `place`, counted from
    // 1. False if the select reads the table twice, for example for employees and their managers: the result column may
    // then belong to the manager and not to the employee. If the result column comes from "*" or follows it, the
    // text of the select does not show its origin. Then returns true if the select reads only one table, or if the name
    // of the column contains its table.
    bool hasAsItIs(std::u16string_view databaseName, int place) const {
        const auto name = nameParts(databaseName);
        if (timesUpdated() != 1 || !name || !has(databaseName)) return false;
        const std::u16string_view expression = selectListExpression(sql_, place);
        if (expression.empty()) return tables_.size() == 1 || name->size() > 1;
        const auto selected = nameParts(expression);
        return selected && sameName(selected->back(), name->back()) && has(expression);
    }

    // Whether the texts of a column may differ from those in the table, for example because the select computes them,
    // as in upper(city), or because a procedure saves them.
    bool mayRewrite(int place) const { return tables_.empty() || isSavedByProcedure_ || isComputed(place); }

private:
    bool isUpdated(const SelectedTable& table) const { return sameName(lastName(table.name), updateTable_); }
    std::ptrdiff_t timesUpdated() const {
        return std::ranges::count_if(tables_, [&](const SelectedTable& table) { return isUpdated(table); });
    }

    const std::u16string updateTable_;
    const bool isSavedByProcedure_;
    std::u16string sql_;
    std::vector<SelectedTable> tables_;
};

// How values are written into the text of a statement. literalForColumn suits every column, but some databases then get
// numbers in quotes. Plain numbers are easier to read, so they are used if the database takes them for the column.
class FormOfValues {
public:
    explicit FormOfValues(const UpdateTable& table) : binds_(table.database.bindsParameters()) {
        const DatabaseParameter one = {DatabaseType::number, 1.0};
        if (!binds_ && table.database.literalForColumn(one) != table.database.literal(one))
            declared_ = table.declared();
    }
    SqlStatement::Form of(std::u16string_view databaseName) const {
        if (binds_) return SqlStatement::Form::place;
        const auto parts = nameParts(databaseName);
        const auto isMeant = [&](const DeclaredColumn& each) { return parts && sameName(each.name, parts->back()); };
        const auto found = std::ranges::find_if(declared_, isMeant);
        return found != declared_.end() && found->takesNumbers ? SqlStatement::Form::literal
                                                               : SqlStatement::Form::literalForColumn;
    }

private:
    const bool binds_;
    std::vector<DeclaredColumn> declared_;
};

}  // namespace

DatabaseParameter unroundedParameter(const Value& value) { return databaseValue(typeOfHeld(value), value); }

void failWith(MessageName message) { throw DatabaseError(foundByEngine, vxFormatMessage(message)); }

UpdateTable::UpdateTable(const VX_TABLE& table, Database& ofDatabase)
    : database(ofDatabase),
      name(table.updateTable.empty() ? std::u16string() : ofDatabase.quotedName(table.updateTable)),
      plainName(table.updateTable),
      isNamed(!namesNoTable(plainName)),
      canUpdateInPlace(isNamed || table.updateMethod),
      keys(table.keyColumns),
      needsIndex(keys.empty() && ofDatabase.locksScannedRows()),
      whereClause(table.updateWhere),
      updatesKeyInPlace(table.updateKeyInPlace) {
    const UpdatedColumns updated(table, database);
    const FormOfValues forms(*this);
    const std::vector<int> places = updated.places(table);
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        if (column.compute || column.isDestroyed) continue;
        if (isLargeObject(column.type)) {
            largeObjects.push_back({number, quotedColumn(database, column.databaseName)});
            continue;
        }
        const int place = places[number];
        const bool isOfTable = updated.has(column.databaseName);
        const bool isWritten = column.isUpdatable || column.isKey || column.type == ColumnType::timestamp;
        const bool mayBeExact = column.type == ColumnType::text && !column.isKey;
        const std::u16string columnName = quotedColumn(database, column.databaseName);
        columns.push_back(
            {.number = number,
             .name = columnName,
             .binding = bindingFor(column),
             .type = column.type,
             .isKey = column.isKey,
             .isUpdatable = column.isUpdatable,
             .isIdentity = column.isIdentity,
             .isInWhereClause = column.isInWhereClause && isOfTable,
             .isOfTable = isOfTable,
             .isOnlyRead = !isWritten && updated.hasAsItIs(column.databaseName, place),
             .form = forms.of(column.databaseName),
             .isExact = mayBeExact && !updated.mayRewrite(place),
             .exactName = mayBeExact ? database.exactMatchOperand(columnName, plainName) : std::u16string(),
             .isComputed = updated.isComputed(place)});
        if (column.isIdentity) identity = number;
        if (column.type != ColumnType::timestamp) continue;
        const std::u16string_view full = column.databaseName;
        if (!timestamp || full.substr(0, full.find(u'.')) == table.updateTable.view()) timestamp = number;
    }
}

const UpdateTable::Column* UpdateTable::column(int number) const {
    const auto found = std::ranges::lower_bound(columns, number, {}, &Column::number);
    return found != columns.end() && found->number == number ? &*found : nullptr;
}

const std::vector<DeclaredColumn>& UpdateTable::declared() const {
    if (!declared_) declared_ = database.tableColumns(plainName);
    return *declared_;
}

bool isInserted(const UpdateTable::Column& column) {
    return column.isUpdatable && !column.isIdentity && column.type != ColumnType::timestamp;
}

// Texts that contain a NUL character are not compared if the driver does not accept them. Some web programs leave such
// characters in their texts.
bool isCompared(const UpdateTable& table, const UpdateTable::Column& column, const RowSet& rows, RowId row) {
    if (!isCompared(table.whereClause, column, rows.original(row, column.number).has_value())) return false;
    if (column.isKey || column.type != ColumnType::text || table.database.takesNulCharacters()) return true;
    const Value held = rows.unrounded(row, column.number).value_or(rows.valueBefore(row, column.number));
    const Text* const text = std::get_if<Text>(&held);
    return !text || text->view().find(u'\0') == noPlace;
}

SqlStatement deleteStatement(const UpdateTable& table, const RowSet& rows, RowId row, Compared compared) {
    RowStatement statement(table, rows, row);
    statement.add(u"DELETE FROM ");
    statement.add(table.name);
    statement.addWhere(compared);
    return statement.take();
}

SqlStatement insertStatement(const UpdateTable& table, const RowSet& rows, RowId row) {
    // If values are bound, nulls are sent as well, so that all rows have the same statement. A row that is not new was
    // deleted before, and is now inserted again. Its nulls are always sent, because the database might fill in
    // something else.
    const bool sendsNulls = table.database.bindsParameters() || !rows.marks(row).isNew;
    std::vector<const UpdateTable::Column*> sent;
    for (const UpdateTable::Column& column : table.columns)
        if (isInserted(column) && (sendsNulls || !rows.isNull(row, column.number))) sent.push_back(&column);
    if (sent.empty()) return {};
    RowStatement statement(table, rows, row);
    statement.add(u"INSERT INTO " + table.name + u" ( ");
    for (const UpdateTable::Column* column : sent) {
        if (column != sent.front()) statement.add(u", ");
        statement.add(column->name);
    }
    statement.add(u" ) VALUES ( ");
    for (const UpdateTable::Column* column : sent) {
        if (column != sent.front()) statement.add(u", ");
        statement.addCurrent(*column);
    }
    statement.add(u" )");
    return statement.take();
}

SqlStatement updateStatement(const UpdateTable& table, const RowSet& rows, RowId row) {
    if (!rows.hasOriginals(row)) return {};
    RowStatement statement(table, rows, row);
    statement.add(u"UPDATE " + table.name + u" SET ");
    bool isFirst = true;
    for (const UpdateTable::Column& column : table.columns) {
        if (!column.isUpdatable || column.type == ColumnType::timestamp || !rows.original(row, column.number)) continue;
        if (!std::exchange(isFirst, false)) statement.add(u", ");
        statement.add(column.name + u" = ");
        statement.addCurrent(column);
    }
    if (isFirst) return {};
    statement.addWhere();
    return statement.take();
}

SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows,
                             std::span<const RowId> some) {
    const UpdateTable::Column& key = *table.column(table.keys.front());
    SqlStatement statement;
    for (const int column : columns)
        statement.text += (column == columns.front() ? u"SELECT " : u", ") + table.column(column)->name;
    statement.text += u" FROM " + table.name + u" WHERE " + key.name + u" IN (";
    for (const RowId row : some) {
        if (row != some.front()) statement.text += u", ";
        statement.add(table.database, databaseValue(key.type, rows.value(row, key.number)));
    }
    statement.text += u')';
    return statement;
}

SqlStatement selectStatement(const UpdateTable& table, const std::vector<int>& columns, const RowSet& rows, RowId row,
                             KeyValues keyValues, std::string_view mark) {
    RowStatement statement(table, rows, row);
    statement.add(u"SELECT ");
    for (const int column : columns) {
        if (column != columns.front()) statement.add(u", ");
        statement.add(table.column(column)->name);
    }
    if (!mark.empty()) statement.add(u", " + sqlText(mark));
    statement.add(u" FROM " + table.name);
    statement.addKeys(keyValues);
    SqlStatement select = statement.take();
    select.text.pop_back();  // the space after the last condition
    return select;
}
