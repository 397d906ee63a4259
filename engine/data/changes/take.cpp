#include "engine/data/changes/changes.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/changes/form.h"
#include "engine/data/changes/former_names.h"
#include "engine/data/changes/read.h"
#include "engine/data/changes/take_row.h"
#include "engine/data/data.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/questions.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <algorithm>
#include <iterator>
#include <string_view>

using namespace changes_form;

namespace {

class ChangesTaker {
public:
    explicit ChangesTaker(VX_INSTANCE& owner) : owner_(owner), rows_(*owner.rows.set), asHere_(rows_) {}

    void take(ComingChanges& changes) {
        rows_.mustBeFree();
        rows_.exchange = std::move(changes.joined.exchange);
        noteMessage(changes);
        for (const RowId row : nameFormerRows(owner_, changes)) forgetAsked(row);
        std::vector<bool> areNamed(rows_.lastId() + 1);
        for (const ComingRow& coming : changes.rows) {
            const RowId row = rowOfName(rows_, coming.name);
            areNamed[row] = true;
            known_.push_back(find(row));  // while places are known
        }
        withdrawRefused(areNamed);
        for (std::size_t i = 0; i < known_.size(); ++i) takeRow(changes.rows[i], known_[i]);
        moveRows();
        arrangeRows(owner_);
        showInEdits(owner_);
    }

private:
    struct Place {
        RowId row = 0;
        RowBuffer buffer = RowBuffer::primary;
    };
    using Goal = std::optional<RowBuffer>;  // nothing for a row that goes for good

    void noteMessage(const ComingChanges& changes) {
        RowExchange& exchange = *rows_.exchange;
        sender_ = changes.joined.placeOf[0];
        exchange.taken.resize(exchange.partners.size());
        exchange.taken[sender_] = changes.number;
        if (!exchange.asAsked) exchange.asAsked = std::make_shared<TravelledRows>(rows_);
        isOfBefore_ = !changes.answers;
        isRepeated_ = !isOfBefore_ && exchange.lastTaken == changes.hash;
        exchange.lastTaken = changes.hash;
        const auto answered = std::ranges::find(exchange.written, changes.answers.value_or(0), &WrittenChanges::number);
        if (answered == exchange.written.end()) return;
        asWritten_ = answered->rows;
        storedSince_ = std::move(answered->stored);
        exchange.written.erase(exchange.written.begin(), std::next(answered));
    }

    Place find(RowId row) const {
        for (const Section& section : sections)
            if (row && rows_.positionOf(row, section.buffer) >= 0) return {row, section.buffer};
        return {};
    }
    bool isWaiting(Place known) const {
        const RowMarks marks = rows_.marks(known.row);
        return marks.isNew || marks.modified || known.buffer == RowBuffer::deleted;
    }

    void takeRow(const ComingRow& coming, Place known) {
        const RowId row = rowOfName(rows_, coming.name);
        if (isRepeated_ && hasOwnChanges(known)) return;  // typed here since then
        if (wasStoredHere(coming, row, known)) return takeOnceMore(coming, known);
        if (wasWritten(row)) {
            if (known.row) return takeUnderChanges(coming, known);
            const bool isGone = coming.isStored && coming.buffer == RowBuffer::deleted;
            if (asWritten_->marks(row).isNew && !isGone) return takeDropped(coming, row);
        }
        if (!known.row && coming.isStored) return;  // nobody can tell what it was
        const Goal goal = takeAsItIs(coming, known);
        put(known, goal);
    }

    Goal takeAsItIs(const ComingRow& coming, Place& known) {
        const bool isOwn = !coming.isStored && hasOwnChanges(known);
        const Goal goal = coming.isStored ? hearThatStored(coming, known.row) : fill(coming, known);
        if (goal && (!isOwn || rows_.exchange->asked.contains(known.row))) noteAsked({known.row, *goal}, isOwn);
        return goal;
    }

    Goal hearThatStored(const ComingRow& coming, RowId row) {
        // The other one dropped a new row, which an update stored here in the meantime.
        const bool mustBeDeleted = coming.marks.isNew && !rows_.marks(row).isNew;
        becomeStored(rows_, row);
        rows_.exchange->known.erase(row);
        return coming.buffer == RowBuffer::deleted && !mustBeDeleted ? Goal() : coming.buffer;
    }

    RowBuffer fill(const ComingRow& coming, Place& known) {
        if (!known.row) {
            known = {rows_.append(coming.buffer), coming.buffer};
            setExchangedName(rows_, known.row, coming.name);
        }
        fillRow(rows_, known.row, coming);
        noteKnownRow(rows_, known.row);
        return coming.buffer;
    }

    // Rows that others want to be stored here

    void noteAsked(Place asked, bool isOwn) {
        if (isOfBefore_ || !isWaiting(asked)) return;
        rows_.exchange->asAsked->note(rows_, asked.row, asked.buffer);
        rows_.exchange->asked[asked.row] = {.by = sender_};
        if (!isOwn) rows_.exchange->asked[asked.row].asItCame = valuesOf(rows_, asked.row);
    }

    // What waits here and isn't as it came was typed here, and stays so when others send it back.
    bool hasOwnChanges(Place known) const {
        if (!known.row || !isWaiting(known)) return false;
        const auto asked = rows_.exchange->asked.find(known.row);
        return asked == rows_.exchange->asked.end() || !isAsItCame(known, asked->second);
    }
    bool isAsItCame(Place known, const AskedRow& asked) const {
        return asked.asItCame == valuesOf(rows_, known.row) &&
               rows_.exchange->asAsked->wasDeleted(known.row) == (known.buffer == RowBuffer::deleted);
    }

    // Whoever read the row again knows what became of it.
    void forgetAsked(RowId row) {
        RowMarks marks = rows_.marks(row);
        marks.updated = false;
        rows_.setMarks(row, marks);
        const auto asked = rows_.exchange->asked.find(row);
        if (asked != rows_.exchange->asked.end()) asked->second.isStored = false;
    }

    bool wasWritten(RowId row) const { return asWritten_ && asWritten_->has(row); }
    const TravelledRows& asBothKnew(RowId row) const {
        return wasWritten(row) ? *asWritten_ : *rows_.exchange->asAsked;
    }

    // By an update here, since the sender last heard of the row
    bool wasStoredHere(const ComingRow& coming, RowId row, Place known) const {
        const auto asked = rows_.exchange->asked.find(row);
        const bool isAsked = asked != rows_.exchange->asked.end();
        const bool isStored = storedSince_.contains(row) || (isAsked && asked->second.isStored);
        if (isOfBefore_ || coming.isStored) return false;
        if (known.row) return isStored || (isAsked && rows_.marks(row).updated);
        return isStored && coming.buffer == RowBuffer::deleted && asBothKnew(row).wasDeleted(row);
    }

    // Unless its sender heard of that, only what is new since the last time is edited, and the answer tells it again.
    void takeOnceMore(const ComingRow& coming, Place known) {
        RowExchange& exchange = *rows_.exchange;
        if (!known.row) return exchange.gone.push_back({coming.name, false});
        const bool isOwn = hasOwnChanges(known);
        asHere_.note(rows_, known.row, known.buffer);
        fill(coming, known);
        const TravelledRows& before = asBothKnew(known.row);
        const bool wasNew = before.marks(known.row).isNew;
        const bool hasHeard = coming.marks.isNew ? !wasNew : !before.hadSameBefore(rows_, known.row);
        const std::vector<ItemChange> changes = before.changesOf(rows_, known.row);
        noteAsked({known.row, coming.buffer}, isOwn);
        if (!hasHeard) {
            exchange.asked[known.row].isStored = true;
            asHere_.giveBack(rows_, known.row);
            editAgain(rows_, known.row, changes);
            RowMarks marks = rows_.marks(known.row);
            marks.updated = !isWaiting({known.row, coming.buffer});
            rows_.setMarks(known.row, marks);
            if (!isOwn) exchange.asked[known.row].asItCame = valuesOf(rows_, known.row);
        }
        put(known, coming.buffer);
    }

    // What an update refused here, and its sender no longer asks for, was given up.
    void withdrawRefused(const std::vector<bool>& areNamed) {
        std::erase_if(rows_.exchange->asked, [&](const auto& each) {
            const auto& [row, asked] = each;
            if (asked.by != sender_ || !asked.isRefused || areNamed[row]) return false;
            const Place known = find(row);
            if (known.row && isWaiting(known) && isAsItCame(known, asked)) withdraw(known);
            return true;
        });
    }

    void withdraw(Place known) {
        if (rows_.marks(known.row).isNew) return put(known, {});
        giveUpChanges(rows_, known.row);
        put(known, known.buffer == RowBuffer::deleted ? RowBuffer::primary : known.buffer);
    }

    // Rows that somebody went on with here: each is again as it was sent, takes the answer, and then the rest is done
    // anew.

    void takeUnderChanges(const ComingRow& coming, Place known) {
        const bool isDeleted = known.buffer == RowBuffer::deleted;
        const bool wasMoved = isDeleted != asWritten_->wasDeleted(known.row);
        const std::vector<ItemChange> changes = asWritten_->changesOf(rows_, known.row);
        if (!changes.empty() || wasMoved) asWritten_->giveBack(rows_, known.row);
        const Goal goal = takeAsItIs(coming, known);
        if (wasMoved && !goal) {  // taken back here, and deleted in the database
            rows_.dropOriginals(known.row);
            rows_.setMarks(known.row, {.isNew = true, .modified = true});
        }
        editAgain(rows_, known.row, changes);
        if (wasMoved && isDeleted) return stayDeleted(known);
        put(known, wasMoved ? known.buffer : goal);
    }

    // A new row that is gone here may be in the database by now.
    void takeDropped(const ComingRow& coming, RowId dropped) {
        Place known = {rows_.append(RowBuffer::deleted), RowBuffer::deleted};
        setExchangedName(rows_, known.row, coming.name);
        asWritten_->giveBack(rows_, dropped, known.row);
        takeAsItIs(coming, known);
        stayDeleted(known);
    }

    void stayDeleted(Place known) {
        const bool isInDatabase = !rows_.marks(known.row).isNew;
        if (!isInDatabase) noteDroppedRows(rows_, {&known.row, 1});
        put(known, isInDatabase ? Goal(RowBuffer::deleted) : Goal());
    }

    // Where rows go

    void put(Place known, Goal goal) {
        if (!goal)
            gone_.push_back(known.row);
        else if (known.buffer != *goal)
            moved_.push_back({known.row, *goal});
    }

    // All at once: one by one would take long with many rows.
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
            leaves[each.row] = false;  // should it be named twice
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
            if (row > first) tellRowsGo(owner_, RowBuffer::primary, {first, row});
        }
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    std::vector<Place> known_, moved_;  // where the rows are, and where they go
    std::vector<RowId> gone_;
    std::uint32_t sender_ = 0;  // its place in the table
    bool isOfBefore_ = false;   // such senders give the same name to several rows, one after the other
    bool isRepeated_ = false;   // the same were the last that came
    TravelledRows asHere_;
    std::shared_ptr<const TravelledRows> asWritten_;  // in the changes that these answer
    std::unordered_set<RowId> storedSince_;
};

}  // namespace

Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    ComingChanges changes;
    if (const Status mistake = readChanges(owner, blob, changes); mistake != Status::ok) return mistake;
    changes.hash = std::hash<std::string_view>()({reinterpret_cast<const char*>(blob.data()), blob.size()});
    ChangesTaker(owner).take(changes);
    return Status::ok;
}
