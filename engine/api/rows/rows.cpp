// Exported functions for rows.
#include "orvex/rows.h"
#include "engine/api/functions.h"
#include "engine/data/target.h"
#include "engine/documents/documents.h"
#include "engine/edit/edit.h"
#include "engine/props/delegates.h"
#include "engine/window/dialogs.h"

#include <algorithm>
#include <iterator>

namespace {

using enum Target::Rows;

int rowCount(VX_INSTANCE& instance) {
    return onRows(instance, own, 0, [](VX_INSTANCE& target) { return target.rows.set->count(); });
}
// Counts one buffer of the data. It goes through onData() where rowCount() uses onRows(), so the
// two need not address the same rows in query mode.
int dataCount(VX_INSTANCE& instance, RowBuffer buffer) {
    return onData(instance, own, 0, [&](VX_INSTANCE& target) { return target.rows.set->count(buffer); });
}
int filteredCount(VX_INSTANCE& instance) { return dataCount(instance, RowBuffer::filtered); }
int deletedCount(VX_INSTANCE& instance) { return dataCount(instance, RowBuffer::deleted); }

// The order matters: changes from open documents have to arrive in the rows before the modified
// ones are counted.
int modifiedCount(VX_INSTANCE& instance) {
    syncOpenDocuments(instance);  // documents that were changed in other applications count as well
    checkPinned();
    return onData(instance, own, 0, [](VX_INSTANCE& target) { return modifiedRows(*target.rows.set); });
}

bool isCrosstab(const VX_INSTANCE& instance) { return instance.processing == Processing::crosstab; }

int insertRow(VX_INSTANCE& instance, int row, int noDropDowns) {
    if (isCrosstab(instance)) return 0;
    // The new row belongs to the data, even if the report is in query mode. The program uses the returned row number to
    // fill the row. If the row were inserted among the criteria of the query, the number would belong to another row of
    // the data.
    return onData(instance, ofOwner, 0, [&](VX_INSTANCE& target) {
        // vxInsertRow() returns an index that counts from 0, the program expects a number that
        // counts from 1. An index of 4 is returned as 5, and -1 would become 0.
        return vxInsertRow(target, rowFromHost(row), noDropDowns ? ListsOfFirstRow::leave : ListsOfFirstRow::fill) + 1;
    });
}

// Returns 1 for a deleted row and badRow if the deletion did not succeed. For a crosstab nothing
// is deleted, and the result is 0 without an error.
Expected<int> deleteRow(VX_INSTANCE& instance, int row) {
    if (isCrosstab(instance)) return 0;
    if (row == 0) ensureCurrentItem(instance);  // finds the current item again, in case all rows were just retrieved
    // Row 0 means the current row. It is determined from the addressed report and before
    // onShownRows() picks the target, so the call to ensureCurrentItem() has to come first.
    const int chosen = row == 0 ? currentRow(instance) : rowFromHost(row);
    return onShownRows(instance, 0,
                       [&](VX_INSTANCE& target) { return vxDeleteRow(target, chosen) ? Expected(1) : Status::badRow; });
}

int reset(VX_INSTANCE& instance) {
    // The comma expression makes the result 1, whatever vxResetRows() returns.
    return onRows(instance, ofOwner, 0, [](VX_INSTANCE& target) { return vxResetRows(target), 1; });
}

// Sets the sort order or the filter. A dynamic crosstab is generated from another report, its definition. Except in
// static mode, the definition gets the same sort order or filter. It does not matter if that fails, for example because
// the definition lacks a column that is used.
template <class Arrange>
bool arrangeWithDefinition(VX_INSTANCE& instance, Arrange arrange) {
    // The report itself comes first, and only its success counts. If it refuses the sort order or
    // filter, the definition is left alone, so the two do not drift apart.
    if (!arrange(instance)) return false;
    if (VX_INSTANCE* const definition = propertyState(instance).crosstab->definitionOf(instance)) arrange(*definition);
    return true;
}

// Sets the sort order. If the program passes null, the user is asked for it. setFilter() does the same for the filter.
Expected<int> setSort(VX_INSTANCE& instance, const char16_t* sortText) {
    // Only a null pointer opens the dialog. An empty string is a choice of its own and is passed
    // on. If the dialog returns nothing, the current order stays and the program gets failed.
    const std::optional<Text> chosen = sortText ? Text(sortText) : reportDialogs().askSort(instance);
    if (!chosen) return Status::failed;
    // Can run twice, for the report and for its definition, so it refers to the chosen text and
    // does not consume it.
    const auto arrange = [&](VX_INSTANCE& each) { return sortBy(each, *chosen); };
    return onRows(instance, ofOwner, 0, [&](VX_INSTANCE& target) {
        return arrangeWithDefinition(target, arrange) ? Expected(1) : Status::failed;
    });
}
Expected<bool> sort(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, false, [](VX_INSTANCE& target) { return vxSortRowsCommand(target); });
}
Status setFilter(VX_INSTANCE& instance, const char16_t* expression) {
    const std::optional<Text> chosen = expression ? Text(expression) : reportDialogs().askFilter(instance);
    if (!chosen) return Status::failed;
    const auto arrange = [&](VX_INSTANCE& each) { return vxSetFilterExpr(each, *chosen); };
    return onRows(instance, ofOwner, Status::ok, [&](VX_INSTANCE& target) {
        return arrangeWithDefinition(target, arrange) ? Status::ok : Status::failed;
    });
}
Expected<int> filter(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, 0, [](VX_INSTANCE& target) { return vxApplyFilter(target, PendingEdit::accept); });
}

// A nested report answers false before its row number is looked at, so even a wrong number gives
// no error there. In other reports a wrong number gives badRow.
Expected<bool> isSelected(VX_INSTANCE& instance, int row) {
    if (isNestedChild(instance)) return false;
    bringPlacesUpToDate(instance);
    const auto rows = instance.rows.set->rows();
    if (row < 1 || row > static_cast<int>(rows.size())) return Status::badRow;
    return instance.rows.view->isSelected(rows[row - 1]);
}
// Finds the first selected row behind the given one. Passing each result back in, beginning with
// 0, walks through the selection until 0 is returned.
int selectedRow(VX_INSTANCE& instance, int row) {
    if (isNestedChild(instance)) return 0;
    bringPlacesUpToDate(instance);
    const auto rows = instance.rows.set->rows();
    // The row number is limited to the range from 0 to the number of rows, because subspan() must
    // not start beyond the end. With 10 rows, -3 starts at the first row, and 12 leaves an empty
    // span, so the result is 0.
    const auto behind = rows.subspan(std::min<std::size_t>(std::max(row, 0), rows.size()));
    const auto found = std::ranges::find_if(behind, [&](RowId id) { return instance.rows.view->isSelected(id); });
    // The distance is taken from the beginning of the whole list, not from behind. If the search
    // started at index 3 and hit its second element, that is index 4 and therefore row 5.
    return found == behind.end() ? 0 : static_cast<int>(&*found - rows.data()) + 1;
}

Status shareData(VX_INSTANCE& instance, VX_HANDLE view) {
    VX_INSTANCE* other = instanceBehind(view);
    if (!other) return Status::badArgument;
    // Held until the function returns, so it covers the other report for the whole time in which
    // the sharing is set up.
    const Operation operation(*other);
    return vxShareDataStart(instance, *other);
}
int shareDataOff(VX_INSTANCE& instance) { return vxShareDataStop(instance), 0; }

Status moveRows(VX_INSTANCE& instance, int first, int last, int buffer, VX_HANDLE target, int before, int targetBuffer,
                int mode) {
    // The bit in mode that asks for a copy. Without it the rows are moved; other bits are ignored
    // here.
    constexpr int copies = 2;
    VX_INSTANCE* other = instanceBehind(target);
    if (!other || !isBuffer(buffer) || !isBuffer(targetBuffer)) return Status::badArgument;
    const Operation operation(*other);
    // Both ends lead to the reports that own the rows, so that a report that shares its data
    // changes the real rows. Both have to be found before anything is moved.
    const Target source(instance, ofOwner), destination(*other, ofOwner);
    if (!source || !destination) return Status::badArgument;
    syncOpenDocuments(*source);  // a copy has to contain what was changed in other applications so far
    checkPinned();
    // Only first and before are converted by rowFromHost(); last goes in as the program gave it.
    // discardRows() builds its range in the same way, so the two have to stay alike.
    return vxRowsMoveCopy(*source, {{rowFromHost(first), last}, static_cast<RowBuffer>(buffer), (mode & copies) != 0},
                          *destination, rowFromHost(before), static_cast<RowBuffer>(targetBuffer));
}
Status discardRows(VX_INSTANCE& instance, int first, int last, int buffer) {
    if (!isBuffer(buffer)) return Status::badArgument;
    return onRows(instance, ofOwner, Status::badArgument, [&](VX_INSTANCE& target) {
        return vxDiscardRowRange(target, {rowFromHost(first), last}, static_cast<RowBuffer>(buffer));
    });
}

// Search

Expected<int> find(VX_INSTANCE& instance, const char16_t* expression, int start, int end) {
    if (!expression) return Status::badArgument;
    return onRows(instance, own, Status::badArgument, [&](VX_INSTANCE& target) {
        // Both limits are converted to the engine's counting, and a row that is found is converted
        // back by adding 1. An error is handed on unchanged.
        const Expected<int> row = vxFindRow(target, expression, rowFromHost(start), rowFromHost(end));
        return row ? Expected(*row + 1) : row;
    });
}
// The start is converted and the result shifted by one, as in find().
Expected<int> findGroupChange(VX_INSTANCE& instance, int start, int level) {
    return onRows(instance, own, Status::badArgument, [&](VX_INSTANCE& target) -> Expected<int> {
        return vxFindGroupBreak(target, rowFromHost(start), level) + 1;
    });
}
// Row and column serve in both directions: they say where the search begins and receive the place
// that was found. The program can therefore call again with the values it got.
Status findRequired(VX_INSTANCE& instance, int buffer, int* row, int* column, VX_NAME* name, int onlyModified) {
    if (!row || !column || !name || !isBuffer(buffer)) return Status::badArgument;
    // Has to be read before the next line clears the same variables. Clearing them early means
    // that row and column are 0 and the name is empty if the function returns without searching.
    const RequiredItem from{rowFromHost(*row), *column, {}};
    *row = *column = (*name)[0] = 0;
    // Items of deleted rows are not searched. The program gets ok with row 0, the same as if no
    // required item were missing.
    if (buffer == int(RowBuffer::deleted)) return Status::ok;
    return onRows(instance, own, Status::badArgument, [&](VX_INSTANCE& target) {
        const RequiredItem item = vxFindRequiredItem(target, static_cast<RowBuffer>(buffer), from, onlyModified != 0);
        *row = item.row + 1;
        *column = item.column;
        // The name is cut to one character less than the array holds, which leaves room for the
        // zero at its end.
        giveText(Text(item.name.view().substr(0, std::size(*name) - 1)), *name, int(std::size(*name)));
        return Status::ok;
    });
}

Status calculateGroups(VX_INSTANCE& instance) {
    if (instance.processing == Processing::richText) return Status::badArgument;
    return onRows(instance, own, Status::badArgument, [](VX_INSTANCE& target) {
        vxGroupCalcAndRedraw(target);
        return Status::ok;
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
ORVEX_FUNCTION(int, vxOpSetSort, 0, setSort, (const char16_t* sortText), (sortText))
ORVEX_FUNCTION(int, vxOpSort, 0, sort, (), ())
ORVEX_FUNCTION(int, vxOpSetFilter, 0, setFilter, (const char16_t* expression), (expression))
ORVEX_FUNCTION(int, vxOpFilter, 0, filter, (), ())
ORVEX_FUNCTION(int, vxOpIsSelected, 0, isSelected, (int row), (row))
ORVEX_FUNCTION(int, vxOpGetSelectedRow, 0, selectedRow, (int row), (row))
ORVEX_FUNCTION(int, vxShareData, -5, shareData, (VX_HANDLE view), (view))
ORVEX_FUNCTION(int, vxShareDataOff, -5, shareDataOff, (), ())
ORVEX_FUNCTION(int, vxRowsMove, -5, moveRows,
               (int first, int last, int buffer, VX_HANDLE target, int before, int targetBuffer, int mode),
               (first, last, buffer, target, before, targetBuffer, mode))
ORVEX_FUNCTION(int, vxRowsDiscard, -5, discardRows, (int first, int last, int buffer), (first, last, buffer))
ORVEX_FUNCTION(int, vxFind, -5, find, (const char16_t* expression, int start, int end), (expression, start, end))
ORVEX_FUNCTION(int, vxFindGroupChange, -5, findGroupChange, (int start, int level), (start, level))
ORVEX_FUNCTION(int, vxFindRequired, -5, findRequired,
               (int buffer, int* row, int* column, VX_NAME* name, int onlyModified),
               (buffer, row, column, name, onlyModified))
ORVEX_FUNCTION(int, vxGroupCalc, 0, calculateGroups, (), ())
