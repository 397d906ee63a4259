// Rows as they were when changes carried them, which is what both sides knew. By it each side tells what became of a
// row here and there since then, and does both.
#pragma once

#include "engine/rows/rows.h"

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

// A row as it is here, as it was when it travelled, or as it comes. What the database holds and what was typed on top
// of that are told apart.
struct RowVersion {
    const RowSet* rows = nullptr;
    RowId row = 0;  // 0: there is none
    RowBuffer buffer = RowBuffer::deleted;
    bool isStored = false;  // since then, just as it was

    bool isDeleted() const { return buffer == RowBuffer::deleted; }
    bool isInDatabase() const { return row && (isStored || !rows->marks(row).isNew); }
    bool isWaiting() const;  // for an update
    Value value(int column) const { return row ? rows->value(row, column) : Value(); }
    std::optional<Value> original(int column) const { return row ? rows->original(row, column) : std::nullopt; }
    LargeObject object(int column) const;
    bool isTyped(int column) const;
    bool hasSame(const RowVersion& other, int column) const;
    bool holdsSame(const RowVersion& other) const;  // in the database
};

struct ItemChange {
    int column;
    Value value;
    std::optional<LargeObject> object;
};
// What was typed in a row since it was as before. What another state of it has already is left out.
std::vector<ItemChange> typedSince(const RowVersion& before, const RowVersion& row, const RowVersion* other = nullptr);
void reapplyEdits(RowSet& rows, RowId row, const std::vector<ItemChange>& changes);
void copyRow(const RowVersion& from, RowSet& to, RowId copy);

struct SyncedRow {
    struct State {
        std::uint32_t number;  // of the changes that carried it from here; 0: both know it
        RowId copy;            // several may have the same; 0 for one that was gone
        RowBuffer buffer;
        bool isStored = false;
        bool isTheirs = false;
    };
    std::vector<State> states;                     // the other one may not have heard of those behind the first
    std::uint32_t sender = 0, sendersNumbers = 0;  // who told it last
    bool isAsked = false;                          // by the sender, to be stored here, and nothing else was typed
    bool isRefused = false;                        // by an update here, since it came

    bool isGone = false;    // deleted from the database, or dropped here
    bool wasNew = false;    // then, and never stored, as far as is known here
    bool mustTell = false;  // what became of it, or once more
};

class SyncedRows {
public:
    void fit(const RowSet& rows);  // to its columns; with others nothing is known any more

    std::unordered_map<RowId, SyncedRow> all;

    std::optional<RowVersion> common(const SyncedRow& row) const;  // as both sides know it
    RowVersion first(const SyncedRow& row) const { return stateOf(row.states.front()); }

    bool write(const RowVersion& row, std::uint32_t number);  // whether it is still as it came
    void writeGone(RowId row, std::uint32_t number);
    bool writeStored(const RowVersion& row, std::uint32_t number);  // whether the others know how it is

    bool isAsStored(const RowVersion& row) const;  // as the others were told that the database has it

    // whether the other one, who heard of these changes, knows all
    bool acknowledge(SyncedRow& row, std::uint32_t number);
    void forget(RowId row);  // how it was
    RowVersion copy(const RowVersion& row);
    void come(SyncedRow& row, const RowVersion& copy);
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
