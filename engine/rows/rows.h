// The rows of a report.
//
// A RowSet owns the rows: their values in typed columns, the original values of edited items, marks, and three buffers.
// A buffer is an ordered list of row ids. Sorting, filtering and deleting move ids, never values.
//
// A RowView holds what belongs to one instance, such as the selected rows. VX_INSTANCE::rows points to a set and a
// view. Instances that share rows have the same set, but each has its own view. A nested report has another set and
// view for each row of its parent.
//
// Values are returned as copies, because their row may be on disk. Only largeObject() returns a pointer. If a value
// cannot be read from the disk, RowsUnreadable is thrown, and the whole operation fails.
//
// Columns count from 1, positions in a buffer from 0. Most functions do not check row ids and columns: the row must be
// in a buffer, and the set must have the column.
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
struct GroupState;  // engine/data, like the next four
struct AggregateResults;
struct NestedRows;
struct RowExchange;
class SentRows;
struct ChildPlaces;  // engine/layout

enum class RowBuffer : std::uint8_t {  // programs use these codes, too
    primary,                           // the rows shown
    deleted,                           // waiting for their DELETE
    filtered,                          // hidden by the filter
};

struct RowMarks {
    bool isNew : 1 = false;     // counts as a row that the database does not have yet
    bool modified : 1 = false;  // counts as changed, for example because an item was edited or the row was copied
    // Saved by an update. Reset when the row is changed, deleted or exchanged with another report
    // (engine/data/changes), and when a later update fails.
    bool updated : 1 = false;
    // Sent by an update that is still running, or that waits for vxResetUpdateFlags() (engine/data/database/update.h).
    // If the row is deleted now, it is kept for a DELETE even if it is new, because the database may already have it.
    bool isBeingSent : 1 = false;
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
    // Makes a set of the rows in `order`, which belong to another set. Both sets share the values, so nothing may
    // change while the new set exists.
    RowSet(const RowSet& other, RowIds order);
    ~RowSet();
    RowSet(const RowSet&) = delete;
    RowSet& operator=(const RowSet&) = delete;

    int columnCount() const;
    ColumnType type(int column) const;
    std::vector<ColumnType> types() const;            // to make a set with the same columns
    void addColumn(ColumnType type);                  // null in every row
    void replaceColumn(int column, ColumnType type);  // replaces a column by one that is null in every row

    // The rows of a buffer, in their order
    std::span<const RowId> rows(RowBuffer buffer = RowBuffer::primary) const { return list(buffer); }
    // Some rows of a buffer. This is fast even if rows are being removed one by one (see RowList). The span is valid
    // only until the buffer is used again.
    std::span<const RowId> rows(RowBuffer buffer, int first, int rowCount) const;
    int count(RowBuffer buffer = RowBuffer::primary) const { return static_cast<int>(listOf(buffer).size()); }
    int positionOf(RowId row, RowBuffer buffer) const;  // -1 if it is not in this buffer
    RowId lastId() const { return lastId_; }

    // Read one value. number() returns numbers of every type as double. Null is returned as nullNumber, nullDateTime,
    // an empty Value or a Text that is not given(). A function also returns null if it does not suit the type of the
    // column.
    bool isNull(RowId row, int column) const;
    double number(RowId row, int column) const;
    Text text(RowId row, int column) const;
    VX_DATETIME datetime(RowId row, int column) const;
    Value value(RowId row, int column) const;  // decimals stay exact

    // Read one column of many rows, which is faster than one by one. `results` must be as long as `rows`.
    void read(int column, std::span<const RowId> rows, std::span<double> results) const;
    void read(int column, std::span<const RowId> rows, std::span<Text> results) const;
    void read(int column, std::span<const RowId> rows, std::span<VX_DATETIME> results) const;

    // Stores a value without marking the row as modified, for example after a retrieve. Any numeric column takes
    // numbers. A value that does not suit the type of the column is stored as null.
    void store(RowId row, int column, const Value& value);
    // Stores a value that was edited. Marks the row as modified and, unless it is new, keeps the original value.
    void edit(RowId row, int column, const Value& value);

    // The value that an edited item had before, which may be null. Returns std::nullopt if none is kept, as for
    // unchanged items and for most new rows.
    std::optional<Value> original(RowId row, int column) const;
    Value valueBefore(RowId row, int column) const;  // the original, or the present value if there is none
    void setOriginal(RowId row, int column, std::optional<Value> original);
    bool hasOriginals(RowId row) const { return originals_.contains(row); }
    void dropOriginals(RowId row);

    // What an update expects in the database, if that is not valueBefore(). For example, the value may have been
    // rounded for the column, or a web page may have shown an older one when the user edited it. Needed until the item
    // is saved.
    std::optional<Value> unrounded(RowId row, int column) const;
    void setUnrounded(RowId row, int column, std::optional<Value> value);

    RowMarks marks(RowId row) const { return marks_[row]; }
    void setMarks(RowId row, RowMarks marks);

    // Large objects are stored separately, and all functions above treat them as null. If a large object was edited in
    // a row that is not new, original() returns null for it instead of std::nullopt. This shows that the object has to
    // be sent to the database.
    const LargeObject* largeObject(RowId row, int column) const;  // null if none was read or stored
    void storeLargeObject(RowId row, int column, LargeObject object);
    void editLargeObject(RowId row, int column, LargeObject object);
    void setInDatabase(RowId row, int column, std::optional<LargeBytes> content);  // see LargeObject

    // Insert a row in which every value is null.
    RowId insert(RowBuffer buffer, int position);
    RowId append(RowBuffer buffer = RowBuffer::primary) { return insert(buffer, count(buffer)); }
    // Appends fetched rows to the primary buffer. `columns` has the column of this set for each column of the block, or
    // 0 to leave it out. The values must have been fetched in the types that fetchedAs() returns.
    void append(const RowBlock& rows, std::span<const int> columns);

    // Move and remove rows. `position` counts the rows as they are before the move.
    void move(RowBuffer from, int first, int rowCount, RowBuffer to, int position);
    // Replaces the rows of a buffer by those in the list, in this order. If the list leaves out rows that the buffer
    // had, the caller has to add them to another buffer.
    void arrange(RowBuffer buffer, RowIds rows);
    void discard(RowBuffer buffer, int first, int rowCount);
    void discardAll();  // ids start again with 1

    // If `onDisk` is true, only the values of a limited number of rows are kept in memory, and the others in a file. If
    // the file cannot be written, values stay in memory from then on, and lostDisk() returns true.
    void keepOnDisk(bool onDisk);
    // The indexes into `rows`, sorted so that rows on the same page of the file are together. Read many rows in this
    // order. Otherwise nearly every row could need another page. Empty if the order makes little difference.
    std::vector<std::uint32_t> asTheyLie(std::span<const RowId> rows) const;
    bool isOnDisk() const;
    bool lostDisk() const;

    // Grows when rows, their values or their marks change. Changes during a RowWalk count only after its end. Code that
    // keeps a result computed from the rows also keeps this number, to see later whether the result is still valid.
    std::uint64_t changes() const { return walks_ ? changesBeforeWalk_ : changes_; }
    std::uint64_t orderedAt() const { return orderedAt_; }  // changes() when rows were last added, removed or moved
    // The value of one column in one row.
    struct Item {
        RowId row;
        int column;
    };
    // Returns the items that have changed since an earlier time. `changes` is the number that changes() returned at
    // that time. Returns std::nullopt if not all of these items are remembered. The items of fetched rows that were
    // appended since then are not included.
    std::optional<std::vector<Item>> changedSince(std::uint64_t changes) const;

    // Grows only when values are stored, or rows are moved to the deleted buffer.
    std::uint64_t valueChanges() const { return valueChanges_; }

    // Between beginWalk() and endWalk(), changes() stays the same, and functions that add, remove or move rows throw
    // RowsBusy. See RowWalk.
    void beginWalk() {
        if (walks_++ == 0) changesBeforeWalk_ = changes_;
    }
    void endWalk() { --walks_; }
    // Between hold() and letGo(), functions that add, remove or move rows throw RowsBusy, but changes() goes on
    // counting. See PinnedRows.
    void hold() { ++holds_; }
    void letGo() { --holds_; }
    bool isWalked() const { return walks_ + holds_ > 0; }
    void throwIfBusy() const;  // Throws RowsBusy if isWalked(). Operations with several steps call it first.

    // Grows when discardAll() is called. Older ids are invalid then, or belong to other rows.
    std::uint32_t generation() const { return generation_; }

    // What belongs to the rows and not to the definition
    bool filterChanged = false;                 // rows in the filtered buffer have to be tested again
    std::vector<std::vector<Value>> arguments;  // the values of each retrieval argument; only a list has more than one
    std::vector<VX_INSTANCE*> shownBy;          // reports that show the rows, the owner first
    std::shared_ptr<RowExchange> exchange;      // for exchanging changes with other reports; null until needed
    std::shared_ptr<SentRows> sent;             // the rows of an update that waits for vxResetUpdateFlags()

private:
    RowList& listOf(RowBuffer buffer) const { return buffers_[static_cast<std::size_t>(buffer)]; }
    const RowIds& list(RowBuffer buffer) const { return listOf(buffer).all(); }
    RowIds& list(RowBuffer buffer) { return listOf(buffer).all(); }
    using ItemValues = std::unordered_map<RowId, std::vector<std::pair<int, Value>>>;
    static const Value* find(const ItemValues& values, RowId row, int column);
    static void replace(ItemValues& values, RowId row, int column, std::optional<Value> value);
    RecentTexts* recentTexts(int column);
    void fillColumn(RowId first, int column, const RowBlock& rows, int from);
    int findNearby(RowId row, const RowIds& rows) const;  // can return -1 although the row is there
    void notePositions() const;
    void positionsChanged();
    void orderChanged();
    void valueChanged(Item item);
    void forgetChanges();

    std::shared_ptr<RowPages> pages_;                        // the values
    std::vector<std::unique_ptr<RecentTexts>> recentTexts_;  // by column; only if the set has many rows
    mutable RowList buffers_[3];
    LargeVector<RowMarks> marks_;  // by row id
    RowId lastId_ = 0;
    std::uint64_t changes_ = 1, changesBeforeWalk_ = 0, orderedAt_ = 1, valueChanges_ = 0;
    std::vector<std::pair<std::uint64_t, Item>> lately_;  // the last changed items, with the number of each change
    std::uint64_t latelyFrom_ = 0;                        // changes up to this one are forgotten
    int walks_ = 0, holds_ = 0;
    std::uint32_t generation_ = 0;

    // Maps, because few rows are edited, and few columns hold large objects
    ItemValues originals_, unrounded_;
    std::map<std::pair<RowId, int>, LargeObject> largeObjects_;

    mutable LargeVector<std::uint32_t> positions_;  // by row id; computed when needed
    mutable bool positionsAreOld_ = true;
    mutable int askedSinceOld_ = 0;
};

// The type in which values for a column of this type have to be fetched from a database.
DatabaseType fetchedAs(ColumnType type);

class RowView {
public:
    bool isSelected(RowId row) const { return row < selected_.size() && selected_[row]; }
    void select(RowId row, bool selected);
    void forget(RowId row);  // call it for a row that is gone
    void forgetAll();        // call it if all rows are gone, because other rows will get their ids
    void selectLike(const RowView& other) { selected_ = other.selected_; }
    bool isAsMade() const;  // true if no row is selected or has a height of its own

    std::unordered_map<RowId, int> ownHeights;  // heights that were set for single rows, in units of the report

    // What other subsystems keep for this instance
    RoomState<GroupState> groups;
    RoomState<AggregateResults> aggregates;
    RoomState<NestedRows> children;
    RoomState<ChildPlaces> childPlaces;  // the positions of a nested report's rows while its parent shows them

private:
    std::vector<bool> selected_;  // by row id
};
