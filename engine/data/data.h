// Works with the rows of a report: changes, moves, sorts, filters, groups and shares them.
//
// The rows themselves are in engine/rows. Most functions name a row by its position in a buffer, from 0. Columns count
// from 1. Several instances can show the same row set. You can pass any of them to the functions that change rows,
// which notify the windows of all.
//
// Nothing is computed when a value changes. Groups and aggregates remember the state of the rows that they were made
// from. If it is outdated when they are read, they are made again. There is one exception: if the definition sorts the
// groups and the user may see them, functions that report changed rows or items sort the groups first. Sorting moves
// rows to other positions. If it waited until a group is read, the positions that callers have noted could suddenly
// mean other rows.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

struct RowRange {
    int first = 0, end = 0;
    bool operator==(const RowRange&) const = default;
};

// Which neighbour becomes current if the current row is removed. If there is no row on this side, it is the one on the
// other side.
enum class ReplacementRow : std::uint8_t { next, before };

// The state of the rows from which groups, aggregates or charts were made.
struct StateOfRows {
    std::uint64_t rows = 0;    // RowSet::changes()
    std::uint64_t others = 0;  // DataState::changes
    bool operator==(const StateOfRows&) const = default;
};

struct DataEditDelegate;  // delegates.h
struct QueryState;        // query/query_mode.h

// What engine/data stores with each instance.
struct DataState {
    explicit DataState(VX_INSTANCE& ofInstance);
    void close();  // ends query mode, and no longer shares rows with other reports

    VX_INSTANCE& instance;
    DataEditDelegate* edit;  // never null
    // Grows if the definition or the selection changes in a way that groups or aggregates can depend on.
    std::uint64_t changes = 0;
    RowRange objectRows;  // the rows for the aggregates of a chart, crosstab or OLE object
    // Null unless an ObjectRowOrder exists, which sets another order of rows for the aggregates of an object. While one
    // exists, objectRows contains positions in this order, and objectOrder has the rows in this order. While such an
    // aggregate is being computed, objectOrder and VX_INSTANCE::rows are exchanged.
    ShownRows objectOrder;
    std::weak_ptr<RowSet> sharedRows;  // the rows of another instance, if this one shows them
    RoomState<QueryState> query;       // null until query mode or criteria are used
};

// Gives an instance rows of its own, beginning with those that its definition contains. Call it before any other
// function here.
void startRows(VX_INSTANCE& instance);

// Gives a report new rows after it got another table. Discards the sets of rows that allRowsOf() returns (nest.h).
// Later rows have the new columns.
void startRowsOfTable(VX_INSTANCE& instance);

VX_INSTANCE& ownerOfRows(VX_INSTANCE& instance);
void tellRowsChanged(VX_INSTANCE& instance);    // notifies the windows of all reports that show the rows
void tellStatusChanged(VX_INSTANCE& instance);  // call it instead if only the status of rows may have changed
void vxSetStorageMode(VX_INSTANCE& instance, bool onDisk);

// Exists while an expression is evaluated for many rows. Code of the program can change values meanwhile, but functions
// that add, remove or move rows fail. Groups and aggregates that are already computed do not follow changed values
// until the RowWalk ends.
class RowWalk {
public:
    explicit RowWalk(VX_INSTANCE& instance) : rows_(instance.rows.set) { rows_->beginWalk(); }
    ~RowWalk() { rows_->endWalk(); }
    RowWalk(const RowWalk&) = delete;
    RowWalk& operator=(const RowWalk&) = delete;

private:
    std::shared_ptr<RowSet> rows_;  // kept alive, because the program may destroy the instance
};

// Exists while code of the program runs in the middle of the engine's work, such as a function that an expression
// calls. Afterwards the engine still needs the row or object that it was working with. So functions that add, move or
// remove rows, or remove columns or objects, fail for all reports that running operations have pinned.
class PinnedRows {
public:
    PinnedRows();
    ~PinnedRows();
    PinnedRows(const PinnedRows&) = delete;
    PinnedRows& operator=(const PinnedRows&) = delete;

private:
    std::vector<std::shared_ptr<RowSet>> rows_;
};

// Change rows

// Stores an edited value in a row of the primary buffer. Rows may have another order afterwards. `typist` is the report
// in whose edit the value was typed.
void vxRowSetItemValue(VX_INSTANCE& instance, int row, int column, const Value& value,
                       const VX_INSTANCE* typist = nullptr);
// Sets the content of a large object. The row can be in any buffer.
void vxSetBlobItemData(VX_INSTANCE& instance, RowId row, int column, LargeBytes content);
void vxItemChangedRefresh(VX_INSTANCE& instance, int row, int column, const VX_INSTANCE* typist = nullptr);
// Inserts a row before `row`, or at the end if there is no such row. Returns the position of the new row, or 0 if the
// program has deleted it. If it is the only row shown, `fill` also calls retrieveLists() for lists that are empty.
enum class ListsOfFirstRow { fill, leave };
constexpr int atTheEnd = -1;
int vxInsertRow(VX_INSTANCE& instance, int row, ListsOfFirstRow lists = ListsOfFirstRow::fill);
RowId vxMakeInitialRow(VX_INSTANCE& instance, int place);  // inserts a row without notifying anyone
// Notifies the windows of the new row. Returns its position, which the order of groups may have changed, or 0 if the
// program has deleted the row.
int placeInsertedRow(VX_INSTANCE& instance, int place, ListsOfFirstRow lists = ListsOfFirstRow::fill);
// Converts a text to a value for the column. The text comes from a definition or a program. Numbers have the format of
// the region. If a number is not valid, the result is null, 0 or the number with which the text begins. A date or time
// that is not valid becomes null.
Value valueOfText(std::u16string_view text, const VX_COLUMN_DESC& column);
// Does the same as valueOfText(), but returns std::nullopt if a number, date or time is not valid, or if a number is
// out of range for the column. Columns of numbers accept an empty text.
std::optional<Value> valueReadFrom(std::u16string_view text, const VX_COLUMN_DESC& column);
// Whether the initial value of a column is valid. If it is not, new rows get what valueOfText() makes of it.
bool isInitialValueRead(const VX_COLUMN_DESC& column);
bool vxDeleteRow(VX_INSTANCE& instance, int row);  // false if there is no such row
// Moves the row to the deleted buffer if the database still has to delete it. Otherwise discards it.
void vxRowDelete(VX_INSTANCE& instance, int row);
void vxResetRows(VX_INSTANCE& instance);  // discards all rows

// Move, copy or discard rows. If that is refused, none of them was moved, copied or discarded.
struct RowsToMove {
    RowRange range = {0, 1};
    RowBuffer buffer = RowBuffer::primary;
    bool copy = false;
};
Status vxRowsMoveCopy(VX_INSTANCE& from, RowsToMove rows, VX_INSTANCE& to, int toRow, RowBuffer toBuffer);
Status vxDiscardRowRange(VX_INSTANCE& instance, RowRange range, RowBuffer buffer);
bool vxTableColumnsCompatible(const VX_TABLE& a, const VX_TABLE& b);

// Search rows. -1 means that there is none.

// Searches from `start` to `end`, both included. Searches upwards if `end` is before `start`.
Expected<int> vxFindRow(VX_INSTANCE& instance, std::u16string_view expression, int start, int end);
// The first row, from `start` on, with which a group of this level begins. Levels count from 1 here.
int vxFindGroupBreak(VX_INSTANCE& instance, int start, int level);
struct RequiredItem {
    int row = -1, column = 0;
    Text name;  // the name of the object that shows the item, or in query mode that of the column
};
// Finds the next item, beginning with `from`, that must have a value but is null. In query mode, does the same as
// vxQueryFindRequiredCriteria() (query/query_mode.h).
RequiredItem vxFindRequiredItem(VX_INSTANCE& instance, RowBuffer buffer, RequiredItem from, bool onlyModified);

// The status of rows and items. Programs use these numbers.
enum class ItemStatus { notModified, modified, isNew, newAndModified };
ItemStatus rowStatus(const RowSet& rows, RowId row);
void setRowStatus(RowSet& rows, RowId row, ItemStatus status);
int modifiedRows(const RowSet& rows);  // also counts rows that the filter hides
bool isItemModified(const RowSet& rows, RowId row, int column);
void setItemModified(RowSet& rows, RowId row, int column, bool modified);

// Convert between positions and the ids that programs keep for rows. vxGetRowIdFromRow() returns Status::badRow if the
// buffer has no row at this position. vxGetRowFromRowId() returns -1 if the row is not in this buffer, and
// Status::badRow if no row has had this id since all rows were last discarded.
Expected<int> vxGetRowIdFromRow(VX_INSTANCE& instance, int row, RowBuffer buffer);
Expected<int> vxGetRowFromRowId(VX_INSTANCE& instance, int rowId, RowBuffer buffer);

// Arrange rows
bool sortBy(VX_INSTANCE& instance, std::u16string_view sortText);  // false if not even the first key can be read
Expected<bool> vxSortRowsCommand(VX_INSTANCE& instance);           // false if there are no sort keys or no rows
// Sorts the rows that are there. Does not accept edits, and does not fetch pending rows.
bool vxResortRows(VX_INSTANCE& instance);
bool vxSetFilterExpr(VX_INSTANCE& instance, std::u16string_view text);  // false if the text cannot be compiled

enum class PendingEdit { accept, leave };
// Applies the filter and returns how many rows are hidden then. `accept` also accepts edits and fetches pending rows
// first.
Expected<int> vxApplyFilter(VX_INSTANCE& instance, PendingEdit edit = PendingEdit::leave);

// Sorts the groups, each with all its rows, if the definition asks for it and something has changed since the last
// time. Does nothing while the rows are in use (RowSet::isWalked()). Returns true if rows may have moved. Then the
// caller has to notify the windows.
bool vxRegroupRows(VX_INSTANCE& instance);
void bringRowsUpToDate(VX_INSTANCE& instance);  // does the same, and notifies the windows

// Call it before you use positions of rows. Does the same as bringRowsUpToDate(), but only if the user may see the rows
// in any report (DataEditDelegate::isSeen()). While no window is visible or redraw is off, the rows of a report that is
// not nested keep their positions, so that a program can go through all of them and change them.
void bringPlacesUpToDate(VX_INSTANCE& instance);
bool placesMayChange(VX_INSTANCE& instance);

// Sorts, groups and filters the rows as the definition says, and notifies the windows. Code that retrieves, loads or
// imports rows calls it at the end, and not for each row.
struct Arranging {
    bool sorts = true, filters = true;  // groups are sorted in any case
};
void arrangeRows(VX_INSTANCE& instance, Arranging steps = {});

// Call it after the definition or the selection has changed, because groups and aggregates can depend on them.
void vxRecalcAllAggregates(VX_INSTANCE& instance);

// vxBuildSuppressList() returns the objects that can stay blank if their value is the same as in the row before, and
// vxSuppressRepeatingValues() those that are blank in this row.
std::vector<VX_GOB*> vxBuildSuppressList(VX_INSTANCE& instance);
std::vector<VX_GOB*> vxSuppressRepeatingValues(VX_INSTANCE& instance, int row);

// Share rows
Status vxShareDataStart(VX_INSTANCE& primary, VX_INSTANCE& view);
void vxShareDataStop(VX_INSTANCE& instance);
bool vxShareAcceptViewEdits(VX_INSTANCE& instance);  // false if one was refused
