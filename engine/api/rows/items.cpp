// Exported functions that read and change items.
#include "engine/api/rows/items.h"

#include "engine/expr/node.h"
#include "orvex/items.h"

#include "engine/api/functions.h"
#include "engine/data/column_value.h"
#include "engine/data/target.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compile.h"
#include "engine/expr/symbols.h"
#include "engine/expr/value_text.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <cmath>

namespace {

// Visits the objects and fields to the end instead of stopping at a match, so if two fields had
// the same number, the later one would be returned.
VX_GOB_COMPUTE* fieldOf(VX_INSTANCE& instance, int number) {
    VX_GOB_COMPUTE* found = nullptr;
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        auto* field = as<VX_GOB_COMPUTE>(&object);
        if (field && field->number == number) found = field;
    });
    return found;
}

// A computed field has no column in the table, so its type is worked out from its expression each
// time it is asked for.
ColumnType typeOfField(const VX_GOB_COMPUTE& field) { return columnTypeOf(vxExprResultType(field.expression.get())); }

// The result of reading an item: its value and type, or the reason why there is none.
struct Item {
    // With isNull the type is still filled in, which lets readAs() complain about a wrong type
    // even if the item is empty.
    Status status = Status::ok;
    ColumnType type = ColumnType::unknown;
    Value value;
    // Set only by readField(). Null therefore means an ordinary column, and itemText() and
    // getLength() choose their way of working by it.
    VX_GOB_COMPUTE* field = nullptr;
};

// The place as the program gave it: rows count from 1, and columns from firstComputedField upwards
// mean computed fields. Nothing here is checked yet; readItem() does that before the numbers are
// used.
struct ItemPlace {
    int row, column, buffer;
    bool original;
};

// Expressions are evaluated with rows counted from 0, so row 1 of the program becomes 0 here. The
// buffer is cast without a test, so callers have to pass a place that readItem() has already
// checked.
VX_EVAL_CONTEXT contextOf(VX_INSTANCE& instance, const ItemPlace& place) {
    VX_EVAL_CONTEXT context(instance, place.row - 1);
    context.buffer = static_cast<RowBuffer>(place.buffer);
    return context;
}

// Reads a computed field by evaluating its expression for the row. readItem() calls this after it
// has checked the buffer and the row, and this function relies on that. The original flag has no
// influence: the value is calculated in the same way with or without it.
Item readField(VX_INSTANCE& instance, const ItemPlace& place) {
    VX_GOB_COMPUTE* field = fieldOf(instance, place.column);
    if (!field || typeOfField(*field) == ColumnType::unknown) return {.status = Status::badColumn};
    VX_EVAL_CONTEXT context = contextOf(instance, place);
    Value value = evalExactValue(field->expression, context);
    // Has to be determined before the value is moved into the result.
    const Status status = isNull(value) ? Status::isNull : Status::ok;
    return {status, typeOfField(*field), std::move(value), field};
}

// The common way to read an item, whether stored or computed. The checks run in the order buffer,
// row, column, so a place whose row and column are both wrong is reported as badRow. A null value
// is not a failure here: it comes back with its type and the status isNull.
Item readItem(VX_INSTANCE& instance, const ItemPlace& place) {
    if (!isBuffer(place.buffer)) return {.status = Status::badArgument};
    const auto buffer = static_cast<RowBuffer>(place.buffer);
    // Has to happen before the rows are counted and looked up, so that the row number is applied
    // to the current order.
    if (place.buffer == 0) bringPlacesUpToDate(instance);
    const RowSet& rows = *instance.rows.set;
    if (place.row < 1 || place.row > rows.count(buffer)) return {.status = Status::badRow};
    if (place.column >= firstComputedField) return readField(instance, place);
    if (!instance.table->hasColumn(place.column)) return {.status = Status::badColumn};
    // The row number leads to a RowId, and values are read by that id. Row 1 is the element at
    // index 0; the check above keeps the index inside the list.
    const RowId row = rows.rows(buffer)[place.row - 1];
    Value value = place.original ? rows.valueBefore(row, place.column) : rows.value(row, place.column);
    const Status status = isNull(value) ? Status::isNull : Status::ok;
    return {status, instance.table->column(place.column).type, std::move(value)};
}

// Reads an item for a function that returns one type of value. If the row or column does not exist, the result says so,
// and not that the type is wrong.
template <class Give>
Status readAs(VX_INSTANCE& addressed, const ItemPlace& place, bool (*fits)(ColumnType), Give give) {
    // Statuses other than ok and isNull go straight back. Then the type is tested, so a null item
    // of the wrong type gives wrongType, not isNull. Give runs only for an item that has a value,
    // which means that for isNull the caller's output is left as it was unless the caller sets it.
    return onData(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) {
        const Item item = readItem(instance, place);
        if (item.status != Status::ok && item.status != Status::isNull) return item.status;
        if (!fits(item.type)) return Status::wrongType;
        if (item.status == Status::ok) give(instance, item);
        return item.status;
    });
}

// Stored values become the text used for editing. Computed fields go through their display text
// instead, which needs the row a second time, hence the place.
Text itemText(VX_INSTANCE& instance, const Item& item, const ItemPlace& place) {
    if (!item.field) return vxValueToEditText(item.value, item.type);
    // Not used by name, but it has to stay alive until the display text has been made.
    const EvaluationRow ofFormat(instance, place.row - 1);
    VX_EVAL_CONTEXT context = contextOf(instance, place);
    return vxComputeDisplayText(*item.field, context).text;
}

bool hasText(ColumnType type) { return !isLargeObject(type); }

// The size counts characters, not bytes. For computed fields the last place is kept for the zero:
// with a size of 5 and a text of 8 characters, the zero goes to index 4 and 4 characters remain.
Status getString(VX_INSTANCE& addressed, int row, int column, char16_t* text, int size, int buffer, int original) {
    if (!text || size < 1) return Status::badArgument;
    const ItemPlace place{row, column, buffer, original != 0};
    const Status status = readAs(addressed, place, hasText, [&](VX_INSTANCE& instance, const Item& item) {
        const Text value = itemText(instance, item, place);
        giveText(value, text, size);
        // A text that fills the whole buffer has no zero at its end, except for computed fields.
        if (item.field) text[std::min(size - 1, static_cast<int>(value.size()))] = 0;
    });
    // The lambda above does not run for a null item, so the empty text is written here. After
    // other failures the buffer keeps its contents.
    if (status == Status::isNull) *text = 0;
    return status;
}

Status getDecimal(VX_INSTANCE& addressed, int row, int column, VX_DECIMAL* value, int buffer, int original) {
    if (!value) return Status::badArgument;
    return readAs(addressed, {row, column, buffer, original != 0}, holdsNumbers, [&](VX_INSTANCE&, const Item& item) {
        // The value of a numeric item is either a decimal or a double. A decimal is copied without
        // loss. A double is converted, and if that does not succeed, the program gets a default
        // VX_DECIMAL.
        const VX_DECIMAL* exact = std::get_if<VX_DECIMAL>(&item.value);
        *value = exact ? *exact : makeDecimal(std::get<double>(item.value), keepScale).value_or(VX_DECIMAL{});
    });
}

// For a null item the status is isNull and *value is not touched, so a program has to look at the
// result before it uses the date.
Status getDateTime(VX_INSTANCE& addressed, int row, int column, VX_DATETIME* value, int buffer, int original) {
    if (!value) return Status::badArgument;
    return readAs(addressed, {row, column, buffer, original != 0}, holdsDatesOrTimes,
                  [&](VX_INSTANCE&, const Item& item) { *value = std::get<VX_DATETIME>(item.value); });
}

// Accepts items of every type, since each kind of item has its own idea of length. A null item has
// none and gives isNull.
Expected<int> getLength(VX_INSTANCE& addressed, int row, int column, int buffer, int original) {
    Expected<int> length = 0;
    const Status status = readAs(
        addressed, {row, column, buffer, original != 0}, [](ColumnType) { return true; },
        [&](VX_INSTANCE& instance, const Item& item) {
            // For a computed field the length is derived from its expression and not from the
            // current value. A text counts its characters, so "abc" gives 3. Other types give the
            // size of their values, and a type without a fixed size, for which sizeOfValues() is
            // 0, gives badColumn.
            if (item.field)
                length = vxExprDisplayLength(symbolsOf(instance), item.field->expression->tree.get());
            else if (holdsTexts(item.type) && std::holds_alternative<Text>(item.value))
                length = static_cast<int>(std::get<Text>(item.value).size());
            else
                length = sizeOfValues(item.type) ? Expected(sizeOfValues(item.type)) : Status::badColumn;
        });
    // Even if reading succeeded, length can itself hold the status badColumn from the lambda.
    return status == Status::ok ? length : status;
}

// Needs no row, because the type belongs to the column or to the expression of the field. A
// computed field whose expression has no known type is treated like a column that does not exist.
Expected<int> getType(VX_INSTANCE& instance, int column) {
    if (column >= firstComputedField) {
        const VX_GOB_COMPUTE* field = fieldOf(instance, column);
        const ColumnType type = field ? typeOfField(*field) : ColumnType::unknown;
        return type == ColumnType::unknown ? Status::badColumn : Expected(int(type));
    }
    return instance.table->hasColumn(column) ? Expected(int(instance.table->column(column).type)) : Status::badColumn;
}

// Functions that change items. They write into the report that owns the rows, and convert numbers, dates and times to
// what the column can hold.

Status write(VX_INSTANCE& addressed, int row, int column, bool (*fits)(ColumnType), const Value& value) {
    // The common end of the functions that set values. Column and type are checked before the row,
    // so a wrong type is reported even if the row is wrong too. Computed fields cannot be written,
    // because their numbers are looked up among the columns of the table.
    return onData(addressed, Target::Rows::ofOwner, Status::badArgument, [&](VX_INSTANCE& instance) {
        if (!instance.table->hasColumn(column)) return Status::badColumn;
        if (!fits(instance.table->column(column).type)) return Status::wrongType;
        bringPlacesUpToDate(instance);
        if (row < 1 || row > instance.rows.set->count()) return Status::badRow;
        // The value is adapted to the column before anything is stored. If it cannot be made to
        // fit, the item keeps its old value and the program gets badArgument.
        const auto fitting = valueFitting(value, instance.table->column(column));
        if (!fitting) return Status::badArgument;
        vxRowSetItemValue(instance, row - 1, column, *fitting);
        return Status::ok;
    });
}

// A null pointer sets the item to null, while an empty string is passed on as a text. The type of
// the column is checked in both cases.
Status setString(VX_INSTANCE& instance, int row, int column, const char16_t* text) {
    return write(instance, row, column, holdsTexts, text ? Value(Text(text)) : Value());
}

template <class Number>
Status setNumber(VX_INSTANCE& instance, int row, int column, const Number* value) {
    if (!value || !instance.table->hasColumn(column)) return write(instance, row, column, holdsNumbers, Value());
    Value number;
    // Decimals are passed on exactly. The other types go through double, which can represent every
    // 32-bit integer and every float without rounding.
    if constexpr (std::is_same_v<Number, VX_DECIMAL>)
        number = *value;
    else
        number = static_cast<double>(*value);
    return write(instance, row, column, holdsNumbers, number);
}

Status setDateTime(VX_INSTANCE& instance, int row, int column, const VX_DATETIME* value) {
    return write(instance, row, column, holdsDatesOrTimes, value ? Value(*value) : Value());
}

// Status

Status checkPlace(VX_INSTANCE& instance, int row, int column, int buffer) {
    // Column 0 stands for the row as a whole, which is why it passes without being a column of the
    // table.
    if (!isBuffer(buffer)) return Status::badArgument;
    if (row < 1 || row > instance.rows.set->count(static_cast<RowBuffer>(buffer))) return Status::badRow;
    return column == 0 || instance.table->hasColumn(column) ? Status::ok : Status::badColumn;
}

// Does not check its arguments: checkPlace() has to have accepted the same row and buffer before.
RowId rowIn(VX_INSTANCE& instance, int row, int buffer) {
    return instance.rows.set->rows(static_cast<RowBuffer>(buffer))[row - 1];
}

Expected<int> getStatus(VX_INSTANCE& addressed, int row, int column, int buffer) {
    return onData(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) -> Expected<int> {
        if (const Status place = checkPlace(instance, row, column, buffer); place != Status::ok) return place;
        const RowSet& rows = *instance.rows.set;
        const RowId id = rowIn(instance, row, buffer);
        // The meaning of the result depends on the column: for column 0 it is the status of the
        // row, otherwise 1 for a modified item and 0 for an unmodified one.
        return column == 0 ? int(rowStatus(rows, id)) : int{isItemModified(rows, id, column)};
    });
}

Status setStatus(VX_INSTANCE& addressed, int row, int column, int buffer, int status) {
    return onData(addressed, Target::Rows::ofOwner, Status::badArgument, [&](VX_INSTANCE& instance) {
        if (const Status place = checkPlace(instance, row, column, buffer); place != Status::ok) return place;
        // A row accepts 0 to 3, an item just 0 or 1. The test has to come before the cast to
        // ItemStatus, which would take other numbers as well.
        if (status < 0 || status > (column == 0 ? 3 : 1)) return Status::badArgument;
        RowSet& rows = *instance.rows.set;
        if (column == 0)
            setRowStatus(rows, rowIn(instance, row, buffer), static_cast<ItemStatus>(status));
        else
            setItemModified(rows, rowIn(instance, row, buffer), column, status == 1);
        tellStatusChanged(instance);
        return Status::ok;
    });
}

// Finds the first modified row behind the given one, so a program can begin with 0 and pass each
// result back in until it gets 0.
Expected<int> nextModifiedRow(VX_INSTANCE& addressed, int row, int buffer) {
    return onData(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) -> Expected<int> {
        if (row < 0 || !isBuffer(buffer) || showsCriteria(instance)) return Status::badArgument;
        const RowSet& rows = *instance.rows.set;
        const auto ids = rows.rows(static_cast<RowBuffer>(buffer));
        // The number of the given row is also the index of the row after it. For row 2 the search
        // starts at index 2, the third row, and returns 3 if that one is modified. If row is at or
        // beyond the end, the loop does not run.
        for (std::size_t next = static_cast<std::size_t>(row); next < ids.size(); ++next)
            if (rows.marks(ids[next]).modified) return static_cast<int>(next + 1);
        return 0;
    });
}

}  // namespace

// Stands outside the unnamed namespace because items.h declares it for other parts of the engine.
// It uses readAs() like the functions above, so for a null item *value is not set.
Status vxItemGetDouble(VX_INSTANCE& addressed, int row, int column, double* value, int buffer, int original) {
    if (!value) return Status::badArgument;
    return readAs(addressed, {row, column, buffer, original != 0}, holdsNumbers,
                  [&](VX_INSTANCE&, const Item& item) { *value = numberIn(item.value); });
}

// vxGetItemStringLong and vxGetItemLengthLong share their functions with the shorter names, so a
// change to getString() or getLength() affects both. The functions that set numbers all lead to
// setNumber(), where the type of the pointer selects the conversion.
ORVEX_FUNCTION(int, vxGetItemString, 0, getString,
               (int row, int column, char16_t* text, int size, int buffer, int original),
               (row, column, text, size, buffer, original))
ORVEX_FUNCTION(int, vxGetItemStringLong, 0, getString,
               (int row, int column, char16_t* text, int size, int buffer, int original),
               (row, column, text, size, buffer, original))
ORVEX_FUNCTION(int, vxGetItemDouble, 0, vxItemGetDouble, (int row, int column, double* value, int buffer, int original),
               (row, column, value, buffer, original))
ORVEX_FUNCTION(int, vxGetItemDecimal, 0, getDecimal, (int row, int column, VX_DECIMAL* value, int buffer, int original),
               (row, column, value, buffer, original))
ORVEX_FUNCTION(int, vxGetItemDateTime, 0, getDateTime,
               (int row, int column, VX_DATETIME* value, int buffer, int original),
               (row, column, value, buffer, original))
ORVEX_FUNCTION(int, vxGetItemLength, 0, getLength, (int row, int column, int buffer, int original),
               (row, column, buffer, original))
ORVEX_FUNCTION(int, vxGetItemLengthLong, 0, getLength, (int row, int column, int buffer, int original),
               (row, column, buffer, original))
ORVEX_FUNCTION(int, vxGetItemType, 0, getType, (int column), (column))
ORVEX_FUNCTION(int, vxSetItemString, 0, setString, (int row, int column, const char16_t* text), (row, column, text))
ORVEX_FUNCTION(int, vxSetItemDouble, 0, setNumber, (int row, int column, const double* value), (row, column, value))
ORVEX_FUNCTION(int, vxSetItemDecimal, 0, setNumber, (int row, int column, const VX_DECIMAL* value),
               (row, column, value))
ORVEX_FUNCTION(int, vxSetItemLong, 0, setNumber, (int row, int column, const std::int32_t* value), (row, column, value))
ORVEX_FUNCTION(int, vxSetItemULong, 0, setNumber, (int row, int column, const std::uint32_t* value),
               (row, column, value))
ORVEX_FUNCTION(int, vxSetItemReal, 0, setNumber, (int row, int column, const float* value), (row, column, value))
ORVEX_FUNCTION(int, vxSetItemDateTime, 0, setDateTime, (int row, int column, const VX_DATETIME* value),
               (row, column, value))
ORVEX_FUNCTION(int, vxGetItemStatus, 0, getStatus, (int row, int column, int buffer), (row, column, buffer))
ORVEX_FUNCTION(int, vxSetItemStatus, 0, setStatus, (int row, int column, int buffer, int status),
               (row, column, buffer, status))
ORVEX_FUNCTION(int, vxGetNextModifiedRow, 0, nextModifiedRow, (int row, int buffer), (row, buffer))
