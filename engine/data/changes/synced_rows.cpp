/*
 * Compares versions of a row, lists the edits that lie between them, and keeps the earlier states
 * from which such comparisons start. The values of a state are in a row of `copies_`, which
 * several states can share. When the last state that uses this row is forgotten, its id goes to
 * `unused_`, and copy() fills the row again. fit() has to run first, because it creates `copies_`.
 * Sending a row can append a state with the number of the changes, acknowledge() makes the latest
 * received state the common one, and come() puts an arriving state in its place.
 */
#include "engine/data/changes/synced_rows.h"

#include "engine/data/changes/take_row.h"
#include "engine/expr/compare.h"

#include <algorithm>

namespace {

// The content that the database has for a large object, according to this state of the row. Returns std::nullopt if the
// state does not show it, for example because the row is deleted.
std::optional<LargeBytes> heldObject(const RowVersion& state, int column) {
    const LargeObject object = state.object(column);
    // The content of a typed item is the edit itself, so what the database has is in `inDatabase`.
    if (state.isTyped(column)) return object.inDatabase;
    const bool isKnown = object.content.given() || !state.isDeleted();  // deleted rows are sent without objects
    return isKnown ? std::optional(object.content) : std::nullopt;
}

// Equal values are not enough. An 8 typed over a 5 and an 8 loaded from the database look the
// same, but differ in isTyped(). `a` needs its `rows` even if it has no row, because the columns
// are counted there.
bool isSame(const RowVersion& a, const RowVersion& b) {
    if (a.isDeleted() != b.isDeleted() || a.isWaiting() != b.isWaiting() || !a.holdsSame(b)) return false;
    for (int column = 1; column <= a.rows->columnCount(); ++column)
        if (a.isTyped(column) != b.isTyped(column) || !a.hasSame(b, column)) return false;
    return true;
}

}  // namespace

bool RowVersion::isWaiting() const {
    // A stored version does not wait, whatever marks its row still has.
    if (!row || isStored) return false;
    const RowMarks marks = rows->marks(row);
    return marks.isNew || marks.modified || isDeleted();
}

LargeObject RowVersion::object(int column) const {
    const LargeObject* object = row ? rows->largeObject(row, column) : nullptr;
    return object ? *object : LargeObject();
}

bool RowVersion::isTyped(int column) const {
    // In a new row all items count as typed, because the database has none of them yet.
    return row && !isStored && (rows->marks(row).isNew || rows->original(row, column));
}

bool RowVersion::hasSame(const RowVersion& other, int column) const {
    return areSameValues(value(column), other.value(column)) && object(column) == other.object(column);
}

bool RowVersion::holdsSame(const RowVersion& other) const {
    // If neither version is in the database, there is nothing to compare, and they count as the
    // same.
    if (!isInDatabase() || !other.isInDatabase()) return isInDatabase() == other.isInDatabase();
    const auto held = [](const RowVersion& state, int column) {
        return state.isStored ? state.rows->value(state.row, column) : state.rows->valueBefore(state.row, column);
    };
    for (int column = 1; column <= rows->columnCount(); ++column) {
        if (!areSameValues(held(*this, column), held(other, column))) return false;
        const std::optional<LargeBytes> object = heldObject(*this, column), before = heldObject(other, column);
        // An object that one of the versions does not show is no proof of a difference.
        if (object && before && *object != *before) return false;
    }
    return true;
}

// Also returns items that the program has marked as modified, but no new values from the database.
std::vector<ItemChange> typedSince(const RowVersion& before, const RowVersion& row, const RowVersion* other) {
    std::vector<ItemChange> changes;
    for (int column = 1; row.row && column <= row.rows->columnCount(); ++column) {
        // A changed item is listed if it was typed and `other` does not have it. An unchanged one
        // is listed if it has got an original value since `before`. Example: an item was 5 and is
        // now a typed 8. It is listed if `other` still has 5, but not if `other` has 8, too. If
        // the 8 came from the database, it is left out.
        const bool isChanged = !row.hasSame(before, column);
        const bool isMarked = !row.isStored && row.original(column) && !before.isTyped(column);
        if (isChanged ? !row.isTyped(column) || (other && row.hasSame(*other, column)) : !isMarked) continue;
        const LargeObject object = row.object(column);
        const bool hasOtherObject = !(object == before.object(column));
        changes.push_back({column, row.value(column), hasOtherObject ? std::optional(object) : std::nullopt});
    }
    return changes;
}

void reapplyEdits(RowSet& rows, RowId row, const std::vector<ItemChange>& changes) {
    for (const auto& [column, value, object] : changes) {
        if (object)
            rows.editLargeObject(row, column, *object);
        else
            rows.edit(row, column, value);
    }
}

// Copies a row, but does not store values that are there already. Storing them would count as a change, and a report
// has to send its changes before it can take others.
void copyRow(const RowVersion& from, RowSet& to, RowId copy) {
    // The target can be a reused copy that still has the originals of another row. They must be
    // overwritten even if `from` has none.
    const bool hasOriginals = (from.row && from.rows->hasOriginals(from.row)) || to.hasOriginals(copy);
    for (int column = 1; column <= to.columnCount(); ++column) {
        if (const Value value = from.value(column); !areSameValues(to.value(copy, column), value))
            to.store(copy, column, value);
        const LargeObject object = from.object(column), *there = to.largeObject(copy, column);
        if (there ? !(*there == object) : from.row && from.rows->largeObject(from.row, column))
            to.storeLargeObject(copy, column, object);
        to.setInDatabase(copy, column, object.inDatabase);
        // setOriginal() can discard the unrounded value, so call it before setUnrounded().
        if (hasOriginals) to.setOriginal(copy, column, from.original(column));
        to.setUnrounded(copy, column, from.row ? from.rows->unrounded(from.row, column) : std::nullopt);
    }
    RowMarks marks = from.row ? from.rows->marks(from.row) : RowMarks();
    // This mark stays as it is in the target. All others come from `from`.
    marks.isBeingSent = to.marks(copy).isBeingSent;
    to.setMarks(copy, marks);
    if (from.isStored) markStored(to, copy);
}

void SyncedRows::fit(const RowSet& rows) {
    if (copies_ && copies_->types() == rows.types()) return;
    // The states and `unused_` contain row ids of the old `copies_`, so they must not outlive it.
    all.clear();
    unused_.clear();
    copies_ = std::make_unique<RowSet>(rows.types());
    copies_->keepOnDisk(rows.isOnDisk());
}

std::optional<RowVersion> SyncedRows::common(const SyncedRow& row) const {
    const bool isThere = !row.states.empty() && row.states.front().number == 0;
    return isThere ? std::optional(first(row)) : std::nullopt;
}

bool SyncedRows::acknowledge(SyncedRow& row, std::uint32_t number) {
    // The states are in the order of their numbers. Example: with states 0, 3, 5 and 8, and
    // `number` 5, the first two are forgotten and 5 becomes 0. That leaves 0 and 8, so the result
    // is false. There must be at least one state.
    const auto unheard = std::ranges::find_if(row.states, [&](const auto& state) { return state.number > number; });
    if (unheard - row.states.begin() > 1) {
        // The request stays only if nothing was typed between the first state and the latest
        // received one. Check this before forget() removes the first state.
        row.isAsked &= typedSince(stateOf(row.states.front()), stateOf(*std::prev(unheard))).empty();
        forget(row, std::prev(unheard) - row.states.begin());
    }
    if (row.states.front().number <= number) row.states.front().number = 0;
    return row.states.back().number == 0;
}

void SyncedRows::forget(SyncedRow& row, std::ptrdiff_t count, std::ptrdiff_t first) {
    for (; count > 0; --count) {
        const auto state = row.states.begin() + first;
        const RowId copy = state->copy;
        row.states.erase(state);
        // Another state may still use the copy. If it were reused now, the values of that state
        // would change.
        if (copy && std::ranges::find(row.states, copy, &SyncedRow::State::copy) == row.states.end())
            unused_.push_back(copy);
    }
}

void SyncedRows::forget(RowId row) {
    const auto known = all.find(row);
    if (known == all.end()) return;
    // Release the copies before the entry is reset, because only the states know their ids.
    forget(known->second, std::ssize(known->second.states));
    known->second = {.isAsked = known->second.isAsked};
}

RowVersion SyncedRows::copy(const RowVersion& row) {
    RowId copy = 0;
    if (unused_.empty()) {
        copy = copies_->append();
    } else {
        copy = unused_.back();
        unused_.pop_back();
    }
    copyRow(row, *copies_, copy);
    // The caller must put the copy into a state or discard() it. Otherwise it is never reused.
    return {copies_.get(), copy, row.buffer};
}

// Adds a state of a row. Keeps only the first state and the latest ones, `remembered` in all. Otherwise their number
// would grow without end for reports that never confirm what they have received. A late confirmation still finds its
// state, unless the row was sent that often in the meantime.
void SyncedRows::add(SyncedRow& row, SyncedRow::State state) {
    constexpr std::size_t remembered = 50;
    if (row.states.size() >= remembered) forget(row, 1, 1);
    row.states.push_back(state);
}

bool SyncedRows::write(const RowVersion& row, std::uint32_t number) {
    SyncedRow& known = all[row.row];
    known.mustTell = false;
    // The row is still as it was stored in the database. It can be marked as changed nevertheless, because a program
    // can keep the marks after an update.
    if (isAsStored(row)) return false;
    // An unchanged row keeps its earlier state and number, so a confirmation of the first sending
    // is enough.
    if (!known.states.empty() && isSame(stateOf(known.states.back()), row))
        return known.isAsked && known.states.back().isTheirs;
    add(known, {number, copy(row).row, row.buffer, !row.isWaiting()});
    return false;
}

void SyncedRows::writeGone(RowId row, std::uint32_t number) {
    SyncedRow& known = all[row];
    // A row that is reported as gone again gets no second state, and keeps its first number.
    if (known.states.empty() || known.states.back().copy != 0) add(known, {number, 0, RowBuffer::deleted, true});
    known.isGone = true;
    known.mustTell = false;
}

bool SyncedRows::hasSame(const RowVersion& row, const SyncedRow::State& state) const {
    for (int column = 1; column <= copies_->columnCount(); ++column)
        if (!row.hasSame(stateOf(state), column)) return false;
    return true;
}

bool SyncedRows::isAsStored(const RowVersion& row) const {
    const auto known = all.find(row.row);
    if (known == all.end() || known->second.states.empty()) return false;
    const SyncedRow::State& last = known->second.states.back();
    return last.isStored && last.buffer == row.buffer && hasSame(row, last);
}

bool SyncedRows::writeStored(const RowVersion& row, std::uint32_t number) {
    all[row.row].mustTell = false;
    const std::vector<SyncedRow::State>& states = all[row.row].states;
    const auto isAsNow = [&](const SyncedRow::State& state) { return hasSame(row, state); };
    // Every state has to match, because the other report may have any of them. Example: the common
    // state has 5, a later one 8, and the row has 5 again. The other report may have 8 now, so the
    // values must be sent.
    const bool isKnown = common(all[row.row]) && std::ranges::all_of(states, isAsNow);
    if (!isKnown)
        write(row, number);
    else if (!states.back().isStored)
        add(all[row.row], {number, states.back().copy, row.buffer, true});
    return isKnown;
}

void SyncedRows::come(SyncedRow& row, const RowVersion& copy) {
    const bool hadCommon = common(row).has_value();
    // Insert first, then forget. The new state can use the same copy as the old common one, and
    // forget() would otherwise release it. States that are not confirmed yet stay behind the new
    // one.
    row.states.insert(row.states.begin() + hadCommon, {0, copy.row, copy.buffer, copy.isStored, true});
    forget(row, hadCommon);
}

void SyncedRows::addBefore(RowId row, const RowVersion& changed, const RowVersion& theirs) {
    const RowVersion before = copy(changed);
    giveUpChanges(*copies_, before.row);
    std::vector<ItemChange> known = typedSince(before, changed);
    // Keep only edits that both reports have. Example: the database has 5 in two columns, 8 and 9
    // were typed here, and the other report has typed only the 8. The state gets 8 and 5, so only
    // the 9 counts as a change of this report.
    std::erase_if(known, [&](const ItemChange& change) {
        return !theirs.isTyped(change.column) || !theirs.hasSame(changed, change.column);
    });
    reapplyEdits(*copies_, before.row, known);
    // Leave the row undeleted in the earlier state, so that the deletion shows as a change made
    // here.
    const bool isDeletedHereOnly = changed.isDeleted() && !theirs.isDeleted();
    std::vector<SyncedRow::State>& states = all[row].states;
    states.insert(states.begin(), {0, before.row, isDeletedHereOnly ? RowBuffer::primary : changed.buffer});
}
