// The rows of a report, and what one instance knows of them.
//
// A RowSet owns rows: values in typed columns, what edited items held before, marks, and three buffers. A buffer is a
// list of row ids in order; sorting, filtering and deleting move ids, never values. A RowView is what one instance
// knows of the rows of a set. An instance shows one such pair (VX_INSTANCE::rows): instances that share rows have the
// same set and views of their own, and the child of a nested report changes the pair from parent row to parent row.
//
// Reading gives small values, never a pointer into a row: values may lie on disk. One that cannot be read from there is
// neither a value nor null but throws RowsUnreadable, which fails the whole operation.
//
// Columns count from 1, positions in a buffer from 0. A row id that is not in a buffer, or a column that the set does
// not have, must not be asked for.
#pragma once

#include "engine/model/room_state.h"
#include "engine/model/value.h"
#include "engine/rows/large_object.h"
#include "engine/rows/row_list.h"

#include <cstddef>
#include <cstdint>
#include <exception>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

class RowBlock;  // platform/db
class RowPages;
class RecentTexts;
enum class DatabaseType : std::uint8_t;  // platform/db
struct VX_INSTANCE;
struct VX_TABLE;
struct GroupState;  // engine/data, as the next ones
struct AggregateResults;
struct NestedRows;
struct RowExchange;
class SentRows;
struct ChildPlaces;  // engine/layout

enum class RowBuffer : std::uint8_t {  // the codes that hosts use
    primary,                           // the rows shown
    deleted,                           // waiting for their DELETE
    filtered,                          // hidden by the filter
};

struct RowMarks {
    bool isNew : 1 = false;        // inserted, not retrieved
    bool modified : 1 = false;     // an item was changed, or the host said so
    bool updated : 1 = false;      // sent to the database by the last update; a changed value takes it away
    bool isBeingSent : 1 = false;  // by the update that runs: when it is deleted now, that has to be sent next time
};

struct RowsUnreadable : std::exception {
    const char* what() const noexcept override { return "the rows that lie on disk cannot be read"; }
};

struct RowsBusy : std::exception {
    const char* what() const noexcept override { return "rows cannot come, go or move while all are being evaluated"; }
};

class RowSet {
public:
    explicit RowSet(std::vector<ColumnType> columns);
    explicit RowSet(const VX_TABLE& table);
    // Rows of another set in an order of their own. Their values are the same ones and no copies, so nothing may change
    // while this one lives.
    RowSet(const RowSet& other, RowIds order);
    ~RowSet();
    RowSet(const RowSet&) = delete;
    RowSet& operator=(const RowSet&) = delete;

    int columnCount() const;
    ColumnType type(int column) const;
    std::vector<ColumnType> types() const;            // for a set of copies
    void addColumn(ColumnType type);                  // null in every row
    void replaceColumn(int column, ColumnType type);  // null in every row, in place of another one

    // Which rows there are, in order
    std::span<const RowId> rows(RowBuffer buffer = RowBuffer::primary) const { return list(buffer); }
    // Does not wait for the others. It ends when somebody asks for all of them.
    std::span<const RowId> rows(RowBuffer buffer, int first, int rowCount) const;
    int count(RowBuffer buffer = RowBuffer::primary) const { return static_cast<int>(listOf(buffer).size()); }
    int positionOf(RowId row, RowBuffer buffer) const;  // -1: not there
    RowId lastId() const { return lastId_; }

    // One value. Numbers of every type are read as double; nulls are nullNumber, a Text that was not given, and
    // nullDateTime. A column of another type than asked for is null.
    bool isNull(RowId row, int column) const;
    double number(RowId row, int column) const;
    Text text(RowId row, int column) const;
    VX_DATETIME datetime(RowId row, int column) const;
    Value value(RowId row, int column) const;  // decimals stay exact

    // One column of many rows: its type is looked at once. The results have the size of the rows.
    void read(int column, std::span<const RowId> rows, std::span<double> results) const;
    void read(int column, std::span<const RowId> rows, std::span<Text> results) const;
    void read(int column, std::span<const RowId> rows, std::span<VX_DATETIME> results) const;

    // Values that come from outside (fetched, imported, loaded) leave no trace. A number fits any numeric column; a
    // value of another kind is stored as null.
    void store(RowId row, int column, const Value& value);
    // An edit keeps the first old value of a row that is not new, and marks the row.
    void edit(RowId row, int column, const Value& value);

    // What an edited item held before: nothing for an unchanged item, else a value, which may be null.
    std::optional<Value> original(RowId row, int column) const;
    Value valueBefore(RowId row, int column) const;  // the original, or the value of an unchanged item
    void setOriginal(RowId row, int column, std::optional<Value> original);
    bool hasOriginals(RowId row) const { return originals_.contains(row); }
    void dropOriginals(RowId row);

    // What the database holds in place of a value, or of its original, that was rounded for the column; or held when
    // somebody saw the row. The row is found by it as long as the item is not stored.
    std::optional<Value> unrounded(RowId row, int column) const;
    void setUnrounded(RowId row, int column, std::optional<Value> value);

    RowMarks marks(RowId row) const { return marks_[row]; }
    void setMarks(RowId row, RowMarks marks);

    // Large objects are no values: they are null to everything above. An edited one has an original all the same, which
    // says that it has to be sent.
    const LargeObject* largeObject(RowId row, int column) const;  // null: it was never read
    void storeLargeObject(RowId row, int column, LargeObject object);
    void editLargeObject(RowId row, int column, LargeObject object);
    void setInDatabase(RowId row, int column, std::optional<LargeBytes> content);  // see LargeObject

    // New rows, all null. Those of a block go to the end of the primary buffer; `columns` names the column for each one
    // of the block (0: none), which has to be fetched as fetchedAs() says.
    RowId insert(RowBuffer buffer, int position);
    RowId append(RowBuffer buffer = RowBuffer::primary) { return insert(buffer, count(buffer)); }
    void append(const RowBlock& rows, std::span<const int> columns);

    // Rows change places
    void move(RowBuffer from, int first, int rowCount, RowBuffer to, int position);  // counted before the move
    void arrange(RowBuffer buffer, RowIds rows);  // what one buffer loses another one has to get
    void discard(RowBuffer buffer, int first, int rowCount);
    void discardAll();  // ids start again with 1

    // Whether values that do not fit into some megabytes lie in a file. When it cannot be written, everything comes
    // back into memory, and lostDisk() tells.
    void keepOnDisk(bool onDisk);
    // The places of many rows in the order in which they lie there: read as they are shown, each would need its page
    // from the file. None where that makes no difference.
    std::vector<std::uint32_t> asTheyLie(std::span<const RowId> rows) const;
    bool isOnDisk() const;
    bool lostDisk() const;

    // Advances with everything that changes here. Whoever computes something from the rows compares it with the count
    // of his last time.
    std::uint64_t changes() const { return walks_ ? changesBeforeWalk_ : changes_; }
    std::uint64_t orderedAt() const { return orderedAt_; }  // the count when rows last came, went or moved
    // The items that changed since the count stood there. Nothing when they were too many to remember.
    struct Item {
        RowId row;
        int column;
    };
    std::optional<std::vector<Item>> changedSince(std::uint64_t changes) const;

    // Advances with values that are stored and rows that are deleted, and with nothing else.
    std::uint64_t valueChanges() const { return valueChanges_; }

    // Between these, changes() stands still, and whatever would add, remove or move rows throws RowsBusy. See RowWalk.
    void beginWalk() {
        if (walks_++ == 0) changesBeforeWalk_ = changes_;
    }
    void endWalk() { --walks_; }
    // Between these the same throws, and changes() goes on. See RowsKept.
    void hold() { ++holds_; }
    void letGo() { --holds_; }
    bool isWalked() const { return walks_ + holds_ > 0; }
    void mustBeFree() const;  // throws when it is walked or held; asked first by operations of several steps

    // Advances when all rows are discarded: the ids of before name other rows, or none.
    std::uint32_t generation() const { return generation_; }

    // What belongs to the rows and not to the definition
    bool filterChanged = false;                 // rows in the filtered buffer have to be looked at again
    std::vector<std::vector<Value>> arguments;  // the values of each retrieval argument; one, unless it is a list
    std::vector<VX_INSTANCE*> shownBy;          // the owner first
    std::shared_ptr<RowExchange> exchange;      // with other reports; null until changes travel
    std::shared_ptr<SentRows> sent;             // that wait for the end of the work on the database

private:
    RowList& listOf(RowBuffer buffer) const { return buffers_[static_cast<std::size_t>(buffer)]; }
    const RowIds& list(RowBuffer buffer) const { return listOf(buffer).all(); }
    RowIds& list(RowBuffer buffer) { return listOf(buffer).all(); }
    using ItemValues = std::unordered_map<RowId, std::vector<std::pair<int, Value>>>;
    static const Value* find(const ItemValues& values, RowId row, int column);
    static void replace(ItemValues& values, RowId row, int column, std::optional<Value> value);
    RecentTexts* recentTexts(int column);
    void fillColumn(RowId first, int column, const RowBlock& rows, int from);
    int findNearby(RowId row, const RowIds& rows) const;  // -1: it may be anywhere
    void notePositions() const;
    void positionsChanged();
    void orderChanged();
    void valueChanged(Item item);
    void forgetChanges();

    std::shared_ptr<RowPages> pages_;                        // the values
    std::vector<std::unique_ptr<RecentTexts>> recentTexts_;  // by column, in large sets
    mutable RowList buffers_[3];
    LargeVector<RowMarks> marks_;  // by row id
    RowId lastId_ = 0;
    std::uint64_t changes_ = 1, changesBeforeWalk_ = 0, orderedAt_ = 1, valueChanges_ = 0;
    std::vector<std::pair<std::uint64_t, Item>> lately_;  // changed values, with the count behind each
    std::uint64_t latelyFrom_ = 0;                        // what was before is forgotten
    int walks_ = 0, holds_ = 0;
    std::uint32_t generation_ = 0;

    // Few rows are edited, and fewer columns hold large objects
    ItemValues originals_, unrounded_;
    std::map<std::pair<RowId, int>, LargeObject> largeObjects_;

    mutable LargeVector<std::uint32_t> positions_;  // by row id; made when asked for
    mutable bool positionsAreOld_ = true;
    mutable int askedSinceOld_ = 0;
};

// How to ask a database for the values of a column.
DatabaseType fetchedAs(ColumnType type);

class RowView {
public:
    bool isSelected(RowId row) const { return row < selected_.size() && selected_[row]; }
    void select(RowId row, bool selected);
    void forget(RowId row);  // a row that is gone
    void forgetAll();        // all rows are gone: their ids come again
    void selectLike(const RowView& other) { selected_ = other.selected_; }
    bool isAsMade() const;  // nothing was selected or given a height since

    std::unordered_map<RowId, int> ownHeights;  // of detail rows that were given one, units of the report

    // What higher rooms compute and keep for this instance
    RoomState<GroupState> groups;
    RoomState<AggregateResults> aggregates;
    RoomState<NestedRows> children;
    RoomState<ChildPlaces> childPlaces;  // of a nested report

private:
    std::vector<bool> selected_;  // by row id
};
