#include "engine/data/changes/changes.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/changes/form.h"
#include "engine/data/changes/former_names.h"
#include "engine/data/changes/read.h"
#include "engine/data/changes/take_row.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/questions.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <algorithm>
#include <iterator>

using namespace changes_form;

namespace {

class ChangesTaker {
public:
    ChangesTaker(VX_INSTANCE& owner, ComingChanges& changes)
        : owner_(owner), rows_(*owner.rows.set), changes_(changes), sender_(changes.joined.placeOf[0]) {}

    void take() {
        rows_.mustBeFree();
        takePart(owner_, changes_.joined);
        noteTaken();
        leaveOutEchoes();
        for (const RowId row : nameFormerRows(owner_, changes_)) travelled().forget(row);
        std::vector<bool> areNamed(rows_.lastId() + 1);
        for (const ComingRow& coming : changes_.rows) {
            const RowId row = rowOfName(rows_, coming.name);
            areNamed[row] = true;
            known_.push_back(find(row));  // while places are known
        }
        withdrawRefused(areNamed);
        for (std::size_t i = 0; i < known_.size(); ++i) takeRow(changes_.rows[i], known_[i]);
        moveRows();
        arrangeRows(owner_);
        showInEdits(owner_);
    }

private:
    struct Place {
        RowId row = 0;
        RowBuffer buffer = RowBuffer::deleted;
    };
    using Goal = std::optional<RowBuffer>;  // nothing for a row that goes for good

    TravelledRows& travelled() { return rows_.exchange->travelled; }
    RowVersion stateOf(Place known) const { return {&rows_, known.row, known.buffer}; }
    Place find(RowId row) const {
        for (const Section& section : sections)
            if (row && rows_.positionOf(row, section.buffer) >= 0) return {row, section.buffer};
        return {};
    }

    void noteTaken() {
        // She may have heard it from the report before this one, and would take new answers for heard.
        const std::uint32_t heard = changes_.answers.value_or(0), number = changesNumber(owner_);
        if (heard > number) retrieveState(owner_).changesBefore += heard - number;
        TakenChanges& last = rows_.exchange->taken[sender_];
        const bool isSame = last.numbersFrom == changes_.numbersFrom;
        wasTaken_ = changes_.answers && isSame && changes_.number <= last.number;
        // Senders of before can't say what they heard, and who has read the rows again knows it.
        const bool knowsAll = !changes_.answers || (last.number && !isSame && hasReadSince(last));
        heard_ = knowsAll ? ~std::uint32_t{0} : *changes_.answers;
        tellAgain();
        if (!wasTaken_) last = {changes_.numbersFrom, changes_.number};
    }

    // Whoever goes on from a stored report has its rows. They were read under the last name that is not such a one's,
    // which may be older than the one that sent last: a stored report can take the place of what was read since.
    bool hasReadSince(const TakenChanges& last) const {
        if (!speaksForOther(changes_.numbersFrom)) return true;
        const std::uint32_t sender = rows_.exchange->partners[sender_];
        const std::vector<std::uint32_t>& names = changes_.askerNames;
        const auto hasRead = [&](std::uint32_t name) { return !speaksForOther(name - sender); };
        const auto readAs = std::ranges::find_if(names.rbegin(), names.rend(), hasRead);
        const auto sentAs = std::ranges::find(names, askerOf(sender, last.numbersFrom));
        return readAs != names.rend() && sentAs < std::ranges::find(names, *readAs);
    }

    // What waits there only because this report asked for it is no news, unless its program has put the row away. When
    // it waits here no more, that has to be told. Nor is it news what was stored when the rows have been read again
    // since.
    void leaveOutEchoes() {
        const bool areForRowsBefore = changes_.answers.value_or(0) > 0 && *changes_.answers < rows_.exchange->readAt;
        const RetrieveState& state = retrieveState(owner_);
        const bool hasReadAgain = state.hasRetrieved || state.exchangesAs != 0;
        std::erase_if(changes_.rows, [&](const ComingRow& row) {
            if (!row.isEcho) return areForRowsBefore && !row.isWaiting();
            const RowVersion mine = stateOf(find(rowOfName(rows_, row.name)));
            const auto known = travelled().all.find(rowOfName(rows_, row.name));
            const bool isKnown = known != travelled().all.end();
            if (!mine.row && !(isKnown && isGone(known->second))) return !isKnown && hasReadAgain;
            if (!isKnown) return true;
            known->second.isRefused = false;  // it is still asked for
            known->second.mustTell |= !mine.isWaiting();
            return true;
        });
    }

    // What the sender has heard both know from now on. The rest is told again.
    void tellAgain() {
        for (auto each = travelled().all.begin(); each != travelled().all.end();) {
            TravelledRow& known = each->second;
            const bool isTold = known.sender == sender_ && !known.states.empty();
            const bool isHeard = isTold && travelled().hear(known, heard_);
            if (isTold && !isHeard && known.states.back().isStored) known.mustTell = true;
            each = isHeard && known.isGone && !known.mustTell ? travelled().all.erase(each) : std::next(each);
        }
    }

    void takeRow(const ComingRow& coming, Place here) {
        const RowId row = rowOfName(rows_, coming.name);
        // Older changes may come late, or once more. What waited there waits all the same, unless it was here and is
        // gone.
        const bool isNews = coming.isWaiting() && (here.row || !row);
        const auto known = travelled().all.find(row);
        const bool hasTravelled = known != travelled().all.end() && !known->second.states.empty() && changes_.answers;
        // It may have been another one who told it last: who stores the rows of several has one name or the other.
        if (hasTravelled) travelled().hear(known->second, heard_);
        if (wasTaken_ && !isNews && !(hasTravelled && travelled().common(known->second))) return;
        if (here.row) forgetStored(here);
        if (hasTravelled && isOnTop(coming, known->second)) {
            // Not only what both know: these may answer to a stored report that this one goes on from.
            const RowVersion before = travelled().first(known->second);
            if (hasNews(known->second, here, before)) return merge(coming, here, before);
        }
        takeAsItIs(coming, here);
    }
    // A program may keep the marks of what is in the database.
    void forgetStored(Place here) {
        const RowMarks marks = rows_.marks(here.row);
        if (!marks.updated && !(marks.modified && travelled().isAsStored(stateOf(here)))) return;
        if (marks.updated) travelled().all[here.row].mustTell = true;
        becomeStored(rows_, here.row);
    }

    // Several people may go on from one stored report, by one name. What one of them typed the others never saw.
    bool isOnTop(const ComingRow& coming, const TravelledRow& known) const {
        const std::uint32_t teller = askerOf(rows_.exchange->partners[known.sender], known.sendersNumbers);
        return !coming.isWaiting() || !known.states.front().isTheirs ||
               std::ranges::count(changes_.askerNames, teller) > 0;
    }

    // What others want to be stored they may ask for again when it was put away here.
    static bool isGone(const TravelledRow& known) { return known.isGone && !(known.wasNew && known.isAsked); }
    // Something became of the row here since it was as before.
    bool hasNews(const TravelledRow& known, Place here, const RowVersion& before) const {
        if (!here.row) return isGone(known);
        const RowVersion mine = stateOf(here);
        return mine.isWaiting() || known.mustTell || mine.isDeleted() != before.isDeleted();
    }

    void takeAsItIs(const ComingRow& coming, Place here) {
        if (!here.row && coming.isStored) return;  // nobody can tell what it was
        const bool wasWaiting = stateOf(here).isWaiting();
        Goal goal = coming.buffer;
        if (!here.row) here = append(coming);
        if (coming.isStored) {
            // The other one dropped a new row, which an update stored here in the meantime.
            const bool mustBeDeleted = coming.marks.isNew && !rows_.marks(here.row).isNew;
            becomeStored(rows_, here.row);
            if (coming.buffer == RowBuffer::deleted && !mustBeDeleted) goal = {};
        } else {
            fillRow(rows_, here.row, coming);
        }
        put(here, goal);
        const RowVersion mine = {&rows_, here.row, goal.value_or(RowBuffer::deleted)};
        if (goal) noteCome(here.row, travelled().copy(mine), wasWaiting, mine.isWaiting());
    }

    Place append(const ComingRow& coming) {
        auto known = travelled().all.extract(rowOfName(rows_, coming.name));  // of one that is gone
        const Place here = {rows_.append(coming.buffer), coming.buffer};
        setExchangedName(rows_, here.row, coming.name);
        if (!known) return here;
        known.key() = here.row;
        known.mapped().isGone = known.mapped().wasNew = known.mapped().mustTell = false;
        travelled().all.insert(std::move(known));
        return here;
    }

    void noteCome(RowId row, const RowVersion& state, bool wasWaiting, bool isWaiting) {
        TravelledRow& known = travelled().all[row];
        travelled().come(known, state);
        known.sender = sender_;
        known.sendersNumbers = changes_.numbersFrom;
        known.isAsked = isWaiting && (known.isAsked || !wasWaiting);
        known.isRefused = false;
    }

    // Whoever heard last of the database knows what it holds. What was typed since it was as before, here or there, is
    // typed again on top of that.
    void merge(const ComingRow& coming, Place here, const RowVersion& before) {
        const RowVersion mine = stateOf(here), theirs = stateThere(coming, before);
        const bool isNews = theirs.isStored || !theirs.holdsSame(before), wasWaiting = mine.isWaiting();
        const std::vector<ItemChange> typed =
            isNews ? typedSince(before, mine, &theirs) : typedSince(before, theirs, &mine);
        const bool wasMoved = mine.isDeleted() != before.isDeleted();
        const RowBuffer buffer = wasMoved || theirs.buffer == before.buffer ? mine.buffer : theirs.buffer;
        const bool isInDatabase = (isNews ? theirs : mine).isInDatabase();
        const Goal goal = buffer == RowBuffer::deleted && !isInDatabase ? Goal() : buffer;
        if (goal && !here.row) here = append(coming);
        if (goal) {
            if (theirs.row && (isNews || !mine.row)) copyRow(theirs, rows_, here.row);
            RowMarks marks = rows_.marks(here.row);
            if (!isInDatabase && !marks.isNew) {
                rows_.dropOriginals(here.row);
                marks = {.isNew = true, .modified = true};
            }
            if (buffer == RowBuffer::deleted) marks.updated = false;
            rows_.setMarks(here.row, marks);
            editAgain(rows_, here.row, typed);
        }
        if (here.row) put(here, goal);
        const bool isWaiting = goal && RowVersion{&rows_, here.row, *goal}.isWaiting();
        noteCome(here.row ? here.row : rowOfName(rows_, coming.name), theirs, wasWaiting, isWaiting);
    }

    RowVersion stateThere(const ComingRow& coming, const RowVersion& before) {
        if (coming.isStored && coming.buffer == RowBuffer::deleted) return {.isStored = !coming.marks.isNew};
        if (coming.isStored) return {before.rows, before.row, coming.buffer, true};
        RowVersion state = travelled().copy(before);
        fillRow(travelled().copies(), state.row, coming);
        state.buffer = coming.buffer;
        return state;
    }

    // What an update refused here, and its sender no longer asks for, was given up.
    void withdrawRefused(const std::vector<bool>& areNamed) {
        if (wasTaken_) return;
        for (auto& [row, known] : travelled().all) {
            if (known.sender != sender_ || !known.isAsked || !known.isRefused || areNamed[row]) continue;
            known.isAsked = known.isRefused = false;
            const Place here = find(row);
            const RowVersion mine = stateOf(here);
            const std::optional<RowVersion> came = travelled().common(known);
            if (came && mine.isWaiting() && mine.isDeleted() == came->isDeleted() && typedSince(*came, mine).empty())
                withdraw(here);
        }
    }

    void withdraw(Place known) {
        travelled().forget(known.row);
        if (rows_.marks(known.row).isNew) return put(known, {});
        giveUpChanges(rows_, known.row);
        put(known, known.buffer == RowBuffer::deleted ? RowBuffer::primary : known.buffer);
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
    ComingChanges& changes_;
    const std::uint32_t sender_;        // its place in the table
    bool wasTaken_ = false;             // these, or later ones of the same sender
    std::uint32_t heard_ = 0;           // the number of the last changes from here that the sender knows
    std::vector<Place> known_, moved_;  // where the rows are, and where they go
    std::vector<RowId> gone_;
};

}  // namespace

Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    ComingChanges changes;
    if (const Status mistake = readChanges(owner, blob, changes); mistake != Status::ok) return mistake;
    ChangesTaker(owner, changes).take();
    return Status::ok;
}
