// Inserts rows with the initial values of their columns, and deletes rows.
#include "engine/data/arguments.h"
#include "engine/data/column_value.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/shown_rows.h"
#include "engine/model/life.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

bool isTextColumn(const VX_COLUMN_DESC& column) { return column.type == ColumnType::text; }

// A type without a date or time gives null here, and valueOfWord returns that null as a found
// value. So a text column whose initial value is "today" starts as null and not with the word
// itself.
Value today(ColumnType type) {
    const VX_DATETIME now = currentDateTime();
    switch (type) {
        case ColumnType::datetime:
            return now;
        case ColumnType::date:
            return dateOf(now);
        case ColumnType::time:
            return timeOf(now);
        default:
            return {};
    }
}

// The value of a word such as "today" or "empty". std::nullopt for any other text.
std::optional<Value> valueOfWord(std::u16string_view text, const VX_COLUMN_DESC& column) {
    if (isWord(text, "null") || isWord(text, "set to null")) return Value();
    // A text column is filled to its full length: with a length of 5 it gets five spaces. Other
    // types get null.
    if (isWord(text, "spaces") || isWord(text, "fill with spaces"))
        return isTextColumn(column) ? Value(Text(std::u16string(column.length, u' '))) : Value();
    if (isWord(text, "empty") || isWord(text, "set to empty string"))
        return isTextColumn(column) ? Value(Text(u"")) : Value();
    if (isWord(text, "today") || isWord(text, "set to today")) return today(column.type);
    // std::nullopt tells the caller to read the text as an ordinary value. It differs from the
    // null value that the words above can give.
    return {};
}

Value initialValue(const VX_COLUMN_DESC& column) {
    if (!column.initial.given()) return {};
    const std::optional<Value> meant = valueOfWord(column.initial, column);
    return meant ? *meant : valueOfText(column.initial, column);
}

}  // namespace

// Text that cannot be read becomes null, so the result alone does not show whether reading failed.
// Callers that must know use valueReadFrom.
Value valueOfText(std::u16string_view text, const VX_COLUMN_DESC& column) {
    if (auto value = textOrMoment(text, column.type)) return *std::move(value);
    switch (column.type) {
        case ColumnType::decimal: {
            const auto exact = parseDecimal(text, column.decimalPlaces, NumberForm::regional);
            return exact ? Value(*exact) : Value();
        }
        case ColumnType::number:
        case ColumnType::real:
        case ColumnType::wholeNumber:
        case ColumnType::unsignedNumber:
            return valueFitting(leadingNumber(text, NumberForm::regional), column).value_or(Value());
        default:
            return {};
    }
}

// Stricter than valueOfText. In a column of numbers the whole text must be a number and fit the
// column. Empty text skips that test and gives whatever valueOfText makes of it. In a column of
// dates or times, null counts as a failure.
std::optional<Value> valueReadFrom(std::u16string_view text, const VX_COLUMN_DESC& column) {
    const Value value = valueOfText(text, column);
    if (holdsNumbers(column.type) && !text.empty())
        return isNumber(text, NumberForm::regional) && !isNull(value) ? valueFitting(value, column) : std::nullopt;
    return holdsDatesOrTimes(column.type) && isNull(value) ? std::nullopt : std::optional(value);
}

// Tries the words before the ordinary reading, in the same order as initialValue, so that the
// answer matches what a new row would get. Blank text counts as read.
bool isInitialValueRead(const VX_COLUMN_DESC& column) {
    return trimmed(column.initial).empty() || valueOfWord(column.initial, column) ||
           valueReadFrom(column.initial, column);
}

// Tells no window about the row. A caller that shows rows has to go on with placeInsertedRow, as
// vxInsertRow does. In query mode no initial values are stored.
RowId vxMakeInitialRow(VX_INSTANCE& instance, int place) {
    RowSet& rows = *instance.rows.set;
    const RowId inserted = rows.insert(RowBuffer::primary, place);
    for (int column = 1; column <= instance.table->columnCount(); ++column)
        if (!instance.queryMode) rows.store(inserted, column, initialValue(instance.table->column(column)));
    // Marked as new but not as modified, so rowStatus gives isNew although the columns were just
    // filled.
    RowMarks marks;
    marks.isNew = true;
    rows.setMarks(inserted, marks);
    return inserted;
}

int vxInsertRow(VX_INSTANCE& instance, int row, ListsOfFirstRow lists) {
    instance.rows.set->throwIfBusy();
    // Accept the edit before the row count is read and the place is chosen, because both could be
    // out of date afterwards.
    instance.data->edit->acceptEdit(instance);
    checkPinned();
    const int count = instance.rows.set->count();  // only now, because the program may have changed the rows
    // A row outside the range means the end. With 3 rows, 1 stays 1, while -1, 3 and 9 all become
    // 3.
    const int place = row >= 0 && row < count ? row : count;
    vxMakeInitialRow(instance, place);
    return placeInsertedRow(instance, place, lists);
}

// The row must already be in the primary buffer at this place. Returns where it is after the
// windows were told.
int placeInsertedRow(VX_INSTANCE& instance, int place, ListsOfFirstRow lists) {
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    // Remember the row by its id, because its position may change during the notifications below.
    const RowId inserted = rows->rows()[place];
    tellRowsChanged(instance);
    // Lists are filled only if the new row is now the only one.
    if (instance.rows.set->count() == 1 && lists == ListsOfFirstRow::fill) {
        retrieveLists(instance, ListsToRead::empty);
    }
    place = std::max(0, rows->positionOf(inserted, RowBuffer::primary));  // the program may have deleted the row
    instance.data->edit->rowInserted(instance, place);
    checkPinned();
    return place;
}

bool vxDeleteRow(VX_INSTANCE& instance, int row) {
    if (row < 0 || row >= instance.rows.set->count()) return false;
    // This already tells the windows before the row goes and after the rows have changed. The
    // rowDeleted notification below therefore comes last, when the positions are the new ones.
    vxRowDelete(instance, row);
    tellWindows(instance, [](DataEditDelegate& window, VX_INSTANCE& shows) { window.rowDeleted(shows); });
    checkPinned();
    return true;
}
