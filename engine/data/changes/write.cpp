/*
 * Writes the waiting changes of a row set as one sequence of bytes. It first collects the ids of
 * the rows to send, then writes them section by section, while unrounded values and earlier large
 * objects gather in two separate writers. Those follow after the sections, each behind its count,
 * because the counts are known only once the rows are written. The record of what the other report
 * knows is read to choose the rows and brought up to date as they are written. At the end, the
 * marks of stored rows are reset, so writing also changes the row set.
 */
#include "engine/data/changes/changes.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/changes/form.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/query/query_mode.h"

#include <algorithm>
#include <iterator>
#include <optional>

using namespace changes_form;

namespace {

// Returns the bytes to send. For a drawing, these are the strokes without the picture behind them.
LargeBytes contentOf(const RowSet& rows, RowId row, int column) {
    const LargeObject* object = rows.largeObject(row, column);
    return object ? object->content : LargeBytes();
}

// Good for one message only: write() moves the bytes out, and the lists and counters are never
// reset.
class ChangesWriter {
public:
    explicit ChangesWriter(VX_INSTANCE& owner)
        : owner_(owner), rows_(*owner.rows.set), hasObjects_(columnsWithObjects(owner)) {}

    Changes write() {
        // Has to come before findChanges(), which reads the synced rows to decide what is sent.
        if (rows_.exchange) rows_.exchange->synced.fit(rows_);
        if (!findChanges()) {
            if (rows_.exchange) rows_.exchange->writtenAt = rows_.valueChanges();
            return {};
        }
        retrieveState(owner_).hasSentChanges = true;
        blob_.put(Text(header));
        blob_.put(Text(versions[0].text));
        // The count is one above the number of columns, so three columns give 4. The head's type
        // and length stand before the types of the columns.
        blob_.put(static_cast<std::uint32_t>(rows_.columnCount() + 1));
        blob_.put(headType);
        blob_.put(headLength);
        for (int column = 1; column <= rows_.columnCount(); ++column)
            blob_.put(static_cast<std::uint32_t>(rows_.type(column)));
        for (const std::uint32_t number : vxWriteChangeSyncTable(owner_)) blob_.put(number);
        for (const Section& section : sections) writeSection(section);
        blob_.put(Text(columnSign));
        blob_.put(fingerprintOfNames(*owner_.table));
        blob_.put(Text(heldValues));
        blob_.put(heldCount_);
        blob_.put(std::span(held_.bytes));
        blob_.put(Text(answered));
        blob_.put(number_, rows_.exchange->numbersFrom, rows_.lastId());
        for (const TakenChanges& taken : rows_.exchange->taken) blob_.put(taken.number);
        const std::vector<std::uint32_t>& names = retrieveState(owner_).askerNames;
        blob_.put(static_cast<std::uint32_t>(names.size()));
        for (const std::uint32_t name : names) blob_.put(name);
        blob_.put(Text(objectsBefore));
        blob_.put(objectCount_);
        blob_.put(std::span(objects_.bytes));
        // Must follow the sections, since writeRow() and writeItems() still read the `updated`
        // marks that this resets.
        forgetStored();
        return {std::move(blob_.bytes), static_cast<int>(rowsWritten_)};
    }

private:
    // Finds the rows to send. Returns false if no row waits for an update, and there is nothing new about the others.
    // Restored and discarded rows are sent again even if they were sent before, because that message may have been
    // lost. But this repetition alone does not count as new.
    bool findChanges() {
        bool areNews = false;
        for (const Section& section : sections) {
            for (const RowId row : rows_.rows(section.buffer)) {
                const RowMarks marks = rows_.marks(row);
                const SyncedRow* known = find(row);
                const bool isNews = marks.isNew || marks.modified || marks.updated ||
                                    section.buffer == RowBuffer::deleted || (known && known->mustTell);
                // A row without news goes along only if a deletion is among its known states.
                if (!isNews && !(known && isTakenBack(*known))) continue;
                changed_[static_cast<std::size_t>(section.buffer)].push_back(row);
                // `known` can't be null where it is used: a row without news got past the line
                // above only with a known state that is a deletion. The restored row counts as new
                // only while that deletion is the last state. With the states deleted and then
                // another buffer, it is repeated but doesn't cause a message by itself.
                areNews |= isNews || known->states.back().buffer == RowBuffer::deleted;
            }
        }
        if (!rows_.exchange) return areNews;
        for (const auto& [row, known] : rows_.exchange->synced.all) {
            // Rows that are gone have no buffer to be found in, so they come from the synced rows.
            // One that was new is repeated in any message, but only `mustTell` is a reason to
            // write one.
            if (!known.isGone || !(known.mustTell || known.wasNew)) continue;
            gone_.push_back(row);
            areNews |= known.mustTell;
        }
        // Orders the rows by id, whatever order the synced rows come in, so that the same changes
        // give the same bytes.
        std::ranges::sort(gone_);
        return areNews;
    }

    // Looks up without adding an entry, which operator[] would do. Null means that there is no
    // exchange yet or that the row isn't known in it.
    const SyncedRow* find(RowId row) const {
        if (!rows_.exchange) return nullptr;
        const auto known = rows_.exchange->synced.all.find(row);
        return known == rows_.exchange->synced.all.end() ? nullptr : &known->second;
    }

    // Whether the other report may still have the row as a deleted one. If the row is no longer deleted here, it has to
    // be sent again, which takes the deletion back.
    static bool isTakenBack(const SyncedRow& known) {
        return std::ranges::count(known.states, RowBuffer::deleted, &SyncedRow::State::buffer) > 0;
    }

    void writeSection(const Section& section) {
        const std::vector<RowId>& changed = changed_[static_cast<std::size_t>(section.buffer)];
        const std::vector<RowId> gone = section.buffer == RowBuffer::deleted ? gone_ : std::vector<RowId>();
        blob_.put(Text(section.name));
        // The count precedes the rows, so both loops below must write exactly one head for each
        // row. Every branch of writeRow() does so.
        blob_.put(static_cast<std::uint32_t>(gone.size() + changed.size()));
        for (const RowId row : gone) {
            SyncedRows& synced = rows_.exchange->synced;
            writeHead((synced.all[row].wasNew ? isNew : 0) | isDeleted | isStored, exchangedName(rows_, row));
            synced.writeGone(row, number_);
        }
        for (const RowId row : changed) writeRow(row, section.buffer);
    }

    // Counts the row before its items are written. The notes about held values and objects
    // therefore use `rowsWritten_ - 1` as the index of the current row, starting with 0. A head
    // with `isStored` ends with its own part and has no items after it.
    void writeHead(int flags, ExchangedRow name, std::uint32_t askedBy = 0) {
        ++rowsWritten_;
        blob_.put(static_cast<std::uint16_t>(flags));
        for (const std::uint32_t number : {name.number, name.number, askedBy, name.madeBy}) blob_.put(number);
        if (flags & isStored) put(Part::storedRow);
    }

    void writeRow(RowId row, RowBuffer buffer) {
        const RowVersion state = {&rows_, row, buffer};
        SyncedRows& synced = rows_.exchange->synced;
        RowMarks marks = rows_.marks(row);
        // Changes only this copy of the marks. A row that doesn't wait but must be told about is
        // written like a stored one, while forgetStored() reads the marks in the row set and
        // leaves this row alone.
        if (synced.all[row].mustTell && !state.isWaiting()) marks.updated = true;
        // A changed key is flagged only for a row that isn't new.
        const int flags = (marks.isNew ? isNew : 0) | (marks.modified ? isModified : 0) |
                          (marks.updated ? isStored : 0) | (buffer == RowBuffer::deleted ? isDeleted : 0) |
                          (!marks.isNew && isKeyChanged(row) ? hasOtherKey : 0);
        const ExchangedRow name = exchangedName(rows_, row);
        if (!marks.updated) {
            // Has to run before the head is written, because its result decides whether the head
            // names an asker. Any other row gets 0 there.
            const bool isAsItCame = synced.write(state, number_);
            writeHead(flags, name, isAsItCame ? askerOf(synced.all[row]) : 0);
            writeItems(row, buffer);
        } else if (buffer == RowBuffer::deleted) {
            writeHead(flags, name);
            synced.writeGone(row, number_);
        } else if (synced.writeStored({&rows_, row, buffer, true}, number_)) {
            writeHead(flags, name);
        } else {  // stored, with values that the other report may not know
            writeHead(0, name);
            writeItems(row, buffer);
        }
    }

    // Needs a row that has a sender, since `sender` is read without a check. writeRow() calls this
    // only for a row that is still as it came.
    std::uint32_t askerOf(const SyncedRow& row) const {
        return ::askerOf(rows_.exchange->partners[*row.sender], row.sendersNumbers);
    }

    bool isKeyChanged(RowId row) const {
        const VX_TABLE& table = *owner_.table;
        // An original exists for an item that was changed, so one on any key column is enough.
        for (int column = 1; column <= table.columnCount(); ++column)
            if (table.column(column).isKey && rows_.original(row, column)) return true;
        return false;
    }

    void writeItems(RowId row, RowBuffer buffer) {
        // For a row marked as updated, no originals are written and its objects don't count as
        // changed.
        const bool hasOriginals = !rows_.marks(row).updated;
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            const ColumnType type = rows_.type(column);
            // The row itself carries the value as the column holds it. The unrounded one goes to
            // the separate list, for whatever type the column has.
            if (const std::optional<Value> held = rows_.unrounded(row, column)) noteHeld(column, *held);
            if (travels(type)) {
                writeItem(rows_.value(row, column), type, Part::value, Part::null);
                const std::optional<Value> before = hasOriginals ? rows_.original(row, column) : std::nullopt;
                if (before)
                    writeItem(*before, type, Part::original, Part::nullOriginal);
                else
                    put(Part::noOriginal);
            } else if (type == ColumnType::timestamp) {
                // A timestamp has no place among the row's items, so it travels only in the list
                // of held values.
                noteHeld(column, rows_.value(row, column));
            } else if (hasObjects_[column - 1]) {
                const bool isChanged = hasOriginals && rows_.original(row, column).has_value();
                // A deleted row sends no bytes for its object. If the object was changed,
                // writeObject() then writes `takenAway` instead of `noObject`.
                writeObject(buffer == RowBuffer::deleted ? LargeBytes() : contentOf(rows_, row, column), isChanged);
                noteObjectBefore(row, column, isChanged);
            }
        }
    }

    // Writes which content the database had for a large object. This isn't necessary for new rows, and for objects that
    // were never read.
    void noteObjectBefore(RowId row, int column, bool isChanged) {
        const LargeObject* object = rows_.largeObject(row, column);
        if (!object || rows_.marks(row).isNew) return;
        // A changed object needs a known content in the database, and an unchanged one needs
        // content of its own. This check also allows the next statement to read `inDatabase` for a
        // changed object.
        if (isChanged ? !object->inDatabase : !object->content.given()) return;
        const auto before = !isChanged                     ? ObjectBefore::same
                            : !object->inDatabase->given() ? ObjectBefore::none
                                                           : ObjectBefore::other;
        // Both indexes start with 0: column 2 of the third row written gives 2 and 1. Only for
        // `other` do a length and the bytes follow. For `same` and `none`, the note ends here.
        objects_.put(rowsWritten_ - 1, static_cast<std::uint32_t>(column - 1), static_cast<std::uint8_t>(before));
        ++objectCount_;
        if (before != ObjectBefore::other) return;
        objects_.put(static_cast<std::uint32_t>(object->inDatabase->size()));
        const std::vector<std::byte> bytes = object->inDatabase->read();
        objects_.put(std::span(bytes));
    }

    // Must be called after the head of its row, which sets the row index. A value for column 3 of
    // the first row is noted under 0 and 2.
    void noteHeld(int column, const Value& value) {
        held_.put(rowsWritten_ - 1, static_cast<std::uint32_t>(column - 1));
        putHeld(held_, value);
        ++heldCount_;
    }

    void writeItem(const Value& item, ColumnType type, Part given, Part isNull) {
        // A null is its mark alone, with no value after it.
        put(::isNull(item) ? isNull : given);
        if (!::isNull(item)) putValue(blob_, item, type);
    }

    // The length is written twice: first with `lengthOfLength` added, then with the least significant byte first.
    void writeObject(const LargeBytes& content, bool isChanged) {
        put(content.given() ? Part::value : Part::null);
        if (!content.given()) return blob_.put(isChanged ? takenAway : noObject);
        const auto length = static_cast<std::uint32_t>(content.size());
        blob_.put(length + lengthOfLength);
        // A length of 300 gives the bytes 44, 1, 0, 0, because 300 is 1 * 256 + 44.
        for (int shift = 0; shift < 32; shift += 8) blob_.put(static_cast<std::uint8_t>(length >> shift));
        const std::vector<std::byte> bytes = content.read();
        blob_.put(std::span(bytes));
        // This closing byte is not part of `length`.
        blob_.put(std::uint8_t{0});
    }
    void put(Part part) { blob_.put(static_cast<std::uint8_t>(part)); }

    // Resets the marks of rows that an update has stored. They are no longer needed, because the changes that were just
    // written notify the other report of the update. Also discards rows that an update has deleted.
    void forgetStored() {
        // Indexed by row id, so it needs one entry more than the last id.
        std::vector<bool> isStored(rows_.lastId() + 1);
        for (const std::vector<RowId>& changed : changed_) {
            for (const RowId row : changed) {
                RowMarks marks = rows_.marks(row);
                // Rows that still wait for an update keep their marks, and are found again for the
                // next message.
                if (!marks.updated) continue;
                marks.updated = false;
                rows_.setMarks(row, marks);
                isStored[row] = true;
            }
        }
        // Comes after the loop, which still reads the marks of the deleted rows.
        discardDeleted(rows_, isStored);
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    const std::vector<bool> hasObjects_;
    BlobWriter blob_, held_, objects_;
    // Not a random number, so that the same changes have the same bytes if they are written again.
    const std::uint32_t number_ = changesNumber(owner_);
    std::uint32_t rowsWritten_ = 0, heldCount_ = 0, objectCount_ = 0;
    // The value of the section's buffer is the index, so those values must stay below the number
    // of sections.
    std::vector<RowId> changed_[std::size(sections)];  // by buffer
    std::vector<RowId> gone_;
};

}  // namespace

Changes changesToSend(VX_INSTANCE& instance) {
    // The writer reads the row set, the table and the state from the instance it gets, so it must
    // be the one that owns the rows.
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    return ChangesWriter(owner).write();
}
