// Rows as they were when two reports exchanged their changes (exchange.h). If both reports have changed a row since
// then, both versions are compared with such an earlier state. This shows what has happened to the row in each report,
// so that both changes can be applied.
#pragma once

#include "engine/rows/rows.h"

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

// A row as it is in this report, as it was when it was exchanged, or as it arrives from another report. What the
// database has is kept apart from changes that are not saved yet.
struct RowVersion {
    const RowSet* rows = nullptr;
    RowId row = 0;  // 0: there is none
    RowBuffer buffer = RowBuffer::deleted;
    bool isStored = false;  // the database has stored the row just as it is in this version

    bool isDeleted() const { return buffer == RowBuffer::deleted; }
    bool isInDatabase() const { return row && (isStored || !rows->marks(row).isNew); }
    bool isWaiting() const;  // whether it counts as new, changed or deleted
    Value value(int column) const { return row ? rows->value(row, column) : Value(); }
    std::optional<Value> original(int column) const { return row ? rows->original(row, column) : std::nullopt; }
    LargeObject object(int column) const;
    bool isTyped(int column) const;
    bool hasSame(const RowVersion& other, int column) const;
    bool holdsSame(const RowVersion& other) const;  // whether the database has the same values for both versions
};

struct ItemChange {
    int column;
    Value value;
    std::optional<LargeObject> object;
};
// What was typed in a row since the state `before`. Leaves out new values that `other`, another state of the row,
// already has.
std::vector<ItemChange> typedSince(const RowVersion& before, const RowVersion& row, const RowVersion* other = nullptr);
void reapplyEdits(RowSet& rows, RowId row, const std::vector<ItemChange>& changes);
void copyRow(const RowVersion& from, RowSet& to, RowId copy);

struct SyncedRow {
    struct State {
        // The number of the changes with which this state was first sent (see changesNumber()). 0 if both reports know
        // the state already.
        std::uint32_t number;
        // The row in SyncedRows::copies() that contains the values of this state. Several states can use the same row.
        // 0 if the row was gone.
        RowId copy;
        RowBuffer buffer;
        bool isStored = false;
        bool isTheirs = false;
    };
    // Earlier states of the row. If there is one that both reports know, it comes first. Then come those that were sent
    // to the other report, in their order. It is not certain that they have arrived.
    std::vector<State> states;
    // The last report that has sent the row: its index in RowExchange::partners, and the RowExchange::numbersFrom of
    // that report. std::nullopt if no other report has sent the row.
    std::optional<std::uint32_t> sender;
    std::uint32_t sendersNumbers = 0;
    // The sender has asked to store the row, which had no changes here at that time.
    bool isAsked = false;
    bool isRefused = false;  // an update here has failed since the sender has asked

    bool isGone = false;    // deleted from the database by an update, or discarded in this report while it was new
    bool wasNew = false;    // the row is gone, and was never stored, as far as is known here
    bool mustTell = false;  // the other report has to be told of the row, perhaps again
};

class SyncedRows {
public:
    // Call it before you use the states of rows. If the types of the columns have changed since the states were noted,
    // all states are forgotten.
    void fit(const RowSet& rows);

    std::unordered_map<RowId, SyncedRow> all;

    // Returns the state of the row that both this report and another one know. Returns std::nullopt if it is not
    // certain that there is one.
    std::optional<RowVersion> common(const SyncedRow& row) const;
    RowVersion first(const SyncedRow& row) const { return stateOf(row.states.front()); }

    // Notes that the row is sent with the changes of this number. Returns true if SyncedRow::isAsked is set, and the
    // row is still as it arrived and not stored yet.
    bool write(const RowVersion& row, std::uint32_t number);
    void writeGone(RowId row, std::uint32_t number);
    // Does the same as write() for a row that an update has stored. Returns true if both reports know a state of the
    // row, and this state and all later ones have its present values. Then the values are not sent.
    bool writeStored(const RowVersion& row, std::uint32_t number);

    // Whether the database has the row with these values, according to the last of the row's states.
    bool isAsStored(const RowVersion& row) const;

    // Notes that the other report has received the changes up to this number. Returns whether it knows the latest state
    // of the row now.
    bool acknowledge(SyncedRow& row, std::uint32_t number);
    // Forgets everything about the row, except whether another report has asked to store it.
    void forget(RowId row);
    RowVersion copy(const RowVersion& row);
    void discard(const RowVersion& copy) { unused_.push_back(copy.row); }
    void come(SyncedRow& row, const RowVersion& copy);
    // Notes that both reports know the row as it was before its first changes here. `changed` is the row with these
    // changes, and `theirs` is the row in the other report. A change that is in both of them counts as known to both
    // reports, because the other report may have loaded it from a stored state of this one.
    void addBefore(RowId row, const RowVersion& changed, const RowVersion& theirs);
    RowSet& copies() { return *copies_; }

private:
    RowVersion stateOf(const SyncedRow::State& state) const {
        return {copies_.get(), state.copy, state.buffer, state.isStored};
    }
    bool hasSame(const RowVersion& row, const SyncedRow::State& state) const;
    void add(SyncedRow& row, SyncedRow::State state);
    void forget(SyncedRow& row, std::ptrdiff_t count, std::ptrdiff_t first = 0);

    std::unique_ptr<RowSet> copies_;
    RowIds unused_;
};
