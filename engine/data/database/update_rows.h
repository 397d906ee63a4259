// The rows that an update sends, as they were when it began.
//
// Until the end of the update its report is left as it is: when it fails, nothing has to be put back, and what the host
// changes in an event is told apart from what was sent. That is what the next update sends.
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

class SentRows {
public:
    explicit SentRows(std::shared_ptr<RowSet> rows);  // all that changed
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

    // The database holds the rows now. With `keepMarks` they only take what was received.
    void becomeStored(bool keepMarks);
    void failed();  // no row is marked as updated

private:
    struct Received {
        RowId row, copy;
        int column;
        Value before;
        std::optional<Value> unrounded;
    };

    bool isIn(RowBuffer buffer, RowId row) const { return rows_->positionOf(row, buffer) >= 0; }
    bool isGone(RowId row) const;
    void copy(RowId row, RowBuffer buffer);
    void takeReceived();
    void takeUnrounded();
    void dropDeleted();
    void finish(const SentRow& sent, bool isUntouched);
    void noteObjects(const SentRow& sent);  // those that were sent with it
    bool keepChanges(const SentRow& sent);
    bool isAsSent(const SentRow& sent, int column) const;

    std::shared_ptr<RowSet> rows_;
    RowSet values_;
    std::vector<SentRow> all_;
    std::vector<Received> received_;
    std::uint32_t generation_;
    std::uint64_t changes_;
};
