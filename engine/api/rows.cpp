// The operations on rows.
#include "orvex/rows.h"
#include "engine/api/functions.h"
#include "engine/api/target.h"
#include "engine/expr/symbols.h"

#include <algorithm>

namespace {

using enum Target::Rows;

// The counting functions look at the rows of the report itself (own), while those that insert,
// delete, sort or filter ask for the rows of the owner (ofOwner).
int count(VX_INSTANCE& instance, RowBuffer buffer) {
    return onRows(instance, own, 0, [&](VX_INSTANCE& target) { return target.rows.set->count(buffer); });
}
int rowCount(VX_INSTANCE& instance) { return count(instance, RowBuffer::primary); }
int filteredCount(VX_INSTANCE& instance) { return count(instance, RowBuffer::filtered); }
int deletedCount(VX_INSTANCE& instance) { return count(instance, RowBuffer::deleted); }

int modifiedCount(VX_INSTANCE& instance) {
    return onRows(instance, own, 0, [](VX_INSTANCE& target) {
        const RowSet& rows = *target.rows.set;
        int modified = 0;
        // Rows in the deleted buffer are left out, even if they were modified before. Rows hidden
        // by the filter do count.
        for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered})
            for (const RowId row : rows.rows(buffer)) modified += int{rows.marks(row).modified};
        return modified;
    });
}

bool isCrosstab(const VX_INSTANCE& instance) { return instance.processing == Processing::crosstab; }

int insertRow(VX_INSTANCE& instance, int row, int noDropDowns) {
    // Rows cannot be inserted into or deleted from a crosstab. The program sees this as 0, the
    // same answer as when there are no rows to work on.
    if (isCrosstab(instance)) return 0;
    return onRows(instance, ofOwner, 0, [&](VX_INSTANCE& target) {
        return vxInsertRow(target, row, noDropDowns ? ListsOfFirstRow::leave : ListsOfFirstRow::fill);
    });
}

int deleteRow(VX_INSTANCE& instance, int row) {
    if (isCrosstab(instance)) return 0;
    // Row 0 stands for the current row. It is read from the report that was called, before
    // onRows() chooses the target, so it is the current row of this report even if the rows belong
    // to another.
    const int chosen = row == 0 ? exprState(instance).edit->currentRow(instance) : row;
    return onRows(instance, ofOwner, 0, [&](VX_INSTANCE& target) { return vxDeleteRow(target, chosen); });
}

int reset(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, 0, [](VX_INSTANCE& target) { return vxResetRows(target); });
}

// A string view must not be made from a null pointer, so null becomes an empty text here.
std::u16string_view given(const char16_t* text) { return text ? std::u16string_view(text) : std::u16string_view(); }

int setSort(VX_INSTANCE& instance, const char16_t* specification) {
    return onRows(instance, ofOwner, 0, [&](VX_INSTANCE& target) { return vxSetSort(target, given(specification)); });
}
int sort(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, 0, [](VX_INSTANCE& target) { return vxSortRowsCommand(target); });
}
int setFilter(VX_INSTANCE& instance, const char16_t* expression) {
    return onRows(instance, ofOwner, 0,
                  [&](VX_INSTANCE& target) { return vxSetFilterExpr(target, given(expression)); });
}
int filter(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, 0, [](VX_INSTANCE& target) { return vxApplyFilter(target, PendingEdit::accept); });
}

int isSelected(VX_INSTANCE& instance, int row) {
    // Must come before the rows are read, or the answer could describe an outdated order or
    // selection.
    bringRowsUpToDate(instance);
    const auto rows = instance.rows.set->rows();
    if (row < 1 || row > static_cast<int>(rows.size())) return int(Status::badRow);
    // Rows are numbered from 1, so row 1 is at index 0. The check above keeps the index within the
    // list.
    return int{instance.rows.view->isSelected(rows[static_cast<std::size_t>(row - 1)])};
}
// Finds the first selected row after the given one, or 0 if there is none. With rows 2 and 5
// selected, 0 gives 2, 2 gives 5 and 5 gives 0, so a program can pass each answer back to get the
// next. A negative row starts at the beginning.
int selectedRow(VX_INSTANCE& instance, int row) {
    // The count is read again on each pass, because isSelected() brings the rows up to date and
    // may change it. The comparison with 1 keeps its status codes from passing as a selection.
    for (int next = std::max(0, row) + 1; next <= instance.rows.set->count(); ++next)
        if (isSelected(instance, next) == 1) return next;
    return 0;
}

int shareData(VX_INSTANCE& instance, VX_HANDLE view) {
    VX_INSTANCE* other = instanceBehind(view);
    if (!other) return int(Status::badArgument);
    // Lives until the function returns, so it covers the whole call on the second report. It needs
    // a real report, hence the test before it.
    const Operation operation(*other);
    return vxShareDataStart(instance, *other);
}
int shareDataOff(VX_INSTANCE& instance) { return vxShareDataStop(instance); }

// Has to be asked before a number from the program is cast to RowBuffer, since the cast itself
// accepts any value.
bool isBuffer(int buffer) { return buffer >= 0 && buffer <= 2; }

int moveRows(VX_INSTANCE& instance, int first, int last, int buffer, VX_HANDLE target, int before, int targetBuffer,
             int copy) {
    VX_INSTANCE* other = instanceBehind(target);
    // Both buffers and the other report are checked before anything starts, so a bad argument
    // moves no rows.
    if (!other || !isBuffer(buffer) || !isBuffer(targetBuffer)) return int(Status::badArgument);
    const Operation operation(*other);
    return vxRowsMoveCopy(instance, {first, last, static_cast<RowBuffer>(buffer), copy != 0}, *other, before,
                          static_cast<RowBuffer>(targetBuffer));
}
// Here the buffer is checked before onRows() is asked for a target. Without a target the program
// gets the same status, badArgument.
int discardRows(VX_INSTANCE& instance, int first, int last, int buffer) {
    if (!isBuffer(buffer)) return int(Status::badArgument);
    return onRows(instance, ofOwner, int(Status::badArgument), [&](VX_INSTANCE& target) {
        return vxDiscardRowRange(target, first, last, static_cast<RowBuffer>(buffer));
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpRowCount, 0, rowCount, (), ())
ORVEX_FUNCTION(int, vxOpFilteredCount, 0, filteredCount, (), ())
ORVEX_FUNCTION(int, vxOpDeletedCount, 0, deletedCount, (), ())
ORVEX_FUNCTION(int, vxOpModifiedCount, 0, modifiedCount, (), ())
ORVEX_FUNCTION(int, vxOpInsertRow, 0, insertRow, (int row, int noDropDowns), (row, noDropDowns))
ORVEX_FUNCTION(int, vxOpDeleteRow, 0, deleteRow, (int row), (row))
ORVEX_FUNCTION(int, vxOpReset, 0, reset, (), ())
ORVEX_FUNCTION(int, vxOpSetSort, 0, setSort, (const char16_t* specification), (specification))
ORVEX_FUNCTION(int, vxOpSort, 0, sort, (), ())
ORVEX_FUNCTION(int, vxOpSetFilter, 0, setFilter, (const char16_t* expression), (expression))
ORVEX_FUNCTION(int, vxOpFilter, 0, filter, (), ())
ORVEX_FUNCTION(int, vxOpIsSelected, 0, isSelected, (int row), (row))
ORVEX_FUNCTION(int, vxOpGetSelectedRow, 0, selectedRow, (int row), (row))
ORVEX_FUNCTION(int, vxShareData, -5, shareData, (VX_HANDLE view), (view))
ORVEX_FUNCTION(int, vxShareDataOff, -5, shareDataOff, (), ())
ORVEX_FUNCTION(int, vxRowsMove, -5, moveRows,
               (int first, int last, int buffer, VX_HANDLE target, int before, int targetBuffer, int copy),
               (first, last, buffer, target, before, targetBuffer, copy))
ORVEX_FUNCTION(int, vxRowsDiscard, -5, discardRows, (int first, int last, int buffer), (first, last, buffer))
