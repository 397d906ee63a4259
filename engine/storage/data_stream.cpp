/*
 * Turns the rows of a report into byte streams and fills a row set from such streams again. A main
 * stream has a head, descriptions of the columns if it holds the primary buffer, the rows, and
 * possibly the arguments. An item is a length followed by its bytes, and a reserved length stands
 * for a missing value. Further streams hold the original values of changed items, the replaced
 * large objects and the marks of rows. These find their rows and columns by position, so
 * storedColumns() has to give the same list on writing and reading. The main stream must be read
 * first, then the originals, then the replaced objects.
 */
#include "engine/storage/data_stream.h"

#include "engine/data/changes/form.h"
#include "engine/data/data.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/rows/rows.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <cmath>
#include <string_view>

namespace {

// Both stand where the length of a value is expected, so no value can have such a length. noValue
// also stands in front of the items of a row, in the slot of the row itself. nullBefore occurs in
// streams of originals, where it tells an original that was null from an item that has no
// original.
constexpr std::uint32_t noValue = 0xFFFFFFFF, nullBefore = 0xFFFFFFFE;
constexpr std::uint16_t oneValue = 0xFFFF;  // in place of the number of values, if an argument is not a list
// writeDescription() uses the wideLong form, so descriptionForm() has to choose that form for this
// version too. It does, because 100 is at least 81.
constexpr int version = 100;

// Flags of rows
constexpr std::uint16_t markUpdated = 0x0800, markModified = 0x4000, markNew = 0x8000;
// These fill the description of slot 0, which stands for the row itself. The readers below skip
// that description, so they don't check the two numbers.
constexpr int rowHeaderType = 16, rowHeaderLength = 26;

// The size of the description that a data stream has of each column, and the offsets in it. In the `wide` forms, names
// consist of 16-bit characters, in the `old` forms of bytes. The `Long` forms have space for longer names than the
// `Short` ones.
struct DescriptionForm {
    // Sizes and offsets are in bytes and count from the start of a description. nameSize includes
    // the terminating zero: wideShort has 82 bytes, which is 40 characters of 16 bits and the
    // zero. `size` is the distance from one description to the next.
    std::size_t nameSize, lengthAt, typeAt, placesAt, size;
};
constexpr DescriptionForm wideLong = {524, 524, 528, 529, 530}, wideShort = {82, 82, 86, 87, 88},
                          oldLong = {262, 262, 266, 267, 268}, oldShort = {41, 41, 45, 46, 47};

// Versions 61, 71 and those from 81 on have the long names. So 80 gives a short form and 100 a
// long one. A wrong choice would shift everything that follows the first description.
const DescriptionForm& descriptionForm(int ofVersion, bool hasOldTexts) {
    const bool isLong = ofVersion == 61 || ofVersion == 71 || ofVersion >= 81;
    if (hasOldTexts) return isLong ? oldLong : oldShort;
    return isLong ? wideLong : wideShort;
}

// Columns in streams

struct StoredColumn {
    // The number of the column in the table, counted from 1. It differs from the position in the
    // list as soon as an earlier column is destroyed.
    int number;
    ColumnType type;
    std::uint32_t length;
    std::uint8_t decimalPlaces;
    // The value of a computed column is written as missing and ignored on reading, but its slot
    // stays in the stream.
    bool isComputed;
    // The number of blocks that contain a large object of this column: 2 for an ink picture, which also has a
    // background, and 1 for any other object. 0 if the column has no large objects, or if the report does not show
    // them.
    int blocks;
};

// Returns the columns that a data stream contains. Destroyed columns are left out, because the definition that is saved
// with the rows does not have them.
std::vector<StoredColumn> storedColumns(VX_INSTANCE& instance) {
    // The order of this list is the order of the items in a row of the stream. If column 2 of
    // three is destroyed, the list has the numbers 1 and 3 at the positions 0 and 1. Streams that
    // store a column as a position mean this one.
    std::vector<StoredColumn> columns;
    const VX_TABLE& table = *instance.table;
    // Indexed by column number, so element 0 is unused. Columns without an object keep 0. If
    // several objects show the same column, the last one that is visited decides.
    std::vector<int> blocks(static_cast<std::size_t>(table.columnCount()) + 1);
    forEachObject(instance, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        if (source && table.hasColumn(source->column))
            blocks[source->column] = object.kind == ObjectKind::inkPicture ? 2 : 1;
    });
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        if (!column.isDestroyed)
            columns.push_back({number, column.type, storedLength(column),
                               static_cast<std::uint8_t>(column.decimalPlaces), column.compute.get() != nullptr,
                               blocks[number]});
    }
    return columns;
}

// Values

constexpr std::size_t timestampSize = 64;

// The length counts bytes and includes the terminating zero: "ab" is stored as the length 6, four
// bytes of characters and two zero bytes. An empty text has the length 2 and thus stays different
// from null, which has noValue.
void writeText(ByteWriter& to, std::u16string_view text) {
    to.put(static_cast<std::uint32_t>(2 * text.size() + 2));
    to.put(text);
    to.put(u'\0');
}

// Copies the value as it lies in memory, including any padding. The type must therefore be
// trivially copyable, and a change of its layout changes the format of the stream. readValue()
// compares the length with the size of the same type.
template <class Plain>
void writePlain(ByteWriter& to, const Plain& value) {
    to.put(std::uint32_t{sizeof value});
    to.put(std::as_bytes(std::span(&value, 1)));
}

// The value has to hold the alternative that belongs to the type of the column, because std::get
// throws otherwise. Timestamps are held as Text, and the kinds of numbers are converted from what
// numberIn() gives.
void writeValue(ByteWriter& to, ColumnType type, const Value& value) {
    if (isNull(value)) return to.put(noValue);
    switch (type) {
        case ColumnType::text:
            return writeText(to, std::get<Text>(value));
        case ColumnType::timestamp: {
            // A timestamp takes 64 bytes whatever its text is, plus 4 for the length. The end is
            // calculated before anything is written, because it counts from the current size. At
            // most 31 characters are copied, so that two bytes remain for the terminating zero.
            const std::size_t end = to.bytes.size() + 4 + timestampSize;
            to.put(std::uint32_t{timestampSize});
            to.put(std::get<Text>(value).view().substr(0, timestampSize / 2 - 1));
            return to.fillTo(end);
        }
        case ColumnType::number:
            return writePlain(to, numberIn(value));
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return writePlain(to, std::get<VX_DATETIME>(value));
        case ColumnType::decimal:
            return writePlain(to, std::get<VX_DECIMAL>(value));
        case ColumnType::real:
            return writePlain(to, static_cast<float>(numberIn(value)));
        case ColumnType::wholeNumber:
            return writePlain(to, static_cast<std::int32_t>(numberIn(value)));
        case ColumnType::unsignedNumber:
            return writePlain(to, static_cast<std::uint32_t>(numberIn(value)));
        // Other types still get a length, so that the following items stay in their slots.
        default:
            return to.put(noValue);
    }
}

// An old text consists of bytes in an 8-bit encoding and ends at the first zero. If there is no
// zero, find() returns npos and substr() takes the whole text.
Text readText(std::span<const std::byte> bytes, bool isOld) {
    if (isOld) {
        std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        return Text(decodeText(text.substr(0, text.find('\0'))).text);
    }
    return Text(storedText(bytes));  // the bytes are never swapped, even if the stream has another byte order
}

// Infinite values, NaN and nullNumber become null. This applies to the integer types too, because
// readValue() converts them to double first.
Value numberValue(double number) { return std::isfinite(number) && number != nullNumber ? Value(number) : Value(); }

// The reader is passed by value, so the position of the caller does not move. The fields are taken
// one by one, in the order of the stream, so that the byte order of the stream is applied to the
// microseconds and the year.
Value readDateTime(ByteReader from) {
    VX_DATETIME value{};
    value.microsecond = from.take<std::uint32_t>();
    value.year = from.take<std::int16_t>();
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *part = from.take<std::uint8_t>();
    // A value without a date or without a time may have remains in the unused fields. They are
    // cleared before isValid() looks at them, so that they neither cause a rejection nor get into
    // the row.
    if (!hasDate(value)) value.month = value.day = 0;
    if (!hasTime(value)) value.minute = value.second = 0, value.microsecond = 0;
    mustHold(isValid(value));
    return value;
}

Value readDecimal(ByteReader from) {
    VX_DECIMAL value{};
    for (std::uint16_t& word : value.word) word = from.take<std::uint16_t>();
    // What the stream has in word 7 is dropped before the value is used. Rescaling to the scale
    // that the value already has then yields the result, and a value for which this fails is
    // rejected.
    value.word[7] = 0;
    const auto real = rescaled(value, scaleOf(value));
    mustHold(real.has_value());
    return *real;
}

// Takes `size` bytes from the stream before it looks at the type. So the stream stands at the next
// item afterwards, even if the type is unknown and the result is null. The caller has to deal with
// noValue and nullBefore first, because they are not real sizes.
Value readValue(ByteReader& from, ColumnType type, std::uint32_t size, bool hasOldTexts) {
    // The part gets the byte order of the whole stream, because a new reader doesn't know what the
    // head said.
    const ByteReader value(from.take(size), from.order);
    // The argument serves to select the type. Its size must be exactly the stored one, so a real
    // column with 8 bytes is rejected and not cut off.
    const auto plain = [&]<class Number>(Number) {
        mustHold(size == sizeof(Number));
        return numberValue(static_cast<double>(ByteReader(value).template take<Number>()));
    };
    switch (type) {
        case ColumnType::text:
        case ColumnType::timestamp: {
            ByteReader whole = value;
            // Old texts concern text columns. A timestamp is read as 16-bit characters in either
            // case.
            return readText(whole.take(size), hasOldTexts && type == ColumnType::text);
        }
        case ColumnType::number:
            return plain(double());
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            mustHold(size == sizeof(VX_DATETIME));
            return readDateTime(value);
        case ColumnType::decimal:
            mustHold(size == sizeof(VX_DECIMAL));
            return readDecimal(value);
        case ColumnType::real:
            return plain(float());
        case ColumnType::wholeNumber:
            return plain(std::int32_t());
        case ColumnType::unsignedNumber:
            return plain(std::uint32_t());
        default:
            return {};
    }
}

// A block has two lengths, and the outer one includes the 4 bytes of the inner one. An object of
// 10 bytes is written as 14, 10 and the bytes. An object that is given but empty becomes 4 and 0,
// which differs from the noValue of a missing object.
void writeBlock(ByteWriter& to, const LargeBytes& bytes) {
    if (!bytes.given()) return to.put(noValue);
    to.put(static_cast<std::uint32_t>(bytes.size() + 4));
    to.put(static_cast<std::uint32_t>(bytes.size()));
    to.put(bytes.read());
}

LargeBytes readBlock(ByteReader& from) {
    const auto size = from.take<std::uint32_t>();
    if (size == noValue) return {};
    // The outer length decides where the next item starts. The inner one has to fit into it, and
    // bytes that remain behind the object are skipped.
    ByteReader framed(from.take(size), from.order);
    return LargeBytes(framed.take(framed.take<std::uint32_t>()));
}

// Writes a large object as one or two blocks. If the report does not show its column, `blocks` is 0, and one empty
// block is written.
void writeLargeObject(ByteWriter& to, const LargeObject* object, int blocks) {
    writeBlock(to, object && blocks > 0 ? object->content : LargeBytes());
    if (blocks == 2) writeBlock(to, object ? object->background : LargeBytes());
}

// Reads one block even if `blocks` is 0, since writeLargeObject() writes an empty one then. The
// content comes first and the background second.
LargeObject readLargeObject(ByteReader& from, int blocks) {
    LargeObject object = {readBlock(from), {}};
    if (blocks == 2) object.background = readBlock(from);
    return object;
}

// Marks a large object as changed. The object that the database still has for this item is in another stream, which
// readReplacedObjects() reads, and which older files don't have.
void setChanged(RowSet& rows, RowId row, int column) {
    // An entry must exist before its copy from the database can be set. The null original is just
    // a mark: writeReplacedObjects() and vxWriteOriginalDataStream() recognise a changed object by
    // the fact that it has an original.
    if (!rows.largeObject(row, column)) rows.storeLargeObject(row, column, {});
    rows.setInDatabase(row, column, {});
    rows.setOriginal(row, column, Value());
}

// The header of a stream

struct Head {
    int version = 0;
    bool hasArguments = false;
    int slots = 0;  // the number of columns plus 1, because the row itself counts as a column here
};

// The head takes 12 bytes: six letters, the byte order, the flag for arguments and the slots as a
// 32-bit number. The digits are part of the literal and not taken from head.version, so the
// constant `version` has to be changed together with them.
void writeHead(ByteWriter& to, const Head& head) {
    to.put(std::string_view("DAT100"));
    to.put(std::uint8_t{0}, static_cast<std::uint8_t>(head.hasArguments), static_cast<std::int32_t>(head.slots));
}

Head readHead(ByteReader& from) {
    for (const char letter : std::string_view("DAT")) mustHold(from.take<char>() == letter);
    Head head;
    // The version has three digits, with zeros in front if needed: "061" gives 0, then 6, then 61.
    for (int i = 0; i < 3; ++i) {
        const char digit = from.take<char>();
        mustHold(digit >= '0' && digit <= '9');
        head.version = 10 * head.version + digit - '0';
    }
    // This must come before the first number of several bytes, which is the number of slots. The
    // order stays set in the reader of the caller and so applies to the rest of the stream. Any
    // byte except 0 means big-endian.
    from.order = from.take<std::uint8_t>() == 0 ? ByteOrder::little : ByteOrder::big;
    head.hasArguments = from.take<std::uint8_t>() == 1;
    head.slots = from.take<std::int32_t>();
    mustHold(head.slots > 0);
    return head;
}

// Cuts the name to 261 characters, so that a terminating zero fits into the 524 bytes. Filling up
// to that size puts the length at offset 524, the type at 528 and the decimal places at 529, where
// readDescription() looks for them in the long form.
void writeDescription(ByteWriter& to, std::u16string_view name, std::uint32_t length, int type, int decimalPlaces) {
    const std::size_t start = to.bytes.size();
    to.put(name.substr(0, wideLong.nameSize / 2 - 1));
    to.fillTo(start + wideLong.nameSize);
    to.put(length, static_cast<std::uint8_t>(type), static_cast<std::uint8_t>(decimalPlaces));
}

struct Description {
    Text name;
    std::uint32_t length;
    std::uint8_t type, decimalPlaces;
};
Description readDescription(ByteReader& from, const DescriptionForm& form, bool hasOldTexts) {
    // The whole description is taken at once and its parts are read by offset. Only the length
    // depends on the byte order, as the type and the decimal places are single bytes and names are
    // not swapped.
    const auto whole = from.take(form.size);
    return {readText(whole.first(form.nameSize), hasOldTexts),
            ByteReader(whole.subspan(form.lengthAt), from.order).take<std::uint32_t>(),
            std::to_integer<std::uint8_t>(whole[form.typeAt]), std::to_integer<std::uint8_t>(whole[form.placesAt])};
}

// Whether a column has another position now, so that its values would get into the column that took its place.
bool isNowElsewhere(const Text& name, const StoredColumn& place, std::span<const StoredColumn> columns,
                    const VX_TABLE& table) {
    // With "a" and "b" in the stream and "b" and "a" in the table, the first name is found at
    // another position and the result is true. If the first column was just renamed to "c", no
    // column is called "a" any more, and the result is false. An empty name can't be compared and
    // counts as being in place.
    const auto isCalledSo = [&](const StoredColumn& column) {
        return sameName(table.column(column.number).name, name);
    };
    return !name.empty() && !isCalledSo(place) && std::ranges::any_of(columns, isCalledSo);
}

// For some items, an update has to expect another value in the database than the original one (RowSet::unrounded()).
// The functions below write and read the values that it expects instead.

constexpr std::uint32_t heldValues = 0x48454C44;

// Writes a marker and then a row position, a column position and a value for each item concerned.
// There is no count, so the entries extend to the end of the stream and nothing may be written
// after them.
void writeHeldValues(ByteWriter& to, const RowSet& rows, RowBuffer buffer, std::span<const StoredColumn> columns) {
    BlobWriter held;
    held.put(heldValues);
    const std::size_t start = held.bytes.size();
    std::uint32_t place = 0;
    for (const RowId row : rows.rows(buffer)) {
        for (std::uint32_t column = 0; column < columns.size(); ++column) {
            const std::optional<Value> value = rows.unrounded(row, columns[column].number);
            if (!value) continue;
            held.put(place, column);
            changes_form::putHeld(held, *value);
        }
        ++place;
    }
    // The marker alone is not written. A stream without such values ends directly after its rows.
    if (held.bytes.size() > start) to.put(std::span<const std::byte>(held.bytes));
}

void readHeldValues(std::span<const std::byte> stream, RowSet& rows, RowBuffer buffer,
                    std::span<const StoredColumn> columns) {
    BlobReader held(stream);
    // An empty rest, or one with another marker, has no held values and is not an error. The size
    // is tested first, because there may be too few bytes for the marker.
    if (held.left() < sizeof heldValues || held.longNumber() != heldValues) return;
    while (held.left() > 0) {
        const std::uint32_t place = held.longNumber(), column = held.longNumber();
        // Positions refer to rows that are already in the buffer, so the rows have to be read
        // before this.
        mustHold(place < rows.rows(buffer).size() && column < columns.size());
        rows.setUnrounded(rows.rows(buffer)[place], columns[column].number, changes_form::takeHeld(held));
    }
}

// Rows

void writeStatus(ByteWriter& to, const RowSet& rows, RowId row) {
    // The fields and their widths must match readStatus(), because a status has no length of its
    // own.
    const RowMarks marks = rows.marks(row);
    const ExchangedRow name = exchangedName(rows, row);
    const int flags =
        (marks.isNew ? markNew : 0) | (marks.modified ? markModified : 0) | (marks.updated ? markUpdated : 0);
    constexpr std::uint32_t changes = 0;  // ignored when the row is read
    to.put(static_cast<std::uint16_t>(flags), row, name.number, changes, name.madeBy);
}

struct StoredStatus {
    RowMarks marks;
    StoredRowName name;
};
StoredStatus readStatus(ByteReader& from) {
    const auto flags = from.take<std::uint16_t>();
    StoredStatus status = {{.isNew = (flags & markNew) != 0,
                            .modified = (flags & markModified) != 0,
                            .updated = (flags & markUpdated) != 0},
                           {}};
    // The stored row number is handed to the caller and not used for the row set, where append()
    // gives the row a new number.
    status.name.row = from.take<std::uint32_t>();
    status.name.exchanged.number = from.take<std::uint32_t>();
    from.take<std::uint32_t>();
    status.name.exchanged.madeBy = from.take<std::uint32_t>();
    return status;
}

// Arguments

void writeArguments(ByteWriter& to, const VX_TABLE& table, const RowSet& rows) {
    to.put(static_cast<std::int16_t>(rows.arguments.size()));
    for (std::size_t i = 0; i < rows.arguments.size(); ++i) {
        const std::vector<Value>& values = rows.arguments[i];
        // There may be more arguments than the table declares. Those are written as single texts.
        const bool isDeclared = i < table.arguments.size(), isList = isDeclared && table.arguments[i].isList;
        const ColumnType type = isDeclared ? table.arguments[i].type : ColumnType::text;
        to.put(static_cast<std::uint8_t>(type));
        to.put(isList ? static_cast<std::uint16_t>(values.size()) : oneValue);
        // An argument without a value gets noValue as well, so a value slot follows in every case
        // and the reader needs no distinction.
        writeValue(to, type, isList || values.empty() ? Value() : values[0]);
    }
}

std::vector<std::vector<Value>> readArguments(ByteReader& from, bool hasOldTexts) {
    std::vector<std::vector<Value>> arguments;
    // A count of 0 or less gives no arguments. It is signed because it is stored with 16 bits as a
    // signed number.
    for (int count = from.take<std::int16_t>(); count > 0; --count) {
        const auto type = static_cast<ColumnType>(from.take<std::uint8_t>());
        // The number of values is skipped, since exactly one value slot follows. A list therefore
        // comes back as an argument with a single null.
        from.take<std::uint16_t>();
        const auto size = from.take<std::uint32_t>();
        arguments.push_back({size == noValue ? Value() : readValue(from, type, size, hasOldTexts)});
    }
    return arguments;
}

}  // namespace

// A text column of 20 characters has the stored length 21, because the terminating zero counts.
// For other types the length follows from the type. vxReadDataStream() compares this number with
// the one in the description.
std::uint32_t storedLength(const VX_COLUMN_DESC& column) {
    return static_cast<std::uint32_t>(column.type == ColumnType::text ? column.length + 1 : sizeOfValues(column.type));
}

// The reverse of storedLength() for texts: 21 gives 20. The limits keep the result valid for any
// number in a stream: 0 gives 0 and not -1, and very large numbers still fit into an int.
int longestText(std::uint32_t storedLength) {
    constexpr std::uint32_t most = 1 << 30;
    return static_cast<int>(std::clamp<std::uint32_t>(storedLength, 1, most)) - 1;
}

std::vector<std::byte> vxWriteDataStream(VX_INSTANCE& instance, const DataStreamForm& form) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    const RowSet& rows = *instance.rows.set;
    // Streams of other buffers have neither descriptions nor arguments, so a reader must know from
    // the form which buffer it gets.
    const bool isWhole = form.buffer == RowBuffer::primary;
    const bool hasArguments = isWhole && !rows.arguments.empty();

    ByteWriter to;
    writeHead(to, {version, hasArguments, static_cast<int>(columns.size()) + 1});
    if (isWhole) {
        writeDescription(to, u"", rowHeaderLength, rowHeaderType, 0);
        for (const StoredColumn& column : columns)
            writeDescription(to, instance.table->column(column.number).name, column.length,
                             static_cast<int>(column.type), column.decimalPlaces);
    }
    to.put(static_cast<std::uint32_t>(rows.count(form.buffer)));
    // Reserve memory for all rows, with a size that is estimated from the first ones. Otherwise all bytes are copied
    // whenever the buffer has to grow.
    constexpr std::size_t sample = 1000;
    std::size_t written = 0;
    for (const RowId row : rows.rows(form.buffer)) {
        // Before row 1000 is written, the bytes so far are divided by 1000, multiplied by the
        // number of rows and increased by an eighth. With 100000 bytes and 50000 rows, this
        // reserves 5625000 bytes. Fewer than 1000 rows get no reservation.
        if (++written == sample) to.bytes.reserve(to.bytes.size() / sample * rows.rows(form.buffer).size() / 8 * 9);
        if (form.hasStatus) writeStatus(to, rows, row);
        // This is the slot of the row itself, which the number of slots in the head includes. The
        // reader insists on it, and so notices if it has lost its position.
        to.put(noValue);
        for (const StoredColumn& column : columns) {
            if (isLargeObject(column.type))
                writeLargeObject(to, rows.largeObject(row, column.number), column.blocks);
            else
                writeValue(to, column.type, column.isComputed ? Value() : rows.value(row, column.number));
        }
    }
    if (hasArguments) writeArguments(to, *ownerOfRows(instance).table, rows);
    // Without std::move the bytes would be copied, because a member of a local variable is not
    // moved automatically.
    return std::move(to.bytes);
}

std::vector<StoredRowName> vxReadDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                            const DataStreamForm& form) {
    // The rows are appended to what the buffer already has. The head and the descriptions are
    // checked before the first row is added, so a stream for other columns leaves the row set as
    // it was.
    const std::vector<StoredColumn> columns = storedColumns(instance);
    RowSet& rows = *instance.rows.set;
    ByteReader from(stream);
    const Head head = readHead(from);
    mustHold(head.slots == static_cast<int>(columns.size()) + 1);
    if (form.buffer == RowBuffer::primary) {
        const DescriptionForm& described = descriptionForm(head.version, form.hasOldTexts);
        from.take(described.size);
        for (const StoredColumn& column : columns) {
            const Description found = readDescription(from, described, form.hasOldTexts);
            // A column may have been renamed since the stream was written, but its type, length
            // and decimal places must be the same. The names serve to find columns that have
            // changed places.
            mustHold(found.type == static_cast<std::uint8_t>(column.type) && found.length == column.length &&
                     found.decimalPlaces == column.decimalPlaces &&
                     !isNowElsewhere(found.name, column, columns, *instance.table));
        }
    }

    std::vector<StoredRowName> names;
    for (auto count = from.take<std::uint32_t>(); count > 0; --count) {
        const StoredStatus status = form.hasStatus ? readStatus(from) : StoredStatus{};
        mustHold(from.take<std::uint32_t>() == noValue);
        const RowId row = rows.append(form.buffer);
        for (const StoredColumn& column : columns) {
            if (isLargeObject(column.type)) {
                // Streams with old texts have one block per object, even for an ink picture.
                LargeObject object = readLargeObject(from, form.hasOldTexts ? 1 : column.blocks);
                if (!object.content.given() && !object.background.given()) continue;
                // Until another stream says otherwise, the content is taken for what the database
                // has. A new row is not in the database yet, so it gets no such copy.
                if (!status.marks.isNew) object.inDatabase = object.content;
                rows.storeLargeObject(row, column.number, std::move(object));
                // Older streams don't say which large objects have changed, so all objects of a modified row are
                // regarded as changed. A removed object can't be recognised.
                if (status.marks.modified && !form.tellsObjects) setChanged(rows, row, column.number);
                continue;
            }
            const auto size = from.take<std::uint32_t>();
            if (size == noValue) continue;
            const Value value = readValue(from, column.type, size, form.hasOldTexts);
            // The value of a computed column is read all the same, because the stream has to move
            // on to the next item.
            if (!column.isComputed) rows.store(row, column.number, value);
        }
        rows.setMarks(row, status.marks);
        if (form.hasStatus) names.push_back(status.name);
    }
    if (head.hasArguments && form.buffer == RowBuffer::primary) rows.arguments = readArguments(from, form.hasOldTexts);
    return names;
}

std::vector<std::byte> writeArguments(const VX_INSTANCE& instance) {
    ByteWriter to;
    if (!instance.rows.set->arguments.empty()) writeArguments(to, *instance.table, *instance.rows.set);
    return std::move(to.bytes);
}

// Skips the head, the descriptions and the rows, and returns the rest as a view into `stream`,
// which must outlive it. The stream has to be one of the primary buffer without a status in front
// of its rows, as neither case is distinguished here.
std::span<const std::byte> argumentsAfterRows(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                              bool hasOldTexts) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    ByteReader from(stream);
    const Head head = readHead(from);
    if (!head.hasArguments) return {};
    mustHold(head.slots == static_cast<int>(columns.size()) + 1);
    for (int slot = 0; slot < head.slots; ++slot) from.take(descriptionForm(head.version, hasOldTexts).size);
    for (auto count = from.take<std::uint32_t>(); count > 0; --count) {
        from.take<std::uint32_t>();
        // An ordinary value and a block both start with a length, so they can be skipped alike
        // without looking at the type. A column with 0 blocks still has one slot, and an ink
        // picture has two.
        for (const StoredColumn& column : columns)
            for (int blocks = hasOldTexts ? 1 : std::max(1, column.blocks); blocks > 0; --blocks)
                if (const auto size = from.take<std::uint32_t>(); size != noValue) from.take(size);
    }
    return from.take(from.left());
}

std::vector<std::byte> writeExchange(VX_INSTANCE& instance) {
    ByteWriter table;
    for (const std::uint32_t number : exchangeToStore(instance)) table.put(number);
    return std::move(table.bytes);
}

// The marks have no head and no count. readRowMarks() takes one status for each row that is
// present, so the same rows must be there in the same order.
std::vector<std::byte> writeRowMarks(const RowSet& rows) {
    ByteWriter to;
    for (const RowId row : rows.rows()) writeStatus(to, rows, row);
    return std::move(to.bytes);
}

std::vector<StoredRowName> readRowMarks(RowSet& rows, std::span<const std::byte> stream) {
    ByteReader from(stream);
    std::vector<StoredRowName> names;
    for (const RowId row : rows.rows()) {
        const StoredStatus status = readStatus(from);
        rows.setMarks(row, status.marks);
        names.push_back(status.name);
    }
    return names;
}

// For a column of whole numbers, an item without an original gives noValue, one that was null
// gives nullBefore, and one that was 5 gives the length 4 and the number. A changed large object
// also gives nullBefore, because its old content belongs in the stream of writeReplacedObjects().
std::vector<std::byte> vxWriteOriginalDataStream(VX_INSTANCE& instance, RowBuffer buffer) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    const RowSet& rows = *instance.rows.set;
    ByteWriter to;
    writeHead(to, {version, false, static_cast<int>(columns.size()) + 1});
    to.put(static_cast<std::uint32_t>(rows.count(buffer)));
    for (const RowId row : rows.rows(buffer)) {
        to.put(noValue);
        for (const StoredColumn& column : columns) {
            const auto before = rows.original(row, column.number);
            if (before && (isNull(*before) || isLargeObject(column.type)))
                to.put(nullBefore);
            else
                writeValue(to, column.type, before.value_or(Value()));
        }
    }
    writeHeldValues(to, rows, buffer, columns);
    return std::move(to.bytes);
}

void vxReadOriginalDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream, const DataStreamForm& form) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    RowSet& rows = *instance.rows.set;
    ByteReader from(stream);
    mustHold(readHead(from).slots == static_cast<int>(columns.size()) + 1);
    // Originals belong to the rows by position, so the rows must have been read already. If the
    // stream has more rows than the buffer, the surplus is left unread.
    const std::size_t stored = from.take<std::uint32_t>(), count = std::min(stored, rows.rows(form.buffer).size());
    for (std::size_t i = 0; i < count; ++i) {
        mustHold(from.take<std::uint32_t>() == noValue);
        const RowId row = rows.rows(form.buffer)[i];
        for (const StoredColumn& column : columns) {
            const auto size = from.take<std::uint32_t>();
            if (size == noValue) continue;
            const Value before = size == nullBefore ? Value() : readValue(from, column.type, size, form.hasOldTexts);
            // This stream does not contain the original of a large object. It only says that the item was changed.
            if (isLargeObject(column.type))
                setChanged(rows, row, column.number);
            else
                rows.setOriginal(row, column.number, before);
        }
    }
    // The held values start after the last stored row. If some rows were left unread, the reader
    // does not stand there, and the rest would be misread.
    if (count == stored) readHeldValues(from.take(from.left()), rows, form.buffer, columns);
}

// Each entry has a row position, a column position and a block. Entries exist just for the objects
// concerned, so there is no count and the reader goes on to the end of the stream.
std::vector<std::byte> writeReplacedObjects(VX_INSTANCE& instance, RowBuffer buffer) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    const RowSet& rows = *instance.rows.set;
    ByteWriter to;
    std::uint32_t place = 0;
    for (const RowId row : rows.rows(buffer)) {
        for (std::uint32_t column = 0; column < columns.size(); ++column) {
            const int number = columns[column].number;
            const LargeObject* object = isLargeObject(columns[column].type) ? rows.largeObject(row, number) : nullptr;
            if (!object || !object->inDatabase) continue;
            // Don't store an unchanged object here. vxWriteDataStream() stores it if the report shows its column.
            if (object->content.given() && !rows.original(row, number)) continue;
            to.put(place, column);
            writeBlock(to, *object->inDatabase);
        }
        ++place;
    }
    return std::move(to.bytes);
}

// Has to run after vxReadOriginalDataStream(), because setChanged() resets the copy from the
// database that is set here.
void readReplacedObjects(VX_INSTANCE& instance, std::span<const std::byte> stream, RowBuffer buffer) {
    const std::vector<StoredColumn> columns = storedColumns(instance);
    RowSet& rows = *instance.rows.set;
    ByteReader from(stream);
    while (from.left() > 0) {
        const auto place = from.take<std::uint32_t>(), column = from.take<std::uint32_t>();
        mustHold(column < columns.size() && isLargeObject(columns[column].type));
        const LargeBytes replaced = readBlock(from);
        if (place >= rows.rows(buffer).size()) return;  // the rows of this buffer were not read
        const RowId row = rows.rows(buffer)[place];
        // An object that was removed or is not shown may have no entry after the main stream was
        // read. It gets an empty one to hold the replaced bytes.
        if (!rows.largeObject(row, columns[column].number)) rows.storeLargeObject(row, columns[column].number, {});
        rows.setInDatabase(row, columns[column].number, replaced);
    }
}

// Reads no more than the head, so it needs no instance and no matching columns. Missing bytes
// become a status here instead of an exception.
Expected<int> dataStreamVersion(std::span<const std::byte> stream) {
    try {
        ByteReader from(stream);
        return readHead(from).version;
    } catch (const BytesMissing&) { return Status::failed; }
}

// Needs a stream of the primary buffer, because others have no descriptions. The first description
// belongs to the row itself and is skipped, so 4 slots give 3 columns.
std::vector<VX_COLUMN_DESC> describedColumns(std::span<const std::byte> stream, bool hasOldTexts) {
    ByteReader from(stream);
    const Head head = readHead(from);
    const DescriptionForm& form = descriptionForm(head.version, hasOldTexts);
    from.take(form.size);
    std::vector<VX_COLUMN_DESC> columns;
    for (int slot = 1; slot < head.slots; ++slot) {
        const Description found = readDescription(from, form, hasOldTexts);
        VX_COLUMN_DESC& column = columns.emplace_back();
        column.name = found.name;
        column.type = static_cast<ColumnType>(found.type);
        column.decimalPlaces = found.decimalPlaces;
        // The type comes from the stream and may be any byte. It is checked before the length is
        // derived from it. For types other than text, the stored length is ignored and the size of
        // the type is used.
        mustHold(found.type <= static_cast<std::uint8_t>(ColumnType::unsignedNumber));
        column.length = column.type == ColumnType::text ? longestText(found.length) : sizeOfValues(column.type);
    }
    return columns;
}
