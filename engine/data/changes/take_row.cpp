#include "engine/data/changes/take_row.h"

#include "engine/data/changes/form.h"

namespace {

void setContent(RowSet& rows, RowId row, int column, std::span<const std::byte> content) {
    const LargeObject* before = rows.largeObject(row, column);
    if (before && before->content.holds(content)) return;
    rows.editLargeObject(row, column, {LargeBytes(content), before ? before->background : LargeBytes()});
}

void takeAway(RowSet& rows, RowId row, int column) {
    const LargeObject* before = rows.largeObject(row, column);
    if (before && !before->content.given() && rows.original(row, column)) return;
    rows.editLargeObject(row, column, {{}, before ? before->background : LargeBytes()});
}

// Notes which content the database has for a large object. Nothing changes if the same bytes are known already, because
// a copy of them would count as another content (see LargeBytes).
void takeContentBefore(RowSet& rows, RowId row, int column, const LargeBytes& content) {
    const LargeObject* object = rows.largeObject(row, column);
    const bool isKnown = object && object->inDatabase && object->inDatabase->given() == content.given() &&
                         (!content.given() || object->inDatabase->holds(content.read()));
    if (!isKnown) rows.setInDatabase(row, column, content);
}

void giveUpChange(RowSet& rows, RowId row, int column) {
    const std::optional<Value> before = rows.original(row, column), held = rows.unrounded(row, column);
    if (!before) return;
    const LargeObject* object = rows.largeObject(row, column);
    if (object && object->inDatabase)
        rows.storeLargeObject(row, column, {*object->inDatabase, object->background, object->inDatabase});
    rows.store(row, column, *before);
    rows.setOriginal(row, column, {});  // also discards the unrounded value
    rows.setUnrounded(row, column, held);
}

// Handles a row that has arrived without a large object for this column. If the row is new in the other report, removes
// the object that this report has. If the row was changed there, undoes a change of the object in this report.
void takeNoObject(RowSet& rows, RowId row, int column, RowMarks there) {
    const LargeObject* before = rows.largeObject(row, column);
    if (there.isNew && before && before->content.given()) takeAway(rows, row, column);
    if (!there.isNew && there.modified) giveUpChange(rows, row, column);
}

void takeObject(RowSet& rows, RowId row, int column, const IncomingItem& item, RowMarks there) {
    if (item.content)
        setContent(rows, row, column, *item.content);
    else if (item.isTakenAway)
        takeAway(rows, row, column);
    else
        takeNoObject(rows, row, column, there);
    if (item.isUnchanged) {
        rows.setOriginal(row, column, {});
        rows.setInDatabase(row, column, rows.largeObject(row, column)->content);
    } else if (item.contentBefore) {
        takeContentBefore(rows, row, column, *item.contentBefore);
    }
}

void takeValue(RowSet& rows, RowId row, int column, const IncomingItem& item) {
    if (item.original) {
        rows.store(row, column, *item.original);  // converts it for this column
        rows.setOriginal(row, column, rows.value(row, column));
    } else if (rows.hasOriginals(row)) {
        rows.setOriginal(row, column, {});
    }
    rows.store(row, column, item.value);
    rows.setUnrounded(row, column, item.held);
}

// Notes that the database has the large objects that were changed in this row. The next update expects to find them
// there.
void noteObjects(RowSet& rows, RowId row) {
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const LargeObject* object = rows.largeObject(row, column);
        if (object && (rows.marks(row).isNew || rows.original(row, column)))
            rows.setInDatabase(row, column, object->content);
    }
}

}  // namespace

void fillRow(RowSet& rows, RowId row, const IncomingRow& incoming) {
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const IncomingItem& item = incoming.items[column - 1];
        if (changes_form::travels(rows.type(column)))
            takeValue(rows, row, column, item);
        else if (rows.type(column) != ColumnType::timestamp)
            takeObject(rows, row, column, item, incoming.marks);
        else if (item.held)
            rows.store(row, column, *item.held);
    }
    if (!incoming.marks.isNew && !incoming.marks.modified) markStored(rows, row);
    rows.setMarks(row, incoming.marks);
}

void markStored(RowSet& rows, RowId row) {
    noteObjects(rows, row);
    rows.dropOriginals(row);
    rows.setMarks(row, {});
}

void giveUpChanges(RowSet& rows, RowId row) {
    for (int column = 1; column <= rows.columnCount(); ++column) giveUpChange(rows, row, column);
    rows.setMarks(row, {});
}
