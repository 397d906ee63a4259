// The rows in a page, and the state that the page sends back. The state contains the rows that had changed on the
// server when the page was made. The server can apply these changes again if the report has been created anew since.
//
//     (htmlvx 0)(17 (Columns 3 '5e…')(DeleteRow ((1 0 '4')) ((3 0 '2')))
//     (ModifyRow 2 ((1 0 '5')) ((3 0 '1.5')) ((3 0 '1')))(p41…)(Seal '0f…'))
//
// The first parentheses contain the name of the client object and the first row of the page. 17 is a random number that
// identifies the page. A value consists of the number of its column, a code, and its text. The code is 1 for null, 2 if
// the text is encrypted because it is a password, and 0 for all other values.
//
// ModifyRow contains the position of a modified row, counted from 0 (here 2), and up to three lists of values: the key
// of the row, the new values, and the values in the database that an update can compare. DeleteRow has only the first
// and the last of these lists. posted/context.h describes the other parts.
#include "engine/data/data.h"
#include "engine/model/column_types.h"
#include "engine/model/web_settings.h"
#include "engine/web/posted/context.h"
#include "engine/web/script/client_model.h"
#include "engine/web/script/values.h"
#include "platform/text/unicode.h"

#include <algorithm>

ClientScript ClientModel::WriteRowCreation(int row) {
    const VX_TABLE& table = *instance_.table;
    const RowSet& rows = *instance_.rows.set;
    if (row < 0 || row >= rows.count()) return {};
    const RowId id = rows.rows()[row];

    Text16 out, key;
    for (const VX_COLUMN_DESC& column : table.columns) {
        if (holdsDatesOrTimes(column.type)) IncludeSection(out, u"DatetimeManagement");
    }
    args_.Reset({.row = row});
    expand(u"RowCreation", out);
    WriteRowValues(key, id);
    out += u'"' + scriptText(key) + (rows.marks(id).isNew ? u"\",2" : u"\",0");
    for (int column = 1; column <= table.columnCount(); ++column) {
        out += u',';
        WriteValueLiteral(out, rows.type(column), isSecret(column) ? Value() : rows.value(id, column));
    }
    out += u");\r\n";
    writeEdits(out, row, id);
    return scriptOf(std::move(out));
}

// Writes what the browser needs to know of a row besides its values: the status if the row has unsaved changes, and the
// values in the database where they differ from those of the row. Expressions can use both. The page also sends these
// values back, so that an update can compare them with the database. For passwords, a hash is written.
void ClientModel::writeEdits(Text16& out, int row, RowId id) const {
    const RowSet& rows = *instance_.rows.set;
    Text16 header(page_.objectName.view());
    header += u".rows[";
    appendNumber(header, row);
    header += u"][0]";
    if (rows.marks(id).modified)
        out += header + (rows.marks(id).isNew ? u".itemStatus = 3;\r\n" : u".itemStatus = 1;\r\n");
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const bool isCompared = std::ranges::find(compared_, column) != compared_.end();
        const bool differs = isSecret(column) || rows.original(id, column) || rows.unrounded(id, column);
        if (!differs || (isSecret(column) && !isCompared) || rows.marks(id).isNew) continue;
        out += header + u".original[";
        appendNumber(out, column);
        out += u"] = ";
        const SeenValue seen = valueSeenIn(id, column);
        WriteValueLiteral(out, seen.type, seen.value);
        out += u";\r\n";
    }
}

bool ClientModel::isSecret(int column) const { return std::ranges::find(secrets_, column) != secrets_.end(); }

std::u16string ClientModel::WriteContext() const {
    Text16 out = u"(" + Text16(page_.objectName.view()) + u' ';
    appendNumber(out, rows_.first);
    out += u")(";
    if (page_.isXhtml) {
        appendNumber(out += u"xml ", page_.session);
        appendNumber(out += u' ', page_.sessionPage);
        out += u' ';
    }
    appendNumber(out, page_.generationId);
    out += u' ';
    if (!page_.switches.disableDataContext && instance_.table) {
        const int columns = instance_.table->columnCount();
        appendNumber(out += u"(Columns ", columns);
        out += u" '" + fingerprintOfColumns(instance_, columns) + u"')";
    }
    if (!page_.switches.disableDataContext) {
        WriteRowStates(out);
        out += u"(p" + instance_.web->page.visitor + u')';
        out += u"(Seal '" + signatureOfState(instance_, out) + u"')";
    }
    out += u')';
    return out;
}

void ClientModel::WriteRowStates(Text16& out) const {
    const RowSet& rows = *instance_.rows.set;
    const WebPage& page = instance_.web->page;
    if (!page.order.empty() && page.order == ownerOfRows(instance_).table->sort.source) {
        WriteTildeEscaped(out += u"(SortString '", page.order);
        out += u"')";
    }
    if (instance_.queryMode) return writeCriteria(out);
    for (const RowId row : rows.rows(RowBuffer::deleted)) {
        if (rows.marks(row).isNew) continue;  // normally the row is not in the database
        out += u"(DeleteRow ";
        WriteRowValues(out, row);
        writeValuesBefore(out, row);
        out += u')';
    }
    for (int position = 0; const RowId row : rows.rows()) {
        const RowMarks marks = rows.marks(row);
        if (marks.updated) {
        } else if (marks.isNew) {
            writeInsertedRow(out, position, row);
        } else if (marks.modified) {
            writeChangedRow(out, position, row);
        }
        ++position;
    }
}

// Writes the conditions of query mode. Their rows have no keys, so they are found by their positions.
void ClientModel::writeCriteria(Text16& out) const {
    const RowSet& rows = *instance_.rows.set;
    for (int position = 0; const RowId row : rows.rows()) {
        Text16 items;
        for (int column = 1; column <= rows.columnCount(); ++column)
            if (const Value value = rows.value(row, column); !isNull(value) && !isSecret(column))
                WriteStateValue(items, column, rows.type(column), value);
        if (!items.empty()) {
            appendNumber(out += u"(ModifyRow ", position);
            out += u" () (" + items + u"))";
        }
        ++position;
    }
}

// Writes the key of a row. If the key of a stored row has changed, writes the old one, which the database still has.
void ClientModel::WriteRowValues(Text16& out, RowId row) const {
    const RowSet& rows = *instance_.rows.set;
    out += u'(';
    for (const int column : instance_.table->keyColumns)
        if (!instance_.queryMode && !isSecret(column))
            WriteStateValue(out, column, rows.type(column), rows.valueBefore(row, column));
    out += u')';
}

void ClientModel::writeInsertedRow(Text16& out, int position, RowId row) const {
    const RowSet& rows = *instance_.rows.set;
    bool hasValue = false;
    out += u"(InsertRow ";
    appendNumber(out, position);
    out += u" (";
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const Value value = rows.value(row, column);
        hasValue |= !isNull(value);
        writeItem(out, column, value);
    }
    out += u"))";
    if (!hasValue || rows.marks(row).modified) return;
    // The row has only its initial values. Setting them again must not count as a change.
    out += u"(UnModifyRow ";
    appendNumber(out, position);
    out += u" )";
}

void ClientModel::writeChangedRow(Text16& out, int position, RowId row) const {
    const RowSet& rows = *instance_.rows.set;
    out += u"(ModifyRow ";
    appendNumber(out, position);
    out += u' ';
    WriteRowValues(out, row);
    out += u" (";
    for (int column = 1; column <= rows.columnCount(); ++column)
        if (rows.original(row, column)) writeItem(out, column, rows.value(row, column));
    out += u')';
    writeValuesBefore(out, row);
    out += u')';
}

// Writes a value into the state that the page sends back. Passwords are encrypted, because nobody may read them in the
// page. They can't be left out: if the user has changed a password, the server needs the new one from the page.
void ClientModel::writeItem(Text16& out, int column, const Value& value) const {
    const ColumnType type = instance_.rows.set->type(column);
    if (isSecret(column) && !isNull(value))
        WriteStateValue(out, column, type, value, contextKey());
    else
        WriteStateValue(out, column, type, value);
}

SeenValue ClientModel::valueSeenIn(RowId row, int column) const {
    return valueSeen(ownerOfRows(instance_), row, column, isSecret(column));
}

void ClientModel::writeValuesBefore(Text16& out, RowId row) const {
    if (compared_.empty()) return;
    out += u" (";
    for (const int column : compared_) {
        const SeenValue seen = valueSeenIn(row, column);
        WriteStateValue(out, column, seen.type, seen.value);
    }
    out += u')';
}
