// Copies of the rows that an update sends, made when it begins.
//
// The report keeps its changes until the update has succeeded. So nothing is lost if the update fails. If the program
// changes rows meanwhile, these changes can be told from those that were sent, and the next update sends them.
//
// With UpdateOptions::keepsMarks, the sent rows wait in RowSet::sent until vxResetUpdateFlags() is called, until the
// transaction is rolled back, or until the report discards all its rows. If a second update begins meanwhile, it sends
// these rows again, and takes over the values that the database has made for them, such as new keys. When it has
// succeeded, the rows of the first update no longer wait.
#pragma once

#include "engine/rows/rows.h"

#include <memory>
#include <optional>
#include <vector>

struct SentRow {
    RowId row;         // id of the row in the report
    RowId copy;        // id of its copy in values()
    RowBuffer buffer;  // where the row was when the update began
};

class SentRows : public std::enable_shared_from_this<SentRows> {
public:
    explicit SentRows(RowSet& rows);  // copies all rows with changes
    ~SentRows();
    SentRows(const SentRows&) = delete;
    SentRows& operator=(const SentRows&) = delete;

    const std::vector<SentRow>& all() const { return all_; }
    const RowSet& values() const { return values_; }

    // The buffer in which the row is now, and its position there, counted from 1. The position is 0 if the program has
    // discarded the row.
    struct Place {
        RowBuffer buffer;
        int row;
    };
    Place placeOf(const SentRow& sent) const;

    // Notes what the database has made of a column: a new identity, the result of a procedure, or a changed value. If
    // `value` was rounded for the column of the report, `unrounded` is the exact value in the database.
    void receive(const SentRow& sent, int column, const Value& value, const std::optional<Value>& unrounded = {});

    void markStored();  // call it when the database has stored the rows
    // Call it when the update has failed. Removes the "updated" marks. Also discards new rows that were deleted while
    // they were being sent, if the database does not have them.
    void failed();

    // These functions are for updates with UpdateOptions::keepsMarks. The rows of such an update still count as changed
    // after it has succeeded. At first only new rows get the values that were received from the database. They need
    // them at once, because other rows may refer to a new row by the number that the database has given it. A rollback
    // takes the received values away again.

    // Keeps the rows in RowSet::sent, where they wait for vxResetUpdateFlags(). Returns at once. The result is false if
    // the report has discarded all its rows since the update began.
    bool wait();
    void onCommitted();  // gives all rows the received values; the rows still count as changed
    void onRolledBack();
    // Call it if a row was read again from the database while it is waiting in RowSet::sent. Shows the value in the
    // report. Returns false if the row was not sent.
    bool show(RowId row, int column, const Value& value, const std::optional<Value>& unrounded);
    RowSet& rows() const { return rows_; }

private:
    struct Received {
        RowId row;
        int column;
        Value before, value;
        std::optional<Value> unrounded;
        bool isTaken = false;  // the row has got the value, or keeps another one that the program has set meanwhile
    };

    bool isUntouched() const { return rows_.changes() == changes_; }
    // Calls `change`, which changes rows of the report for the update itself. This does not affect isUntouched(), which
    // is about changes by the program or the user.
    template <class Change>
    void withoutTouching(Change change);
    bool isIn(RowBuffer buffer, RowId row) const { return rows_.positionOf(row, buffer) >= 0; }
    bool isGone(RowId row) const;
    void copy(RowId row, RowBuffer buffer);
    void goOnFrom(const SentRows& waiting);
    // The index is the id of a row in the report. The value is the id of its copy, or 0 if the row was not sent.
    std::vector<RowId> copies() const;
    void mark(bool areBeingSent);
    void takeReceived(bool onlyOfNewRows = false);
    void takeUnrounded();
    void dropDeleted();
    void finish(const SentRow& sent, bool isUntouched);
    void noteObjects(const SentRow& sent);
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
