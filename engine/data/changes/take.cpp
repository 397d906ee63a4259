#include "engine/data/changes/changes.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/changes/form.h"
#include "engine/data/changes/former_names.h"
#include "engine/data/changes/read.h"
#include "engine/data/changes/take_row.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <algorithm>
#include <iterator>

using namespace changes_form;

namespace {

class ChangesTaker {
public:
    ChangesTaker(VX_INSTANCE& owner, IncomingChanges& changes)
        : owner_(owner), rows_(*owner.rows.set), changes_(changes), sender_(changes.joined.placeOf[0]) {}

    void take() {
        rows_.throwIfBusy();
        takePart(owner_, changes_.joined);
        noteTaken();
        leaveOutEchoes();
        for (const RowId row : nameFormerRows(owner_, changes_)) synced().forget(row);
        std::vector<bool> areNamed(rows_.lastId() + 1);
        for (const IncomingRow& incoming : changes_.rows) {
            const RowId row = rowOfName(rows_, incoming.name);
            areNamed[row] = true;
            known_.push_back(find(row));  // found now, before rows are moved
        }
        withdrawRefused(areNamed);
        for (std::size_t i = 0; i < known_.size(); ++i) takeRow(changes_.rows[i], known_[i]);
        moveRows();
        arrangeRows(owner_);
        refreshEdits(owner_);
    }

private:
    struct Place {
        RowId row = 0;
        RowBuffer buffer = RowBuffer::deleted;
    };
    using Goal = std::optional<RowBuffer>;  // std::nullopt if the row is to be discarded

    SyncedRows& synced() { return rows_.exchange->synced; }
    RowVersion stateOf(Place known) const { return {&rows_, known.row, known.buffer}; }
    Place find(RowId row) const {
        for (const Section& section : sections)
            if (row && rows_.positionOf(row, section.buffer) >= 0) return {row, section.buffer};
        return {};
    }

    void noteTaken() {
        // The incoming changes say which changes of this report the other report has received last. That number can
        // come from an earlier report with the same id, and be higher than the present number of this report. Continue
        // with the higher number. Otherwise this report would assume that its next changes were received, even if they
        // get lost.
        const std::uint32_t heard = changes_.answers.value_or(0), number = changesNumber(owner_);
        if (heard > number) retrieveState(owner_).changesBefore += heard - number;
        TakenChanges& last = rows_.exchange->taken[sender_];
        const bool isSame = last.numbersFrom == changes_.numbersFrom;
        wasTaken_ = changes_.answers && isSame && changes_.number <= last.number;
        // An older version of this program does not say which changes it has received. Such a sender counts as having
        // received all of them. So does a sender that has retrieved its rows again since its last message.
        const bool knowsAll = !changes_.answers || (last.number && !isSame && hasReadSince(last));
        heard_ = knowsAll ? ~std::uint32_t{0} : *changes_.answers;
        tellAgain();
        if (!wasTaken_) last = {changes_.numbersFrom, changes_.number};
    }

    // Whether the sender seems to have retrieved its rows after it sent the changes in `last`.
    //
    // A report identifies itself by a new number (see askerOf()) after its rows were replaced. The number shows whether
    // the new rows came from another report or a stored one. If they came from neither, they count as retrieved. The
    // incoming changes contain the numbers of the sender in their order. So the result is true if any number after that
    // of `last` is for retrieved rows.
    bool hasReadSince(const TakenChanges& last) const {
        if (!speaksForOther(changes_.numbersFrom)) return true;
        const std::uint32_t sender = rows_.exchange->partners[sender_];
        const std::vector<std::uint32_t>& names = changes_.askerNames;
        const auto hasRead = [&](std::uint32_t name) { return !speaksForOther(name - sender); };
        const auto readAs = std::ranges::find_if(names.rbegin(), names.rend(), hasRead);
        const auto sentAs = std::ranges::find(names, askerOf(sender, last.numbersFrom));
        return readAs != names.rend() && sentAs < std::ranges::find(names, *readAs);
    }

    // Leaves rows out of the changes if they bring nothing new.
    //
    // An echo is a row that waits for an update in the other report only because this report has asked for that. Echoes
    // are left out. If the row no longer waits here, the next changes notify the other report of that. But if this
    // report has lost the row, the echo is used to bring it back. A row is not lost if it was deleted here, or if it is
    // missing because the rows were retrieved or loaded again.
    //
    // If the other report did not know the present rows of this report when it sent the changes, rows that do not wait
    // for an update there are left out, too.
    void leaveOutEchoes() {
        const bool areForRowsBefore = changes_.answers.value_or(0) > 0 && *changes_.answers < rows_.exchange->readAt;
        const RetrieveState& state = retrieveState(owner_);
        const bool hasReadAgain = state.hasRetrieved || rows_.exchange->loadedAt > 0;
        std::erase_if(changes_.rows, [&](const IncomingRow& row) {
            if (!row.isEcho) return areForRowsBefore && !row.isWaiting();
            const RowVersion mine = stateOf(find(rowOfName(rows_, row.name)));
            const auto known = synced().all.find(rowOfName(rows_, row.name));
            const bool isKnown = known != synced().all.end();
            if (!mine.row && !(isKnown && isGone(known->second))) return !isKnown && hasReadAgain;
            if (!isKnown) return true;
            // The row still has its changes in the other report, so withdrawRefused() must not undo them here.
            known->second.isRefused = false;
            known->second.mustTell |= !mine.isWaiting();
            return true;
        });
    }

    // Notes which states of rows both reports know now. The incoming changes say which changes of this report the other
    // report has received. If it has not received that a row was stored or deleted, the row is sent again.
    //
    // Skips rows that were last sent by a third report. If the sender is an older version of this program, which does
    // not say what it has received, rows that no other report has sent are skipped, too.
    void tellAgain() {
        for (auto each = synced().all.begin(); each != synced().all.end();) {
            SyncedRow& known = each->second;
            const bool isOfSender = known.sender ? known.sender == sender_ : changes_.answers.has_value();
            const bool isTold = isOfSender && !known.states.empty();
            const bool isHeard = isTold && synced().acknowledge(known, heard_);
            if (isTold && !isHeard && known.states.back().isStored) known.mustTell = true;
            each = isHeard && known.isGone && !known.mustTell ? synced().all.erase(each) : std::next(each);
        }
    }

    void takeRow(const IncomingRow& incoming, Place here) {
        const RowId row = rowOfName(rows_, incoming.name);
        // These changes may have been taken before, because they arrive late or twice. Then the row is taken again only
        // in two cases:
        //
        // - It waits for an update in the other report, and was not removed here. So it may have to wait for an update
        // here, too.
        // - Both reports know an earlier state of the row, with which it can be compared.
        const bool isNews = incoming.isWaiting() && (here.row || !row);
        auto known = synced().all.find(row);
        const bool hasTravelled = known != synced().all.end() && !known->second.states.empty() && changes_.answers;
        // tellAgain() has skipped the row if a third report was the last to send it. So note here, too, which states of
        // the row the other report has received.
        if (hasTravelled) synced().acknowledge(known->second, heard_);
        if (wasTaken_ && !isNews && !(hasTravelled && synced().common(known->second))) return;
        if (here.row) forgetStored(here);
        const std::optional<RowVersion> unreceived = incoming.isStored ? std::nullopt : unreceivedChanges(here);
        if (unreceived) {
            const RowVersion theirs = stateThere(incoming, *unreceived);
            synced().addBefore(row, *unreceived, theirs);
            synced().discard(theirs);
            known = synced().all.find(row);
        }
        if ((hasTravelled || unreceived) && isOnTop(incoming, known->second)) {
            // Compare with the oldest state of the row that this report remembers, even if it is not certain that the
            // other report has received that state. If this report was stored and loaded again after it had sent the
            // row, the incoming row may be the answer to what was sent.
            const RowVersion before = synced().first(known->second);
            if (hasNews(incoming, known->second, here, before)) return merge(incoming, here, before);
        }
        takeAsItIs(incoming, here);
    }
    // Both reports can have changed a row before they exchange it for the first time. The incoming row then lacks the
    // changes of this report, and they have to be applied to it again. Returns the row with these changes, or
    // std::nullopt if there are none. Changes that may have reached the sender or come from it do not count.
    std::optional<RowVersion> unreceivedChanges(Place here) {
        const auto known = synced().all.find(here.row);
        const bool isKnown = known != synced().all.end();
        if (!changes_.answers || (isKnown && known->second.isAsked)) return {};
        const bool wasSent = isKnown && !known->second.states.empty();
        if (wasSent) {
            // This report may have been stored and loaded again after it had sent the changes. Then assume that the
            // sender has received them, unless it has never received any changes of this report.
            const std::uint32_t number = known->second.states.front().number;
            if (number == 0 || (number <= rows_.exchange->loadedAt && *changes_.answers > 0)) return {};
        }
        const RowVersion changed = wasSent ? synced().first(known->second) : stateOf(here);
        return changed.isWaiting() && changed.isInDatabase() ? std::optional(changed) : std::nullopt;
    }
    // Resets the marks of a row whose changes are in the database, if the program has not done that.
    void forgetStored(Place here) {
        const RowMarks marks = rows_.marks(here.row);
        if (!marks.updated && !(marks.modified && synced().isAsStored(stateOf(here)))) return;
        if (marks.updated) synced().all[here.row].mustTell = true;
        markStored(rows_, here.row);
    }

    // Whether the incoming row can be compared with the first state that this report remembers of the row. That is not
    // possible if the row waits for an update in the other report, and the remembered state came from a third report.
    // The other report may never have seen this state. For example, several users can load the same stored report and
    // continue with it. None of them has seen what the others have typed.
    bool isOnTop(const IncomingRow& incoming, const SyncedRow& known) const {
        if (!incoming.isWaiting() || !known.states.front().isTheirs) return true;
        const std::uint32_t teller = askerOf(rows_.exchange->partners[*known.sender], known.sendersNumbers);
        return std::ranges::count(changes_.askerNames, teller) > 0;
    }

    // Whether the row was removed here for good. A new row that was discarded here can come back if another report asks
    // again to store it.
    static bool isGone(const SyncedRow& known) { return known.isGone && !(known.wasNew && known.isAsked); }
    // Whether the row waits for an update in this report, or was saved, removed or restored here since the state
    // `before`.
    bool hasNews(const IncomingRow& incoming, const SyncedRow& known, Place here, const RowVersion& before) const {
        if (!here.row) return incoming.isWaiting() ? isGone(known) : known.isGone;
        const RowVersion mine = stateOf(here);
        return mine.isWaiting() || known.mustTell || mine.isDeleted() != before.isDeleted();
    }

    void takeAsItIs(const IncomingRow& incoming, Place here) {
        // A row that is only reported as stored comes without its values, so it cannot be added here.
        if (!here.row && incoming.isStored) return;
        const bool wasWaiting = stateOf(here).isWaiting();
        Goal goal = incoming.buffer;
        if (!here.row) here = append(incoming);
        if (incoming.isStored) {
            // The other report has discarded a new row, but an update here has stored it in the meantime.
            const bool mustBeDeleted = incoming.marks.isNew && !rows_.marks(here.row).isNew;
            markStored(rows_, here.row);
            if (incoming.buffer == RowBuffer::deleted && !mustBeDeleted) goal = {};
        } else {
            fillRow(rows_, here.row, incoming);
        }
        put(here, goal);
        const RowVersion mine = {&rows_, here.row, goal.value_or(RowBuffer::deleted)};
        if (goal) noteCome(here.row, synced().copy(mine), wasWaiting, mine.isWaiting());
    }

    Place append(const IncomingRow& incoming) {
        // If the row was here before, the new row takes over what is known about the old one.
        auto known = synced().all.extract(rowOfName(rows_, incoming.name));
        const Place here = {rows_.append(incoming.buffer), incoming.buffer};
        setExchangedName(rows_, here.row, incoming.name);
        if (!known) return here;
        known.key() = here.row;
        known.mapped().isGone = known.mapped().wasNew = known.mapped().mustTell = false;
        synced().all.insert(std::move(known));
        return here;
    }

    void noteCome(RowId row, const RowVersion& state, bool wasWaiting, bool isWaiting) {
        SyncedRow& known = synced().all[row];
        synced().come(known, state);
        known.sender = sender_;
        known.sendersNumbers = changes_.numbersFrom;
        known.isAsked = isWaiting && (known.isAsked || !wasWaiting);
        known.isRefused = false;
    }

    // Combines the changes of both reports. Takes the row from the report that knows better what the database has. Then
    // applies the edits again that were made in the other report since the state `before`.
    void merge(const IncomingRow& incoming, Place here, const RowVersion& before) {
        const RowVersion mine = stateOf(here), theirs = stateThere(incoming, before);
        const bool isNews = theirs.isStored || !theirs.holdsSame(before), wasWaiting = mine.isWaiting();
        const std::vector<ItemChange> typed =
            isNews ? typedSince(before, mine, &theirs) : typedSince(before, theirs, &mine);
        const bool wasMoved = mine.isDeleted() != before.isDeleted();
        const RowBuffer buffer = wasMoved || theirs.buffer == before.buffer ? mine.buffer : theirs.buffer;
        const bool isInDatabase = (isNews ? theirs : mine).isInDatabase();
        const Goal goal = buffer == RowBuffer::deleted && !isInDatabase ? Goal() : buffer;
        if (goal && !here.row) here = append(incoming);
        if (goal) {
            if (theirs.row && (isNews || !mine.row)) copyRow(theirs, rows_, here.row);
            RowMarks marks = rows_.marks(here.row);
            if (!isInDatabase && !marks.isNew) {
                rows_.dropOriginals(here.row);
                marks = {.isNew = true, .modified = true};
            }
            if (buffer == RowBuffer::deleted) marks.updated = false;
            rows_.setMarks(here.row, marks);
            reapplyEdits(rows_, here.row, typed);
        }
        if (here.row) put(here, goal);
        const bool isWaiting = goal && RowVersion{&rows_, here.row, *goal}.isWaiting();
        noteCome(here.row ? here.row : rowOfName(rows_, incoming.name), theirs, wasWaiting, isWaiting);
    }

    RowVersion stateThere(const IncomingRow& incoming, const RowVersion& before) {
        if (incoming.isStored && incoming.buffer == RowBuffer::deleted) return {.isStored = !incoming.marks.isNew};
        if (incoming.isStored) return {before.rows, before.row, incoming.buffer, true};
        RowVersion state = synced().copy(before);
        fillRow(synced().copies(), state.row, incoming);
        state.buffer = incoming.buffer;
        return state;
    }

    // The sender may have asked this report to store changes of a row, and an update here has failed since then. If the
    // sender does not send this row any more, its changes are undone here. A row that was edited here in the meantime
    // keeps its changes.
    void withdrawRefused(const std::vector<bool>& areNamed) {
        if (wasTaken_) return;
        for (auto& [row, known] : synced().all) {
            if (known.sender != sender_ || !known.isAsked || !known.isRefused || areNamed[row]) continue;
            known.isAsked = known.isRefused = false;
            const Place here = find(row);
            const RowVersion mine = stateOf(here);
            const std::optional<RowVersion> came = synced().common(known);
            if (came && mine.isWaiting() && mine.isDeleted() == came->isDeleted() && typedSince(*came, mine).empty())
                withdraw(here);
        }
    }

    void withdraw(Place known) {
        synced().forget(known.row);
        if (rows_.marks(known.row).isNew) return put(known, {});
        giveUpChanges(rows_, known.row);
        put(known, known.buffer == RowBuffer::deleted ? RowBuffer::primary : known.buffer);
    }

    // Move rows

    void put(Place known, Goal goal) {
        if (!goal)
            gone_.push_back(known.row);
        else if (known.buffer != *goal)
            moved_.push_back({known.row, *goal});
    }

    // Moves all rows at once, because that is much faster than one by one.
    void moveRows() {
        if (moved_.empty() && gone_.empty()) return;
        std::vector<bool> leaves(rows_.lastId() + 1), isGone(rows_.lastId() + 1);
        for (const RowId row : gone_) {
            isGone[row] = true;
            moved_.push_back({row, RowBuffer::deleted});
        }
        for (const Place& each : moved_) leaves[each.row] = true;
        tellThatGo(leaves);
        RowIds buffers[std::size(sections)];
        for (const Section& section : sections)
            for (const RowId row : rows_.rows(section.buffer))
                if (!leaves[row]) buffers[static_cast<std::size_t>(section.buffer)].push_back(row);
        for (const Place& each : moved_) {
            if (leaves[each.row]) buffers[static_cast<std::size_t>(each.buffer)].push_back(each.row);
            leaves[each.row] = false;  // in case a row is in the list twice
        }
        for (const Section& section : sections)
            rows_.arrange(section.buffer, std::move(buffers[static_cast<std::size_t>(section.buffer)]));
        discardDeleted(rows_, isGone);
    }

    void tellThatGo(const std::vector<bool>& leaves) {
        const std::vector<RowId> before(rows_.rows().begin(), rows_.rows().end());
        for (int row = 0, count = static_cast<int>(before.size()); row < count; ++row) {
            const int first = row;
            while (row < count && leaves[before[row]]) ++row;
            if (row > first) notifyRowsWillBeRemoved(owner_, RowBuffer::primary, {first, row});
        }
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    IncomingChanges& changes_;
    const std::uint32_t sender_;  // index of the sender in RowExchange::partners
    // Whether this report has already applied these changes, or later ones of the same sender, as far as is known.
    bool wasTaken_ = false;
    // Identifies the last changes of this report that the sender has received (see changesNumber()). If the sender
    // counts as having received all changes, this is the largest 32-bit number.
    std::uint32_t heard_ = 0;
    // `known_` says for each row in the changes which row it is here, and in which buffer. `moved_` has the rows that
    // must be moved to another buffer, with that buffer.
    std::vector<Place> known_, moved_;
    std::vector<RowId> gone_;
};

}  // namespace

Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    IncomingChanges changes;
    if (const Status mistake = readChanges(owner, blob, changes); mistake != Status::ok) return mistake;
    ChangesTaker(owner, changes).take();
    return Status::ok;
}
