// Retrieves a single row again.
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"
#include "engine/data/query/query_mode.h"
#include "engine/messages/messages.h"
#include "engine/rows/remembered_row.h"

namespace {

// Pairs columns and results by position: the first number in `columns` belongs to the first
// described result, and so on.
bool suits(const UpdateTable& table, const std::vector<int>& columns, const std::vector<ResultColumn>& described) {
    std::size_t result = 0;
    for (const int column : columns)
        if (!canFetchAs(described.at(result++), table.column(column)->binding.type)) return false;
    return true;
}

// Returns the columns that updates write, and timestamps. Also returns the columns with `isOnlyRead`, unless one of
// them cannot be retrieved, for example because the table does not have it.
std::vector<int> columnsToRead(const UpdateTable& table, Database& database, const RowSet& rows, RowId row) {
    std::vector<int> all, written;
    for (const UpdateTable::Column& column : table.columns) {
        const bool isWritten = column.isUpdatable || column.type == ColumnType::timestamp;
        if (isWritten) written.push_back(column.number);
        if (isWritten || column.isOnlyRead) all.push_back(column.number);
    }
    // Equal sizes mean that no column is only read. Then there is nothing to try out, and the
    // database is not asked.
    if (all.size() == written.size()) return all;
    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        DatabaseRequest request(database);
        // The statement is only prepared and described here, not executed, which is enough to
        // learn whether the columns exist and have suitable types.
        request.prepare(selectStatement(table, all, rows, row, KeyValues::before).text);
        // A failure is an expected answer to this trial. What the database had noted as its last
        // failure is put back, so that the trial leaves no trace there.
        if (suits(table, all, request.describe())) return all;
    } catch (const DatabaseError&) { database.noteFailure(failureBefore); }
    return written;
}

// Stores the values of a row that an update with `keepsMarks` has sent. The row continues to wait for
// vxResetUpdateFlags(). Returns false if the row is not waiting.
bool showSentRow(RowSet& rows, RowId row, const std::vector<int>& columns, const RowBlock& values) {
    // Puts the unrounded values at the index of their column in `columns`, from 0. Items without
    // one stay std::nullopt.
    std::vector<std::optional<Value>> unrounded(columns.size());
    for (const RowBlock::Unrounded& item : values.unrounded) unrounded[item.column] = columnValue(item.value);
    for (int number = 0; const int column : columns) {
        if (!rows.sent || !rows.sent->show(row, column, columnValue(values.value(number, 0)), unrounded[number]))
            return false;
        ++number;
    }
    return true;
}

void vxReselectApplyRow(RowSet& rows, RowId row, const std::vector<int>& columns, const RowBlock& values) {
    // A row that is still waiting after an update is finished here. Its marks and originals must
    // stay, because vxResetUpdateFlags() has yet to deal with them.
    if (showSentRow(rows, row, columns, values)) return;
    int number = 0;
    rows.dropOriginals(row);
    // Clears the unrounded value of every column that was read, so that none is left over from the
    // old value. The loop after it sets those that the database has sent.
    for (const int column : columns) {
        rows.store(row, column, columnValue(values.value(number++, 0)));
        rows.setUnrounded(row, column, {});
    }
    for (const RowBlock::Unrounded& item : values.unrounded)
        rows.setUnrounded(row, columns[item.column], columnValue(item.value));
    RowMarks marks = rows.marks(row);
    marks.modified = false;
    rows.setMarks(row, marks);
}

void tellReselectFailed(VX_INSTANCE& owner, const DatabaseFailure& failure) {
    tellFailure(owner, owner, failure, MessageName::databaseError);
    // The program can read the error of this report only during the event. Afterwards the caller
    // learns of the failure from the status.
    retrieveState(owner).error = {};
}

// `place` counts from 0. `select` belongs to the caller, which needs the statement for its message
// if a DatabaseError leaves this function.
Expected<int> reselect(VX_INSTANCE& owner, int place, SqlStatement& select) {
    const std::shared_ptr<Database> database = vxDbOpenRequest(owner);
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    // Checked after the connection is opened, because that can send an event in which the program
    // removes rows.
    if (!database || place < 0 || place >= rows->count()) return Status::failed;
    const RowId row = rows->rows()[place];
    const RememberedRow known(rows, row);

    const UpdateTable table(*owner.table, *database);
    std::vector<int> columns = columnsToRead(table, *database, *rows, row);
    select = selectStatement(table, columns, *rows, row, KeyValues::before);
    const int answer =
        previewStatement(owner, select, RequestKind::reselect, StatementKind::select, {RowBuffer::primary, place + 1});

    DatabaseRequest request(*database);
    request.prepare(select.text);
    // The program may have replaced the statement during the preview, so the results are compared
    // again before they are bound to the types of the columns.
    if (!suits(table, columns, request.describe())) {
        tellReselectFailed(owner, {0, vxFormatMessage(MessageName::columnsDoNotMatch), Text(select.text), {}});
        return Status::failed;
    }
    std::vector<ResultBinding> bindings;
    for (const int column : columns) bindings.push_back(table.column(column)->binding);
    request.bindResults(bindings);
    request.execute(select.values);
    RowBlock values;
    // Nothing has been stored up to here. If executing or fetching throws, the row keeps its
    // values and marks.
    if (!request.fetch(values, 1)) failWith(MessageName::rowChangedForReselect);

    // The program may have removed the row in an event.
    if (known.positionIn(*owner.rows.set) < 0) return answer;
    vxReselectApplyRow(*rows, row, columns, values);
    LargeObjectColumns(owner, *database).fetch(row);
    // Large objects are fetched separately, and their columns may not be in the list. They are
    // added so that the loop below refreshes them too.
    for (int column = 1; column <= rows->columnCount(); ++column)
        if (rows->largeObject(row, column)) columns.push_back(column);
    for (const int column : columns) {
        // Looked up again for each column, because a refresh can sort groups or run code of the
        // program. If the row has left the primary buffer, the remaining columns are skipped.
        const int there = rows->positionOf(row, RowBuffer::primary);
        if (there >= 0) vxItemChangedRefresh(owner, there, column);
    }
    return answer;
}

}  // namespace

// Works on the owner of the rows, so it makes no difference which of the reports that share them
// is passed. A DatabaseError is reported together with the statement. Other exceptions are left to
// recover(), whose fallback is Status::failed.
Expected<int> vxReselectRowImpl(VX_INSTANCE& instance, int row) {
    return recover(Expected<int>(Status::failed), [&]() -> Expected<int> {
        VX_INSTANCE& owner = ownerOfRows(instance);
        const DatabaseWork work(owner);
        const DataRows data(owner);
        const bool canReselect =
            owner.table->dataSource == VX_TABLE::DataSource::select && !owner.table->updateTable.empty();
        // Without an event or a message, this refuses a call during other database work of the
        // owner, a report without a select or an update table, and a row outside 0 to count() - 1.
        if (!work || !canReselect || row < 0 || row >= owner.rows.set->count()) return Status::failed;
        SqlStatement select;
        try {
            return reselect(owner, row, select);
        } catch (const DatabaseError& error) {
            tellReselectFailed(
                owner,
                {error.code(), vxFormatMessage(MessageName::selectError, {error.text()}), Text(select.text), {}});
            return Status::failed;
        }
    });
}
