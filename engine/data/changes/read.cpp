/*
 * Decodes the changes of another report into IncomingChanges, in a single pass from front to back.
 * The order of the reads is the format itself, and each part needs the ones before it: column
 * types tell how long the items are, the table of reports translates the names of rows, and the
 * lists at the end point to rows by their position. Damaged bytes surface as BytesMissing at any
 * depth and become one status in readChanges(). The caller's object is filled only if everything
 * could be read.
 */
#include "engine/data/changes/read.h"

#include "engine/data/changes/data_blob.h"
#include "engine/data/changes/form.h"
#include "engine/data/database/state.h"
#include "engine/model/column_types.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <bit>
#include <iterator>

using namespace changes_form;

namespace {

// Good for one read() only, because blob_ moves forward with each value taken. `changes` is
// complete only once read() has returned Status::ok.
class ChangesReader {
public:
    ChangesReader(VX_INSTANCE& owner, std::span<const std::byte> blob)
        : owner_(owner), table_(*owner.table), hasObjects_(columnsWithObjects(owner)), blob_(blob) {}

    // Reads the changes, but does not apply them yet.
    Status read() {
        if (!sameName(blob_.text(), header)) return Status::changesDamaged;
        const Text text = blob_.text();
        const auto* version =
            std::ranges::find_if(versions, [&](const Version& each) { return sameName(text, each.text); });
        if (version == std::end(versions)) return Status::changesDamaged;
        isFirstForm_ = version->isFirstForm;
        // This has to come before the rows. Their items carry no types, so readRow() relies on the
        // columns of this report.
        if (!hasSameColumns()) return Status::otherColumns;
        if (!readPartners()) return Status::mustSendFirst;
        for (const Section& section : sections) readSection(section);
        return readRest() ? Status::ok : Status::otherColumns;
    }

    IncomingChanges changes;

private:
    bool hasSameColumns() {
        // The extra entry is the one for the head of each row, so a table with 3 columns is
        // announced as 4. That entry has a type and a length, while the real columns have only a
        // type.
        if (blob_.longNumber() != static_cast<std::uint32_t>(table_.columnCount() + 1)) return false;
        const std::uint32_t type = blob_.longNumber(), length = blob_.longNumber();
        if ((type != headType && type != oldHeadType) || length != headLength) return false;
        const auto comparable = [](std::uint32_t each) { return each == 4 ? 3 : each; };  // dates count as datetimes
        bool areSame = true;
        for (const VX_COLUMN_DESC& column : table_.columns)
            areSame &= comparable(blob_.longNumber()) == comparable(static_cast<std::uint32_t>(column.type));
        return areSame;
    }

    bool readPartners() {
        const std::uint32_t count = blob_.longNumber();
        if (count > maxPartners) return false;
        std::vector<std::uint32_t> ids;
        for (std::uint32_t i = 0; i < count; ++i) {
            ids.push_back(blob_.longNumber());
            blob_.take(8);  // skips two counts of changes
        }
        // Fills placeOf, without which readRow() and readAnswered() could not translate the
        // sender's indexes into places in this report's own table.
        auto read = vxReadChangeSyncTable(owner_, ids);
        if (read) changes.joined = *std::move(read);
        return read.has_value();
    }

    // Reads the parts that older senders do not write. Returns false if these parts show that the columns of the sender
    // have other names or another order than those of this report.
    bool readRest() {
        if (blob_.left() == 0) return true;
        mustHold(sameName(blob_.text(), columnSign));
        // The types may agree although two columns of the same type are swapped or renamed. Only
        // the fingerprint shows this, and the rows that were already read are then dropped with
        // the reader.
        if (blob_.take<std::uint64_t>() != fingerprintOfNames(table_)) return false;
        mustHold(sameName(blob_.text(), heldValues));
        for (std::uint32_t left = blob_.longNumber(); left > 0; --left) {
            IncomingItem& item = nextItem();
            item.held = takeHeld(blob_);
        }
        if (blob_.left() == 0) return true;
        readAnswered();
        readObjectsBefore();
        return true;
    }

    void readAnswered() {
        mustHold(sameName(blob_.text(), answered));
        changes.number = blob_.longNumber();
        changes.numbersFrom = blob_.longNumber();
        changes.numberCount = blob_.longNumber();
        changes.answers = 0;
        // placeOf has one entry more than the table of reports, so the loop stops before the last
        // one. With placeOf {1, 0, 2}, two counts are read, and the second becomes `answers`,
        // because place 0 is this report. The other count must be read too, or the list of names
        // would start at the wrong byte.
        for (std::size_t there = 0; there + 1 < changes.joined.placeOf.size(); ++there) {
            const std::uint32_t taken = blob_.longNumber();
            if (changes.joined.placeOf[there] == 0) changes.answers = taken;
        }
        const std::uint32_t names = blob_.longNumber();
        mustHold(names <= maxNames);  // limited, because the whole list can be searched for each row
        for (std::uint32_t left = names; left > 0; --left) changes.askerNames.push_back(blob_.longNumber());
    }

    void readObjectsBefore() {
        mustHold(sameName(blob_.text(), objectsBefore));
        for (std::uint32_t left = blob_.longNumber(); left > 0; --left) {
            IncomingItem& item = nextItem();
            const auto before = static_cast<ObjectBefore>(blob_.byte());
            mustHold(before <= ObjectBefore::other);
            // `same` refers to the content that came with the row. If none came, there is nothing
            // to compare with, and the item does not count as unchanged.
            item.isUnchanged = before == ObjectBefore::same && item.content;
            if (before == ObjectBefore::none) item.contentBefore = LargeBytes();
            // This length counts just the content, unlike the one in readContent().
            if (before == ObjectBefore::other) item.contentBefore = LargeBytes(blob_.take(blob_.longNumber()));
        }
    }

    // Rows are counted across all sections: after two rows in DATA, the first one in DELETE has
    // index 2. Columns count from 0. A row that is only reported as stored has no items, so any
    // column is refused for it. The reference stays valid because no rows are added after the
    // sections.
    IncomingItem& nextItem() {
        const std::uint32_t row = blob_.longNumber(), column = blob_.longNumber();
        mustHold(row < changes.rows.size() && column < changes.rows[row].items.size());
        return changes.rows[row].items[column];
    }

    void readSection(const Section& section) {
        mustHold(sameName(blob_.text(), section.name));
        for (std::uint32_t left = blob_.longNumber(); left > 0; --left) {
            IncomingRow& row = changes.rows.emplace_back();
            row.buffer = section.buffer;
            readRow(row);
        }
    }

    void readRow(IncomingRow& row) {
        const std::uint16_t flags = blob_.shortNumber();
        blob_.take(4);  // skips the first of two equal numbers
        row.name.number = blob_.longNumber();
        const std::uint32_t askedBy = blob_.longNumber();
        const std::uint32_t madeBy = blob_.longNumber();
        // An index equal to the number of reports is allowed, since placeOf has an entry for it.
        mustHold(madeBy < changes.joined.placeOf.size());
        row.name.madeBy = changes.joined.placeOf[madeBy];
        // askerOf() gives at least 1, so a 0, which means that nobody has asked, does not match a
        // number made by it.
        row.isEcho = std::ranges::count(retrieveState(owner_).askerNames, askedBy) > 0;
        row.marks.isNew = flags & isNew;
        row.marks.modified = flags & isModified;
        row.isStored = flags & isStored;
        if (row.isStored) {
            mustHold(nextPart() == Part::storedRow);
            return;
        }
        // items.size() is the index of the column being read, because it is evaluated before the
        // new item is added.
        for (const VX_COLUMN_DESC& column : table_.columns)
            row.items.push_back(isFirstForm_ ? readFirstForm(column) : readItem(column, hasObjects_[row.items.size()]));
    }

    // Columns that neither travel nor show objects take up no bytes at all. A timestamp thus stays
    // null here and can get its value from the held list.
    IncomingItem readItem(const VX_COLUMN_DESC& column, bool hasObjects) {
        IncomingItem item;
        if (travels(column.type)) {
            if (isThere()) item.value = readValue(column.type);
            const Part part = nextPart();
            if (part == Part::original)
                item.original = readValue(column.type);
            else if (part == Part::nullOriginal)
                item.original = Value();
            else if (part != Part::noOriginal)
                throw BytesMissing();
        } else if (hasObjects) {
            const bool isGiven = isThere();
            // The length is there even without content, and then tells whether the object was
            // taken away or never sent.
            const std::uint32_t length = blob_.longNumber();
            if (isGiven) item.content = readContent(length);
            item.isTakenAway = !isGiven && length == takenAway;
        }
        return item;
    }

    std::vector<std::byte> readContent(std::uint32_t length) {
        mustHold(length >= lengthOfLength);
        // The length includes four bytes that precede the content, and one more byte follows it.
        // For a length of 10, 11 bytes are taken, the first 4 and the last are dropped, and 6
        // remain. The sum is made in 64 bits, because 0xFFFFFFFF + 1 would wrap to 0 in 32.
        const auto bytes = blob_.take(std::uint64_t{length} + 1).subspan(lengthOfLength, length - lengthOfLength);
        return {bytes.begin(), bytes.end()};
    }

    // The byte is not checked here. Callers compare it with the parts they expect.
    Part nextPart() { return static_cast<Part>(blob_.byte()); }
    bool isThere() {
        const Part part = nextPart();
        mustHold(part == Part::value || part == Part::null);
        return part == Part::value;
    }

    IncomingItem readFirstForm(const VX_COLUMN_DESC& column) {
        IncomingItem item;
        // In this form a zero byte means that a value follows. Each column has this byte, even a
        // timestamp, so it is read before the function can return.
        const bool isGiven = blob_.byte() == 0;
        const bool isObject = isLargeObject(column.type);
        if (!travels(column.type) && !isObject) return item;
        // The content of an object is skipped and replaced by a null, which keeps the position
        // right for the next column.
        const auto read = [&] { return isObject ? (blob_.take(blob_.longNumber()), Value()) : readValue(column.type); };
        if (isGiven) item.value = read();
        if (blob_.byte() == 0) item.original = read();
        return item;
    }

    // Mirrors putValue() and has to change together with it. A wholeNumber of -1 arrives as
    // 0xFFFFFFFF, and the cast to a signed number restores it.
    Value readValue(ColumnType type) {
        switch (type) {
            case ColumnType::text: {
                const Text text = blob_.text();
                return text.given() ? Value(text) : Value();
            }
            case ColumnType::datetime:
            case ColumnType::date:
            case ColumnType::time:
                return blob_.datetime();
            case ColumnType::decimal:
                return blob_.decimal();
            case ColumnType::real:
                return double{std::bit_cast<float>(blob_.longNumber())};
            case ColumnType::wholeNumber:
                return double{1} * static_cast<std::int32_t>(blob_.longNumber());
            case ColumnType::unsignedNumber:
                return double{1} * blob_.longNumber();
            default:
                return blob_.number();
        }
    }

    VX_INSTANCE& owner_;
    const VX_TABLE& table_;
    const std::vector<bool> hasObjects_;
    BlobReader blob_;
    bool isFirstForm_ = false;
};

}  // namespace

Status readChanges(VX_INSTANCE& owner, std::span<const std::byte> blob, IncomingChanges& changes) {
    ChangesReader reader(owner, blob);
    try {
        if (const Status mistake = reader.read(); mistake != Status::ok) return mistake;
    } catch (const BytesMissing&) { return Status::changesDamaged; }
    // Reached only after a complete read, so a failure leaves the caller's object as it was.
    changes = std::move(reader.changes);
    return Status::ok;
}
