// The rows that an update sends, as they were when it began.
//
// Until the database has them for good their report is left as it is: when the update fails, or is rolled back, nothing
// is lost, and what the host changes meanwhile is told apart from what was sent. That is what the next update sends.
//
// Where somebody else commits, they wait with the rows that they belong to (RowSet::sent). An update that comes before
// the commit goes on from what the database made of them, and takes their place when it has succeeded.
#pragma once

#include "engine/rows/rows.h"

#include <memory>
#include <optional>
#include <vector>

struct SentRow {
    RowId row;         // of the report
    RowId copy;        // in values()
    RowBuffer buffer;  // where it was
};

class SentRows : public std::enable_shared_from_this<SentRows> {
public:
    explicit SentRows(RowSet& rows);  // all that changed
    ~SentRows();
    SentRows(const SentRows&) = delete;
    SentRows& operator=(const SentRows&) = delete;

    const std::vector<SentRow>& all() const { return all_; }
    const RowSet& values() const { return values_; }

    // Where the row is now: in its buffer or in another one, from 1; 0 when the host discarded it.
    struct Place {
        RowBuffer buffer;
        int row;
    };
    Place placeOf(const SentRow& sent) const;

    // What the database gave a column of the row: its identity, what a procedure answered, what it made of a value; and
    // what it holds where that is rounded for the column.
    void receive(const SentRow& sent, int column, const Value& value, const std::optional<Value>& unrounded = {});

    void markStored();  // the database holds the rows, and they count as changed no more
    void failed();      // no row is marked as updated

    // While they wait for the end of the work. Only new rows take at once what they received: others refer to them by
    // the number that they got. When the work is taken back they have none.
    bool wait();         // false: the rows are gone
    void onCommitted();  // but still count as changed
    void onRolledBack();
    // Somebody reads what the database holds of a row until then. False: it was not sent.
    bool show(RowId row, int column, const Value& value, const std::optional<Value>& unrounded);
    RowSet& rows() const { return rows_; }

private:
    struct Received {
        RowId row;
        int column;
        Value before, value;
        std::optional<Value> unrounded;
        bool isTaken = false;  // into the row, unless the host changed the item
    };

    bool isUntouched() const { return rows_.changes() == changes_; }
    template <class Change>
    void withoutTouching(Change change);  // what is changed here is none of the host's changes
    bool isIn(RowBuffer buffer, RowId row) const { return rows_.positionOf(row, buffer) >= 0; }
    bool isGone(RowId row) const;
    void copy(RowId row, RowBuffer buffer);
    void goOnFrom(const SentRows& waiting);
    std::vector<RowId> copies() const;  // by row; 0 for one that was not sent
    void mark(bool areBeingSent);
    void takeReceived(bool onlyOfNewRows = false);
    void takeUnrounded();
    void dropDeleted();
    void finish(const SentRow& sent, bool isUntouched);
    void noteObjects(const SentRow& sent);  // those that were sent with it
    bool keepChanges(const SentRow& sent);
    bool isAsSent(const SentRow& sent, int column) const;
    bool mustBeSentAgain(const SentRow& sent, int column) const;
    bool isChangedSince(const SentRow& sent) const;

    void discardDeletedNewRows();

    RowSet& rows_;
    RowSet values_;
    std::vector<SentRow> all_;
    std::vector<Received> received_;
    std::uint32_t generation_;
    std::uint64_t changes_;
    bool isCommitted_ = false;
};
