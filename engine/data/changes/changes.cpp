/*
 * Packs the changed rows of a report into a blob for another report, and merges such a blob into
 * the rows here. changesToSend() lets ChangesWriter write the header, the columns, the table of
 * partners and then one section for each buffer. takeChanges() first reads the whole blob with
 * ChangesReader, in exactly that order, and only then lets ChangesTaker alter the rows. Rows are
 * recognised by exchanged names, whose maker is a place in the table of partners. Writer and
 * reader share no description of the layout beyond the constants here, so a change to one needs
 * the same change in the other.
 */
#include "engine/data/changes/changes.h"

#include "engine/data/changes/data_blob.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/data.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/row_pages.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/symbols.h"
#include "engine/model/embedded.h"
#include "engine/model/table.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <optional>

namespace {

constexpr std::u16string_view header = u"Kovrin ChangeBlob";
// The first entry is what the writer puts into the blob, so its place matters. The reader accepts
// each of them, and isFirstForm selects a different layout of the items.
struct Version {
    std::u16string_view text;
    bool isFirstForm;
} constexpr versions[] = {
    {u"Version 10.0", false},  // written
    {u"Version 9.0", false},  {u"Version 8.0", false}, {u"Version 7.5", false}, {u"Tesmark 7.0", true},
};

// The head of a row is described like a column before the first one.
constexpr std::uint32_t headType = 16, oldHeadType = 17, headLength = 4;

// The order is part of the format, because the reader expects the sections one after the other.
// The buffers also serve as indexes into arrays with one element for each section.
struct Section {
    std::u16string_view name;
    RowBuffer buffer;
} constexpr sections[] = {
    {u"DATA", RowBuffer::primary}, {u"DELETE", RowBuffer::deleted}, {u"FILTER", RowBuffer::filtered}};

// These bits are combined in the 16-bit number at the start of each row.
enum Flag : std::uint16_t { isNew = 0x8000, isModified = 0x4000, isDeleted = 0x2000, isStored = 0x0800 };
// Stands as one byte before an item or after the head of a stored row. The numbers are written to
// the blob, so the order must not change.
enum class Part : std::uint8_t { value, null, original, nullOriginal, noOriginal, storedRow };

constexpr std::uint32_t noObject = 0xFFFFFFFF, lengthOfLength = 4;

// Large objects travel when something shows them: by column, from 0.
std::vector<bool> columnsWithObjects(VX_INSTANCE& instance) {
    const VX_TABLE& table = *instance.table;
    std::vector<bool> columns(static_cast<std::size_t>(table.columnCount()));
    forEachObject(instance, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        // The blob does not say which columns these are. Writer and reader each find them from the
        // objects of their own report, and the reader can only follow if both find the same
        // columns.
        if (source && table.hasColumn(source->column) && isLargeObject(table.column(source->column).type))
            columns[static_cast<std::size_t>(source->column - 1)] = true;
    });
    return columns;
}

// Of a drawing its strokes travel, and not the picture below them.
LargeBytes contentOf(const RowSet& rows, RowId row, int column) {
    const LargeObject* object = rows.largeObject(row, column);
    return object ? object->content : LargeBytes();
}
void setContent(RowSet& rows, RowId row, int column, std::span<const std::byte> content) {
    const LargeObject* before = rows.largeObject(row, column);
    // Equal content is left alone, so a row does not count as edited because of an object that
    // arrived unchanged.
    if (before && before->content.holds(content)) return;
    // The background is not in the blob, so the one that is here is kept.
    rows.editLargeObject(row, column, {LargeBytes(content), before ? before->background : LargeBytes()});
}

bool travels(ColumnType type) {
    // The writer and the reader both decide with this test whether bytes for a value exist. Large
    // objects have their own way through writeObject() and readContent().
    return type != ColumnType::timestamp && !isLargeObject(type) && type != ColumnType::unknown;
}

// Of the rows that wait for their DELETE, those that need none any more.
void discardDeleted(RowSet& rows, const std::vector<bool>& areStored) {
    // `areStored` is indexed by row id, so it needs lastId() + 1 elements.
    const auto all = rows.rows(RowBuffer::deleted);
    RowIds order(all.begin(), all.end());
    // The rows to discard go to the end, and the others keep their order. With 5 deleted rows of
    // which 2 are stored, `kept` is 3 and the range {3, 5} is discarded.
    const auto stored = std::ranges::stable_partition(order, [&](RowId row) { return !areStored[row]; });
    const int kept = static_cast<int>(order.size() - stored.size());
    if (stored.empty()) return;
    rows.arrange(RowBuffer::deleted, std::move(order));
    discardRows(rows, RowBuffer::deleted, {kept, rows.count(RowBuffer::deleted)});
}

// Out

void putValue(BlobWriter& blob, const Value& value, ColumnType type) {
    if (const Text* text = std::get_if<Text>(&value)) return blob.put(*text);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return blob.put(*moment);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return blob.put(*decimal);
    // What is left must be a number. The caller has sorted out null before, since it has no form
    // here.
    const double number = std::get<double>(value);
    switch (type) {
        case ColumnType::real:
            return blob.put(std::bit_cast<std::uint32_t>(static_cast<float>(number)));
        case ColumnType::wholeNumber:
            // The step through a signed number keeps negative values: -1 is written as 0xFFFFFFFF,
            // and readValue() casts it back.
            return blob.put(static_cast<std::uint32_t>(static_cast<std::int32_t>(number)));
        case ColumnType::unsignedNumber:
            return blob.put(static_cast<std::uint32_t>(number));
        default:
            return blob.put(number);
    }
}

// Use it for one blob only: countRows() collects into fields that are not cleared, and write()
// ends by changing the marks of the rows.
class ChangesWriter {
public:
    explicit ChangesWriter(VX_INSTANCE& owner)
        : owner_(owner), rows_(*owner.rows.set), hasObjects_(columnsWithObjects(owner)) {}

    Changes write() {
        // Without changes there is no blob, not even a header.
        if (countRows() == 0) return {};
        blob_.put(Text(header));
        blob_.put(Text(versions[0].text));
        // One more than the columns, for the head of the rows, whose type and length follow first.
        blob_.put(static_cast<std::uint32_t>(rows_.columnCount() + 1));
        blob_.put(headType);
        blob_.put(headLength);
        for (int column = 1; column <= rows_.columnCount(); ++column)
            blob_.put(static_cast<std::uint32_t>(rows_.type(column)));
        // The heads of the rows name their maker by place in this table, so it comes before them.
        // writeSection() and forgetStored() use rows_.exchange without a check, so it must exist
        // after this call.
        for (const std::uint32_t number : vxWriteChangeSyncTable(owner_)) blob_.put(number);
        for (const Section& section : sections) writeSection(section);
        // Must come last, because it clears the marks and names that the sections are written
        // from.
        forgetStored();
        return {std::move(blob_.bytes), countAll_};
    }

private:
    int countRows() {
        for (const Section& section : sections) {
            for (const RowId row : rows_.rows(section.buffer)) {
                const RowMarks marks = rows_.marks(row);
                // Deleted rows count even without a mark, because their place in the buffer is the
                // change.
                if (marks.isNew || marks.modified || marks.updated || section.buffer == RowBuffer::deleted)
                    changed_[static_cast<std::size_t>(section.buffer)].push_back(row);
            }
            countAll_ += static_cast<int>(changed_[static_cast<std::size_t>(section.buffer)].size());
        }
        // These rows have left the buffers, but the others have not been told yet.
        if (rows_.exchange) countAll_ += static_cast<int>(rows_.exchange->deleted.size());
        return countAll_;
    }

    void writeSection(const Section& section) {
        const std::vector<RowId>& changed = changed_[static_cast<std::size_t>(section.buffer)];
        const bool hasGone = section.buffer == RowBuffer::deleted;
        const std::vector<ExchangedRow> gone = hasGone ? rows_.exchange->deleted : std::vector<ExchangedRow>();
        blob_.put(Text(section.name));
        // The number covers both kinds, and the reader makes no difference between them.
        blob_.put(static_cast<std::uint32_t>(gone.size() + changed.size()));
        // Only a name is left of these rows. The flag isStored tells the reader that no items
        // follow.
        for (const ExchangedRow& name : gone) writeHead(isDeleted | isStored, name);
        for (const RowId row : changed) writeRow(row, section.buffer);
    }

    void writeHead(int flags, ExchangedRow name) {
        constexpr std::uint32_t changesOfRow = 0;  // nobody asks for them
        blob_.put(static_cast<std::uint16_t>(flags));
        // The reader uses only the second number and the maker, and skips the other two.
        for (const std::uint32_t number : {name.number, name.number, changesOfRow, name.madeBy}) blob_.put(number);
        if (flags & isStored) put(Part::storedRow);
    }

    void writeRow(RowId row, RowBuffer buffer) {
        const RowMarks marks = rows_.marks(row);
        writeHead((marks.isNew ? isNew : 0) | (marks.modified ? isModified : 0) | (marks.updated ? isStored : 0) |
                      (buffer == RowBuffer::deleted ? isDeleted : 0),
                  exchangedName(rows_, row));
        // The database already holds this row, and the receiver only has to drop its originals and
        // marks. The reader stops here, too.
        if (marks.updated) return;
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            const ColumnType type = rows_.type(column);
            if (travels(type)) {
                writeItem(rows_.value(row, column), type, Part::value, Part::null);
                const std::optional<Value> before = rows_.original(row, column);
                // An original can be null itself, so a missing one needs a part of its own.
                if (before)
                    writeItem(*before, type, Part::original, Part::nullOriginal);
                else
                    put(Part::noOriginal);
            } else if (hasObjects_[static_cast<std::size_t>(column - 1)]) {
                // For a deleted row the object is written as null. The reader then leaves the
                // content that it has as it is.
                writeObject(buffer == RowBuffer::deleted ? LargeBytes() : contentOf(rows_, row, column));
            }
        }
    }

    void writeItem(const Value& item, ColumnType type, Part given, Part isNull) {
        // The parameter hides the function of the same name, hence the `::`.
        put(::isNull(item) ? isNull : given);
        if (!::isNull(item)) putValue(blob_, item, type);
    }

    // Its length stands there twice; the second time in the order of the processors that it first came from.
    void writeObject(const LargeBytes& content) {
        put(content.given() ? Part::value : Part::null);
        // The number is written although there is no content, because the reader reads a length in
        // both cases.
        if (!content.given()) return blob_.put(noObject);
        const auto length = static_cast<std::uint32_t>(content.size());
        // The first length includes the 4 bytes of the second, but not the zero at the end. For 10
        // bytes of content it is 14, followed by 0A 00 00 00, the content and the zero.
        blob_.put(length + lengthOfLength);
        for (int shift = 0; shift < 32; shift += 8) blob_.put(static_cast<std::uint8_t>(length >> shift));
        const std::vector<std::byte> bytes = content.read();
        blob_.put(std::span(bytes));
        blob_.put(std::uint8_t{0});
    }
    void put(Part part) { blob_.put(static_cast<std::uint8_t>(part)); }

    // The others know now what the database holds.
    void forgetStored() {
        // Each of these names is sent in one blob only.
        rows_.exchange->deleted.clear();
        std::vector<bool> isStored(rows_.lastId() + 1);
        for (const std::vector<RowId>& changed : changed_) {
            for (const RowId row : changed) {
                RowMarks marks = rows_.marks(row);
                // New and modified rows keep their marks and are sent again next time, since the
                // database does not hold them yet.
                if (!marks.updated) continue;
                marks.updated = false;
                rows_.setMarks(row, marks);
                isStored[row] = true;
            }
        }
        // Deleted rows that the database has already removed were kept only to be reported, which
        // is now done.
        discardDeleted(rows_, isStored);
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    const std::vector<bool> hasObjects_;
    BlobWriter blob_;
    std::vector<RowId> changed_[std::size(sections)];  // by buffer
    int countAll_ = 0;
};

// In

struct Item {
    // Stays null if the blob gives none.
    Value value;
    std::optional<Value> original;
    std::optional<std::vector<std::byte>> content;  // of a large object; without it the one that is here stays
};

// For a stored row, only the buffer and the name are filled in; the marks and items stay empty.
struct ComingRow {
    RowBuffer buffer = RowBuffer::primary;
    ExchangedRow name;  // as it is known here
    RowMarks marks;
    bool isStored = false;    // in the database, as this report sent it
    std::vector<Item> items;  // by column, from 0
};

// Reads the blob strictly from front to back, so each step relies on the one before having read
// exactly its bytes. `joined` and `rows` are complete only if read() has returned Status::ok.
class ChangesReader {
public:
    ChangesReader(VX_INSTANCE& owner, std::span<const std::byte> blob)
        : owner_(owner), table_(*owner.table), hasObjects_(columnsWithObjects(owner)), blob_(blob) {}

    // Takes nothing over yet.
    Status read() {
        if (!sameName(blob_.text(), header)) return Status::changesDamaged;
        const Text text = blob_.text();
        const auto* version =
            std::ranges::find_if(versions, [&](const Version& each) { return sameName(text, each.text); });
        if (version == std::end(versions)) return Status::changesDamaged;
        isFirstForm_ = version->isFirstForm;
        if (!hasSameColumns()) return Status::otherColumns;
        if (!readPartners()) return Status::mustSendFirst;
        for (const Section& section : sections) readSection(section);
        return Status::ok;
    }

    JoinedExchange joined;
    std::vector<ComingRow> rows;

private:
    bool hasSameColumns() {
        if (blob_.longNumber() != static_cast<std::uint32_t>(table_.columnCount() + 1)) return false;
        const std::uint32_t type = blob_.longNumber(), length = blob_.longNumber();
        if ((type != headType && type != oldHeadType) || length != headLength) return false;
        const auto comparable = [](std::uint32_t each) { return each == 4 ? 3 : each; };  // a date is a datetime
        bool areSame = true;
        for (const VX_COLUMN_DESC& column : table_.columns)
            areSame &= comparable(blob_.longNumber()) == comparable(static_cast<std::uint32_t>(column.type));
        return areSame;
    }

    bool readPartners() {
        const std::uint32_t count = blob_.longNumber();
        // Checked before the loop, so a damaged number cannot make the list of ids very long.
        if (count > mostPartners) return false;
        std::vector<std::uint32_t> ids;
        for (std::uint32_t i = 0; i < count; ++i) {
            ids.push_back(blob_.longNumber());
            blob_.skip(8);  // counts of changes there
        }
        // No answer means that the two sets of changes cannot be joined yet, which read() reports
        // as mustSendFirst.
        auto read = vxReadChangeSyncTable(owner_, ids);
        if (read) joined = *std::move(read);
        return read.has_value();
    }

    void readSection(const Section& section) {
        if (!sameName(blob_.text(), section.name)) throw BlobDamaged();
        for (std::uint32_t left = blob_.longNumber(); left > 0; --left) {
            ComingRow& row = rows.emplace_back();
            row.buffer = section.buffer;
            readRow(row);
        }
    }

    void readRow(ComingRow& row) {
        const std::uint16_t flags = blob_.shortNumber();
        blob_.skip(4);  // its number in the report that sends it: the name says more
        row.name.number = blob_.longNumber();
        blob_.skip(4);  // a count of its changes
        const std::uint32_t madeBy = blob_.longNumber();
        if (madeBy >= joined.placeOf.size()) throw BlobDamaged();
        // The sender counts makers by its own table, and this translates to the places in the
        // joined one. If placeOf[2] is 0, maker 2 of the blob is maker 0 here. The check above
        // keeps the index in range.
        row.name.madeBy = joined.placeOf[madeBy];
        row.isStored = flags & isStored;
        if (row.isStored) {
            if (nextPart() != Part::storedRow) throw BlobDamaged();
            return;
        }
        row.marks.isNew = flags & isNew;
        row.marks.modified = flags & isModified;
        // The number of items read so far is also the index of this column, because it is
        // evaluated before the new item is added.
        for (const VX_COLUMN_DESC& column : table_.columns)
            row.items.push_back(isFirstForm_ ? readFirstForm(column) : readItem(column, hasObjects_[row.items.size()]));
    }

    Item readItem(const VX_COLUMN_DESC& column, bool hasObjects) {
        Item item;
        if (travels(column.type)) {
            if (isThere()) item.value = readValue(column.type);
            const Part part = nextPart();
            if (part == Part::original)
                item.original = readValue(column.type);
            else if (part == Part::nullOriginal)
                item.original = Value();
            else if (part != Part::noOriginal)
                throw BlobDamaged();
        } else if (hasObjects) {
            const bool isGiven = isThere();
            // Read even if the object is null, because the writer puts a number there in that
            // case, too.
            const std::uint32_t length = blob_.longNumber();
            if (isGiven) item.content = readContent(length);
        }
        return item;
    }

    std::vector<std::byte> readContent(std::uint32_t length) {
        if (length < lengthOfLength) throw BlobDamaged();
        // Takes the closing zero along, but returns only the content: for length 14, it reads 15
        // bytes, skips 4 and keeps 10. The sum is made in 64 bits because it would wrap to 0 for
        // the largest length.
        const auto bytes = blob_.content(std::uint64_t{length} + 1).subspan(lengthOfLength, length - lengthOfLength);
        return {bytes.begin(), bytes.end()};
    }

    Part nextPart() { return static_cast<Part>(blob_.byte()); }
    bool isThere() {
        const Part part = nextPart();
        if (part != Part::value && part != Part::null) throw BlobDamaged();
        return part == Part::value;
    }

    Item readFirstForm(const VX_COLUMN_DESC& column) {
        Item item;
        // In this form a zero byte means that a value follows, and other bytes mean none. Values
        // and originals each have such a byte.
        const bool isGiven = blob_.byte() == 0;
        const bool isObject = isLargeObject(column.type);
        // Such a column has just this one byte, without an original.
        if (!travels(column.type) && !isObject) return item;
        // Large objects are skipped by their length and `content` stays empty, so fill() keeps the
        // object that is here.
        const auto read = [&] { return isObject ? (blob_.skip(blob_.longNumber()), Value()) : readValue(column.type); };
        if (isGiven) item.value = read();
        if (blob_.byte() == 0) item.original = read();
        return item;
    }

    // The counterpart of putValue(): each type must take as many bytes here as it is given there.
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
                // The four bytes are the bits of a float and not a whole number, so they must not
                // be converted by a cast.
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

// Merges in two phases. First each row gets its values and marks where it is, and changes of
// buffer are only noted in moved_ and gone_. Then moveRows() carries them out together.
class ChangesTaker {
public:
    explicit ChangesTaker(VX_INSTANCE& owner) : owner_(owner), rows_(*owner.rows.set) {}

    void take(ChangesReader& reader) {
        // Comes first, so that nothing has been changed yet if the rows cannot be altered now.
        rows_.mustBeFree();
        // The names of the coming rows count makers by the joined table, so it must be in place
        // before find() looks for them.
        rows_.exchange = std::move(reader.joined.exchange);
        for (const ComingRow& row : reader.rows) known_.push_back(find(row.name));  // while places are known
        for (std::size_t i = 0; i < known_.size(); ++i) {
            if (reader.rows[i].isStored)
                becomeStored(reader.rows[i], known_[i]);
            else
                fill(reader.rows[i], known_[i]);
        }
        moveRows();
        arrangeRows(owner_);
        showInEdits();
    }

private:
    struct Place {
        RowId row = 0;
        RowBuffer buffer = RowBuffer::primary;
    };

    Place find(ExchangedRow name) const {
        // Row 0 means that the name is unknown here. A row that is in none of the buffers is
        // treated in the same way.
        const RowId row = rowOfName(rows_, name);
        for (const Section& section : sections)
            if (row && rows_.positionOf(row, section.buffer) >= 0) return {row, section.buffer};
        return {};
    }

    void becomeStored(const ComingRow& coming, Place known) {
        if (!known.row) return;  // nobody can tell what it was
        // The database holds the present values now, so there is no difference left to remember.
        rows_.dropOriginals(known.row);
        rows_.setMarks(known.row, {});
        if (coming.buffer == RowBuffer::deleted)
            gone_.push_back(known.row);
        else
            put(known, coming.buffer);
    }

    void fill(const ComingRow& coming, Place known) {
        if (!known.row) {
            // A new row goes directly to its buffer, so put() finds nothing to move. It also gets
            // the sender's name, by which later blobs will find it.
            known = {rows_.append(coming.buffer), coming.buffer};
            setExchangedName(rows_, known.row, coming.name);
        }
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            const Item& item = coming.items[static_cast<std::size_t>(column - 1)];
            if (item.content) setContent(rows_, known.row, column, *item.content);
            if (!travels(rows_.type(column))) continue;
            if (item.original) {
                // The column serves as a converter for a moment. With original 5 and value 7, it
                // holds 5 first, the original is copied from it, and the last line of the loop
                // stores 7.
                rows_.store(known.row, column, *item.original);  // in the form of this column
                rows_.setOriginal(known.row, column, rows_.value(known.row, column));
            } else if (rows_.hasOriginals(known.row)) {
                // The sender has no original for this column, so one that is left here from an
                // earlier change must go.
                rows_.setOriginal(known.row, column, {});
            }
            rows_.store(known.row, column, item.value);
        }
        rows_.setMarks(known.row, coming.marks);
        put(known, coming.buffer);
    }

    void put(Place known, RowBuffer buffer) {
        if (known.buffer != buffer) moved_.push_back({known.row, buffer});
    }

    // All at once: one by one would take long with many rows.
    void moveRows() {
        if (moved_.empty() && gone_.empty()) return;
        std::vector<bool> leaves(rows_.lastId() + 1), isGone(rows_.lastId() + 1);
        for (const RowId row : gone_) {
            // These rows are sent to the deleted buffer even if they are there already, because
            // discardDeleted() removes rows only from that buffer.
            isGone[row] = true;
            moved_.push_back({row, RowBuffer::deleted});
        }
        for (const Place& each : moved_) leaves[each.row] = true;
        // Must happen before the buffers are arranged, while the rows still have the places that
        // are reported.
        tellThatGo(leaves);
        RowIds buffers[std::size(sections)];
        for (const Section& section : sections)
            for (const RowId row : rows_.rows(section.buffer))
                if (!leaves[row]) buffers[static_cast<std::size_t>(section.buffer)].push_back(row);
        // Moved rows go to the end of their new buffer, in the order in which they were noted.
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
            // Neighbouring rows are reported as one range. If the rows 2, 3 and 6 leave, the
            // ranges are {2, 4} and {6, 7}.
            const int first = row;
            while (row < count && leaves[before[static_cast<std::size_t>(row)]]) ++row;
            if (row > first) tellRowsGo(owner_, RowBuffer::primary, {first, row});
        }
    }

    // Another value may lie under the text that a person is about to edit.
    void showInEdits() {
        allAlive(rows_.shownBy, [](VX_INSTANCE& shows) {
            const int row = exprState(shows).edit->currentRow(shows);
            // The current row counts from 1, and 0 means that there is none. itemChanged() takes
            // rows from 0, but columns from 1.
            for (int column = 1; row > 0 && column <= shows.table->columnCount(); ++column)
                shows.data->window->itemChanged(shows, row - 1, column, RowsWindow::From::unknown);
            return true;
        });
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    std::vector<Place> known_, moved_;  // where the rows are, and where they go
    std::vector<RowId> gone_;
};

}  // namespace

Changes changesToSend(VX_INSTANCE& instance) {
    // Rows can be shared, so the work is done on the report that owns them, whichever one was
    // asked.
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    return ChangesWriter(owner).write();
}

Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    ChangesReader reader(owner, blob);
    try {
        // Both a refusal and a damaged blob leave before ChangesTaker is made, so the rows are not
        // changed by half a blob.
        if (const Status mistake = reader.read(); mistake != Status::ok) return mistake;
    } catch (const BlobDamaged&) { return Status::changesDamaged; }
    ChangesTaker(owner).take(reader);
    return Status::ok;
}
