#include "engine/data/database/update_rows.h"

#include "engine/data/changes/exchange.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/compare.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

constexpr RowBuffer buffers[] = {RowBuffer::deleted, RowBuffer::primary, RowBuffer::filtered};

}  // namespace

SentRows::SentRows(RowSet& rows) : rows_(rows), values_(rows.types()), generation_(rows.generation()) {
    values_.keepOnDisk(rows_.isOnDisk());
    for (const RowBuffer buffer : buffers) {
        for (const RowId row : rows_.rows(buffer)) {
            const RowMarks marks = rows_.marks(row);
            const bool isInDatabase = !marks.isNew || marks.isBeingSent;
            if (buffer == RowBuffer::deleted ? isInDatabase : marks.modified) copy(row, buffer);
        }
    }
    if (rows_.sent) goOnFrom(*rows_.sent);
    changes_ = rows_.changes();
}

void SentRows::copy(RowId row, RowBuffer buffer) {
    const RowId copy = values_.append();
    const bool hasOriginals = rows_.hasOriginals(row);
    for (int column = 1; column <= values_.columnCount(); ++column) {
        values_.store(copy, column, rows_.value(row, column));
        if (const LargeObject* object = rows_.largeObject(row, column)) values_.storeLargeObject(copy, column, *object);
        if (hasOriginals) values_.setOriginal(copy, column, rows_.original(row, column));
        values_.setUnrounded(copy, column, rows_.unrounded(row, column));
    }
    RowMarks marks = rows_.marks(row);
    values_.setMarks(copy, marks);
    marks.isBeingSent = true;
    rows_.setMarks(row, marks);
    all_.push_back({row, copy, buffer});
}

// Continues from an earlier update whose rows are waiting for vxResetUpdateFlags(). Takes over the values that the
// database has made for them, such as new keys, because the database finds the rows by these. After a commit, the
// report already has these values.
void SentRows::goOnFrom(const SentRows& waiting) {
    const std::vector<RowId> copies = this->copies(), before = waiting.copies();
    for (const SentRow& sent : all_) {
        if (!values_.marks(sent.copy).isNew || sent.buffer != RowBuffer::deleted) continue;
        // The waiting update has inserted this row, and it was deleted in the report since then. The DELETE has to find
        // it by the values that the database has. Editing a new row does not keep them as original values, so note them
        // now.
        for (int column = 1; column <= values_.columnCount(); ++column) {
            const Value was = waiting.values_.value(before[sent.row], column);
            if (areSameValues(was, values_.value(sent.copy, column))) continue;
            values_.setOriginal(sent.copy, column, was);
            rows_.setOriginal(sent.row, column, was);
        }
        if (!waiting.isCommitted_) continue;
        RowMarks marks = rows_.marks(sent.row);
        marks.isNew = false;  // the row exists in the database, even if this update fails
        rows_.setMarks(sent.row, marks);
    }
    if (waiting.isCommitted_) return;
    received_ = waiting.received_;
    for (const Received& item : received_) {
        const RowId copy = copies[item.row];
        if (copy == 0) continue;
        if (areSameValues(values_.value(copy, item.column), item.before)) values_.store(copy, item.column, item.value);
        values_.setUnrounded(copy, item.column, item.unrounded);
    }
}

std::vector<RowId> SentRows::copies() const {
    std::vector<RowId> copies(rows_.lastId() + 1);
    for (const SentRow& sent : all_) copies[sent.row] = sent.copy;
    return copies;
}

// The rows are no longer marked as being sent, unless another update has sent them, too, and waits for
// vxResetUpdateFlags().
SentRows::~SentRows() {
    if (rows_.generation() != generation_) return;
    mark(false);
    if (rows_.sent && rows_.sent.get() != this) rows_.sent->mark(true);
}

void SentRows::mark(bool areBeingSent) {
    for (const SentRow& sent : all_) {
        RowMarks marks = rows_.marks(sent.row);
        marks.isBeingSent = areBeingSent;
        rows_.setMarks(sent.row, marks);
    }
}

SentRows::Place SentRows::placeOf(const SentRow& sent) const {
    if (rows_.generation() != generation_) return {sent.buffer, 0};
    const int expected = rows_.positionOf(sent.row, sent.buffer);
    if (expected >= 0) return {sent.buffer, expected + 1};
    for (const RowBuffer buffer : buffers)
        if (const int position = rows_.positionOf(sent.row, buffer); position >= 0) return {buffer, position + 1};
    return {sent.buffer, 0};
}

void SentRows::receive(const SentRow& sent, int column, const Value& value, const std::optional<Value>& unrounded) {
    const Value before = values_.value(sent.copy, column);
    if (areSameValues(before, value) && !unrounded && !values_.unrounded(sent.copy, column)) return;
    received_.push_back({sent.row, column, before, value, unrounded});
    values_.store(sent.copy, column, value);
}

bool SentRows::isGone(RowId row) const {
    return std::ranges::none_of(buffers, [&](RowBuffer buffer) { return isIn(buffer, row); });
}

template <class Change>
void SentRows::withoutTouching(Change change) {
    const bool wasUntouched = isUntouched();
    change();
    if (wasUntouched) changes_ = rows_.changes();
}

void SentRows::markStored() {
    if (rows_.generation() != generation_) return;
    const bool wasUntouched = isUntouched();
    takeReceived();
    dropDeleted();
    for (const SentRow& sent : all_) finish(sent, wasUntouched);
    takeUnrounded();
    rows_.sent.reset();
}

bool SentRows::wait() {
    if (rows_.generation() != generation_) return false;
    withoutTouching([&] {
        const std::shared_ptr<SentRows> before = std::exchange(rows_.sent, shared_from_this());
        takeReceived(true);
    });
    return true;
}

void SentRows::onCommitted() {
    isCommitted_ = true;
    const bool wasUntouched = isUntouched();
    withoutTouching([&] {
        takeReceived();
        takeUnrounded();
        for (const SentRow& sent : all_) {
            RowMarks marks = rows_.marks(sent.row);
            marks.updated = wasUntouched || !isChangedSince(sent);
            rows_.setMarks(sent.row, marks);
        }
    });
}

void SentRows::onRolledBack() {
    for (const Received& item : std::views::reverse(received_))
        if (item.isTaken && !isGone(item.row) && areSameValues(rows_.value(item.row, item.column), item.value))
            rows_.store(item.row, item.column, item.before);
    if (!rows_.isWalked()) discardDeletedNewRows();
}

bool SentRows::show(RowId row, int column, const Value& value, const std::optional<Value>& unrounded) {
    const auto sent = std::ranges::find(all_, row, &SentRow::row);
    if (sent == all_.end()) return false;
    received_.push_back({row, column, rows_.value(row, column), value, unrounded, true});
    values_.store(sent->copy, column, value);
    rows_.store(row, column, value);
    return true;
}

// Gives the rows the values that were received from the database. If the program has changed an item meanwhile, the
// item keeps the new value.
void SentRows::takeReceived(bool onlyOfNewRows) {
    for (Received& item : received_) {
        if (item.isTaken || (onlyOfNewRows && !rows_.marks(item.row).isNew)) continue;
        item.isTaken = true;
        if (!isGone(item.row) && areSameValues(rows_.value(item.row, item.column), item.before))
            rows_.store(item.row, item.column, item.value);
    }
}

void SentRows::takeUnrounded() {
    for (const Received& item : received_)
        if (!isGone(item.row)) rows_.setUnrounded(item.row, item.column, item.unrounded);
}

void SentRows::dropDeleted() {
    const std::size_t count =
        // Deleted rows come first.
        static_cast<std::size_t>(std::ranges::count(all_, RowBuffer::deleted, &SentRow::buffer));
    std::vector<bool> isDeleted(rows_.lastId() + 1);
    for (std::size_t i = 0; i < count; ++i) {
        isDeleted[all_[i].row] = true;
        if (isIn(RowBuffer::deleted, all_[i].row)) noteDeletedRow(rows_, all_[i].row);
    }
    const auto mustGo = [&](int position) {
        const RowId row = rows_.rows(RowBuffer::deleted)[position];
        const RowMarks marks = rows_.marks(row);
        return isDeleted[row] || (marks.isNew && !marks.isBeingSent);  // or a new row that the database never had
    };
    for (int end = rows_.count(RowBuffer::deleted); end > 0;) {
        int first = end;
        while (first > 0 && mustGo(first - 1)) --first;
        if (first < end) discardRows(rows_, RowBuffer::deleted, {first, end});
        end = first == end ? end - 1 : first;
    }
}

void SentRows::finish(const SentRow& sent, bool isUntouched) {
    if (sent.buffer == RowBuffer::deleted) {
        if (isUntouched || isGone(sent.row)) return;
        rows_.dropOriginals(sent.row);  // the program has restored the row, but the database has deleted it
        rows_.setMarks(sent.row, {.isNew = true, .modified = true});
        return;
    }
    if (!isUntouched && isGone(sent.row)) return;
    noteObjects(sent);
    const bool isChangedAgain = !isUntouched && keepChanges(sent);
    if (!isChangedAgain) rows_.dropOriginals(sent.row);
    // If the program has deleted the row meanwhile, it still has to be deleted in the database.
    const bool isDeleted = !isUntouched && isIn(RowBuffer::deleted, sent.row);
    rows_.setMarks(sent.row, {.modified = isChangedAgain, .updated = !isChangedAgain && !isDeleted});
}

void SentRows::noteObjects(const SentRow& sent) {
    for (int column = 1; column <= values_.columnCount(); ++column) {
        const LargeObject* object = values_.largeObject(sent.copy, column);
        if (object && (values_.marks(sent.copy).isNew || values_.original(sent.copy, column)))
            rows_.setInDatabase(sent.row, column, object->content);
    }
}

bool SentRows::isAsSent(const SentRow& sent, int column) const {
    const LargeObject *now = rows_.largeObject(sent.row, column), *then = values_.largeObject(sent.copy, column);
    return areSameValues(rows_.value(sent.row, column), values_.value(sent.copy, column)) &&
           (now && then ? *now == *then : now == then);
}

// Whether an item has changed since it was sent, or the program has marked it as modified since then.
bool SentRows::mustBeSentAgain(const SentRow& sent, int column) const {
    const bool isMarked = rows_.original(sent.row, column) && !values_.original(sent.copy, column);
    return isMarked || !isAsSent(sent, column);
}

bool SentRows::isChangedSince(const SentRow& sent) const {
    if (isGone(sent.row) || isIn(RowBuffer::deleted, sent.row) != (sent.buffer == RowBuffer::deleted)) return true;
    for (int column = 1; column <= values_.columnCount(); ++column)
        if (mustBeSentAgain(sent, column)) return true;
    return false;
}

// For items that have to be sent again, stores the value that the database has now as the original one. Drops the
// original values of all other items. Returns false if no item has to be sent again.
bool SentRows::keepChanges(const SentRow& sent) {
    bool isChanged = false;
    for (int column = 1; column <= values_.columnCount(); ++column) {
        const bool mustBeSent = mustBeSentAgain(sent, column);
        rows_.setOriginal(sent.row, column,
                          mustBeSent ? std::optional(values_.value(sent.copy, column)) : std::nullopt);
        isChanged |= mustBeSent;
    }
    return isChanged;
}

void SentRows::failed() {
    for (const RowBuffer buffer : buffers) {
        for (const RowId row : rows_.rows(buffer)) {
            RowMarks marks = rows_.marks(row);
            if (!marks.updated) continue;
            marks.updated = false;
            rows_.setMarks(row, marks);
        }
    }
    if (rows_.generation() == generation_) discardDeletedNewRows();
}

// Call it after the update has failed or was rolled back. Discards new rows that were deleted while they were being
// sent, because the database does not have them. Keeps those that an earlier update has sent, too, because the database
// may have them.
void SentRows::discardDeletedNewRows() {
    const bool othersWait = rows_.sent && rows_.sent.get() != this;
    const std::vector<RowId> waiting = othersWait ? rows_.sent->copies() : std::vector<RowId>(rows_.lastId() + 1);
    for (int position = rows_.count(RowBuffer::deleted); position-- > 0;) {
        const RowId row = rows_.rows(RowBuffer::deleted)[position];
        const RowMarks marks = rows_.marks(row);
        if (marks.isNew && marks.isBeingSent && waiting[row] == 0)
            discardRows(rows_, RowBuffer::deleted, {position, position + 1});
    }
}
