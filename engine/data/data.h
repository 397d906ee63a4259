// What other rooms do with the rows of a report: change, move, sort, filter, group and share them.
//
// engine/rows has the rows themselves. Rows are named by their position in a buffer, from 0, columns from 1. Several
// instances may show one set of rows: whatever changes rows works on the owner of the set, wherever it is asked, and
// the windows of all of them are told.
//
// Nothing is computed again when a value changes. Groups and aggregates compare what they were made from with what the
// rows are now, and are made when they are read. Only the order of groups that depends on values cannot wait where
// people see it, since rows are named by position: whoever tells that rows or items changed puts them in order first.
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

// Which row takes the place of a current one that goes. Where there is none, it is the other one.
enum class ReplacementRow : std::uint8_t { next, before };

// What groups, aggregates and charts were made from.
struct StateOfRows {
    std::uint64_t rows = 0;    // RowSet::changes()
    std::uint64_t others = 0;  // DataState::changes
    bool operator==(const StateOfRows&) const = default;
};

struct DataEditDelegate;  // delegates.h
struct QueryState;        // query/query_mode.h

// What the room keeps with an instance.
struct DataState {
    explicit DataState(VX_INSTANCE& ofInstance);
    void close();  // ends sharing

    VX_INSTANCE& instance;
    DataEditDelegate* edit;            // never null
    std::uint64_t changes = 0;         // of what groups and aggregates depend on besides the rows
    RowRange objectRows;               // that the aggregates of a graph, crosstab or OLE object run over
    ShownRows objectOrder;             // where they count in; none: in the rows shown. See ObjectRowOrder
    std::weak_ptr<RowSet> sharedRows;  // of another instance
    RoomState<QueryState> query;       // once somebody entered criteria
};

// Gives an instance rows of its own, with those that its definition brings. Everything else here needs that.
void startRows(VX_INSTANCE& instance);

// Begins anew when it got another table: all rows that it can show are gone, and have the new columns.
void startRowsOfTable(VX_INSTANCE& instance);

VX_INSTANCE& ownerOfRows(VX_INSTANCE& instance);
void tellRowsChanged(VX_INSTANCE& instance);    // the windows of all that show the rows
void tellStatusChanged(VX_INSTANCE& instance);  // these windows, where no row or value has changed
void vxSetStorageMode(VX_INSTANCE& instance, bool onDisk);

// For the time in which an expression is evaluated for many rows. The groups and aggregates that it reads are those of
// the beginning. The host's code may change values meanwhile, but what would add, remove or move rows fails.
class RowWalk {
public:
    explicit RowWalk(VX_INSTANCE& instance) : rows_(instance.rows.set) { rows_->beginWalk(); }
    ~RowWalk() { rows_->endWalk(); }
    RowWalk(const RowWalk&) = delete;
    RowWalk& operator=(const RowWalk&) = delete;

private:
    std::shared_ptr<RowSet> rows_;  // the host may destroy the instance
};

// For the time in which code of the program runs in the middle of the engine's work, such as a function that an
// expression calls. Whoever asked goes on with a row or an object that must be there then, in any report that somebody
// works with. So these keep their rows, columns and objects: what would take them away fails.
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
// An edit of a primary row. Rows may have another order then. The typist is whose edit it was typed into.
void vxRowSetItemValue(VX_INSTANCE& instance, int row, int column, const Value& value,
                       const VX_INSTANCE* typist = nullptr);
void vxSetBlobItemData(VX_INSTANCE& instance, RowId row, int column, LargeBytes content);  // of an item in any buffer
void vxItemChangedRefresh(VX_INSTANCE& instance, int row, int column, const VX_INSTANCE* typist = nullptr);
// Before a row, or where there is none at the end; answers the new one. The first row of a report fills the lists that
// its columns choose from.
enum class ListsOfFirstRow { fill, leave };
constexpr int atTheEnd = -1;
int vxInsertRow(VX_INSTANCE& instance, int row, ListsOfFirstRow lists = ListsOfFirstRow::fill);
RowId vxMakeInitialRow(VX_INSTANCE& instance, int place);  // inserts it without telling anyone
// Tells it, and answers the place that the order of groups gave it.
int placeInsertedRow(VX_INSTANCE& instance, int place, ListsOfFirstRow lists = ListsOfFirstRow::fill);
Value valueOfText(std::u16string_view text, const VX_COLUMN_DESC& column);  // as definitions and programs write them
// The same, but nothing for a text that is no number or day which the column can hold.
std::optional<Value> valueReadFrom(std::u16string_view text, const VX_COLUMN_DESC& column);
bool isInitialValueRead(const VX_COLUMN_DESC& column);  // by new rows; else theirs is empty, or only its beginning
bool vxDeleteRow(VX_INSTANCE& instance, int row);       // false when there is none
void vxRowDelete(VX_INSTANCE& instance, int row);       // to the deleted buffer, when its DELETE has to be sent
void vxResetRows(VX_INSTANCE& instance);                // discards all

// When refused, nothing has changed.
struct RowsToMove {
    RowRange range = {0, 1};
    RowBuffer buffer = RowBuffer::primary;
    bool copy = false;
};
Status vxRowsMoveCopy(VX_INSTANCE& from, RowsToMove rows, VX_INSTANCE& to, int toRow, RowBuffer toBuffer);
Status vxDiscardRowRange(VX_INSTANCE& instance, RowRange range, RowBuffer buffer);
bool vxTableColumnsCompatible(const VX_TABLE& a, const VX_TABLE& b);

// Search them. -1 is none.
Expected<int> vxFindRow(VX_INSTANCE& instance, std::u16string_view expression, int start, int end);  // also upwards
int vxFindGroupBreak(VX_INSTANCE& instance, int start, int level);  // where a group of a level, from 1, begins
struct RequiredItem {
    int row = -1, column = 0;
    Text name;  // of the object that shows it
};
// The next item, from this one on, that may not be null and is.
RequiredItem vxFindRequiredItem(VX_INSTANCE& instance, RowBuffer buffer, RequiredItem from, bool onlyModified);

// Status of rows and items, by the codes of the host
enum class ItemStatus { notModified, modified, isNew, newAndModified };
ItemStatus rowStatus(const RowSet& rows, RowId row);
void setRowStatus(RowSet& rows, RowId row, ItemStatus status);
int modifiedRows(const RowSet& rows);  // shown, or hidden by the filter
bool isItemModified(const RowSet& rows, RowId row, int column);
void setItemModified(RowSet& rows, RowId row, int column, bool modified);

// Rows by the ids that hosts keep. -1: not in this buffer
Expected<int> vxGetRowIdFromRow(VX_INSTANCE& instance, int row, RowBuffer buffer);
Expected<int> vxGetRowFromRowId(VX_INSTANCE& instance, int rowId, RowBuffer buffer);

// Arrange them
bool sortBy(VX_INSTANCE& instance, std::u16string_view sortText);       // false when nothing of it can be read
Expected<bool> vxSortRowsCommand(VX_INSTANCE& instance);                // false: nothing to sort
bool vxResortRows(VX_INSTANCE& instance);                               // sorts without asking anyone
bool vxSetFilterExpr(VX_INSTANCE& instance, std::u16string_view text);  // false when it cannot be compiled

enum class PendingEdit { accept, leave };
Expected<int> vxApplyFilter(VX_INSTANCE& instance, PendingEdit edit = PendingEdit::leave);  // the rows filtered

// Sorts whole groups where the definition asks for it and something changed since. True when rows have other places;
// the windows are still to be told.
bool vxRegroupRows(VX_INSTANCE& instance);
void bringRowsUpToDate(VX_INSTANCE& instance);  // and tells the windows, where no notice comes of it

// Sorts them for whoever names rows by their places. They keep these while nobody sees them, because no window is
// visible or redraw is off, so that a program can go through all rows and change them.
void bringPlacesUpToDate(VX_INSTANCE& instance);
bool placesMayChange(VX_INSTANCE& instance);

// All that the definition asks for, and the windows are told. Whoever brings other rows calls it once, behind the last.
struct Arranging {
    bool sorts = true, filters = true;  // groups are always made
};
void arrangeRows(VX_INSTANCE& instance, Arranging steps = {});

// Something changed that groups and aggregates read and the rows do not know of: the definition, the selection.
void vxRecalcAllAggregates(VX_INSTANCE& instance);

// The objects that stay blank in a row because their values repeat, of those that the definition names for that.
std::vector<VX_GOB*> vxBuildSuppressList(VX_INSTANCE& instance);
std::vector<VX_GOB*> vxSuppressRepeatingValues(VX_INSTANCE& instance, int row);

// Share them
Status vxShareDataStart(VX_INSTANCE& primary, VX_INSTANCE& view);
void vxShareDataStop(VX_INSTANCE& instance);
bool vxShareAcceptViewEdits(VX_INSTANCE& instance);  // false: one was refused
