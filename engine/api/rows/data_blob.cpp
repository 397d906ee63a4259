// The functions with which programs write and read data blobs (orvex/data_blob.h). The format of the values is
// explained in engine/data/changes/data_blob.h.
#include "orvex/data_blob.h"

#include "engine/data/changes/data_blob.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <new>

namespace {

// Builds byte blobs for programs and reads them back through two function tables. The vxBlobPut
// functions bring a value into its stored form, ask roomFor for the place at the blob's write
// position, copy the bytes there and move the position on. Reading goes through a cursor, which
// has its own position and shares the byte vector with the blob. While a cursor shares that
// vector, roomFor copies it before a write, so later puts do not change what the cursor reads.
// Blobs and cursors are counted by reference and deleted when the count reaches zero.
constexpr std::uint32_t done = 0;
constexpr std::size_t headSize = 10, reservedAt = 8, flagsAt = 9;
// A new blob starts with these ten bytes, so its first value lands at index 10. Index 9 holds 1,
// the bit that isWide tests.
constexpr std::array<std::uint8_t, headSize> head = {0, 10, 'M', 'I', 'B', 'L', 'O', 'B', 0, 1};
constexpr std::byte wide{1};
static_assert(head[reservedAt] == 0);

using Bytes = std::vector<std::byte>;

struct BlobObject : VX_IMI_BLOB {
    std::shared_ptr<Bytes> bytes;  // shared with cursors until the next write
    // Index of the next write. The vector reaches at least this far, because roomFor grows it
    // before the position moves on.
    std::size_t position = headSize;
    bool isRaw = false;
    // The first reference belongs to the caller who receives the new object.
    std::atomic<std::uint32_t> references = 1;
};
struct CursorObject : VX_IMI_BLOB_ITER {
    std::shared_ptr<const Bytes> bytes;
    // Must not exceed the size of the vector: left() subtracts unsigned numbers and would wrap.
    // Reads may bring it exactly to the end, while Skip and Seek refuse to.
    std::size_t position = 0;
    std::vector<Text> texts;  // the texts that were returned to the program; they exist as long as the cursor
    std::uint32_t references = 1;

    std::size_t left() const { return bytes->size() - position; }
    std::span<const std::byte> rest() const { return std::span(*bytes).subspan(position); }
};
BlobObject& objectOf(VX_IMI_BLOB* blob) { return *static_cast<BlobObject*>(blob); }
CursorObject& objectOf(VX_IMI_BLOB_ITER* cursor) { return *static_cast<CursorObject*>(cursor); }

template <class Object>
std::uint32_t query(Object*, const VX_GUID*, void** answer) {
    // The answer is cleared even though the query fails, so the program does not go on with an old
    // pointer.
    if (answer) *answer = nullptr;
    return VX_BLOB_E_NO_INTERFACE;
}
template <class Object>
std::uint32_t addReference(Object* object) {
    return ++objectOf(object).references;
}
template <class Object>
std::uint32_t release(Object* object) {
    // Deletes through the derived type, so that the shared bytes and a cursor's texts are released
    // as well.
    if (--objectOf(object).references == 0) delete &objectOf(object);
    return 0;
}

// A blob too short to have a byte at index 9 counts as wide. Otherwise only the lowest bit of that
// byte decides, and the other bits are ignored.
bool isWide(const Bytes& bytes) { return bytes.size() <= flagsAt || (bytes[flagsAt] & wide) == wide; }

// Reading

std::uint32_t seek(VX_IMI_BLOB_ITER* cursor, std::uint32_t position) {
    CursorObject& object = objectOf(cursor);
    // The end itself is no valid target: with 14 bytes, 13 is accepted and 14 is not. A refused
    // call leaves the position as it was.
    if (position >= object.bytes->size()) return VX_BLOB_E_END;
    object.position = position;
    return done;
}

// Reads a value of a known size. If that fails, the cursor does not move.
template <std::size_t size, class Value, class Read>
std::uint32_t take(VX_IMI_BLOB_ITER* cursor, Value* value, Read read) {
    // The reader works on its own view of the remaining bytes, and the cursor moves by the fixed
    // size only after the value is stored. A failed read therefore changes neither the cursor nor
    // the program's value.
    CursorObject& object = objectOf(cursor);
    if (!value) return VX_STG_INVALID_POINTER;
    if (object.left() < size) return VX_BLOB_E_END;
    try {
        BlobReader values(object.rest());
        *value = read(values);
    } catch (const BytesMissing&) { return VX_BLOB_E_DAMAGED; }
    object.position += size;
    return done;
}

std::uint32_t getCharacter(VX_IMI_BLOB_ITER* cursor, char16_t* value) {
    // Characters and strings are stored in two-byte units, so a blob without the wide bit is
    // refused before a byte is read.
    if (!isWide(*objectOf(cursor).bytes)) return VX_BLOB_E_NOT_WIDE;
    return take<2>(cursor, value, [](BlobReader& from) { return char16_t{from.shortNumber()}; });
}

std::uint32_t getString(VX_IMI_BLOB_ITER* cursor, const char16_t** value) {
    CursorObject& object = objectOf(cursor);
    if (!value) return VX_STG_INVALID_POINTER;
    *value = nullptr;
    if (!isWide(*object.bytes)) return VX_BLOB_E_NOT_WIDE;
    if (object.left() < 4) return VX_BLOB_E_END;
    // The count is read through a temporary reader, so the cursor still stands before it when a
    // later check fails.
    const std::uint32_t count = BlobReader(object.rest()).longNumber();
    constexpr std::uint32_t noText = 0xFFFFFFFF;
    // The count is in characters, and the size includes the count itself: 3 characters take 4 + 2
    // * 3 = 10 bytes. The count 0xFFFFFFFF stands for no text and takes just 4 bytes. The call
    // then succeeds with a null pointer.
    const std::size_t size = 4 + (count == noText ? 0 : std::size_t{2} * count);
    if (object.left() < size) return VX_BLOB_E_END;
    try {
        const Text text = BlobReader(object.rest()).text();
        // The pointer must come from the copy kept in the cursor, because the local text is gone
        // when the function returns.
        if (text.given()) *value = object.texts.emplace_back(text).c_str();
    } catch (const BytesMissing&) { return VX_BLOB_E_DAMAGED; }
    object.position += size;
    return done;
}

std::uint32_t getBytes(VX_IMI_BLOB_ITER* cursor, const void** bytes, std::uint32_t size) {
    CursorObject& object = objectOf(cursor);
    if (!bytes) return VX_STG_INVALID_POINTER;
    // Hands out a pointer into the shared vector instead of a copy. The cursor's share keeps that
    // vector alive, so the pointer must not be used after the cursor is released.
    if (object.left() < size) return VX_BLOB_E_END;
    *bytes = object.rest().data();
    object.position += size;
    return done;
}

std::uint32_t getBlock(VX_IMI_BLOB_ITER* cursor, const void** bytes, std::uint32_t* size) {
    CursorObject& object = objectOf(cursor);
    if (!bytes || !size) return VX_STG_INVALID_POINTER;
    if (object.left() < 4) return VX_BLOB_E_END;
    const std::uint32_t count = BlobReader(object.rest()).longNumber();
    // Subtracts from what is left instead of adding to the count, so a huge count cannot wrap
    // around and pass. The check before it guarantees that at least 4 bytes are left.
    if (object.left() - 4 < count) return VX_BLOB_E_END;
    // From here nothing can fail: the pointer is not null and the bytes are known to be there. So
    // the cursor cannot stop between the count and its block.
    object.position += 4;
    *size = count;
    return getBytes(cursor, bytes, count);
}

constexpr VX_IMI_BLOB_ITER_TABLE cursorTable = {
    .QueryInterface = query<VX_IMI_BLOB_ITER>,
    .AddRef = addReference<VX_IMI_BLOB_ITER>,
    .Release = release<VX_IMI_BLOB_ITER>,
    .Length = [](VX_IMI_BLOB_ITER* cursor) { return static_cast<std::uint32_t>(objectOf(cursor).bytes->size()); },
    .Rewind = [](VX_IMI_BLOB_ITER* cursor) { return seek(cursor, headSize); },
    .Place = [](VX_IMI_BLOB_ITER* cursor) -> const void* { return objectOf(cursor).rest().data(); },
    .Skip = [](VX_IMI_BLOB_ITER* cursor, std::uint32_t size) -> std::uint32_t {
        CursorObject& object = objectOf(cursor);
        // Skipping exactly to the end is refused: with 4 bytes left, 3 can be skipped and 4
        // cannot. Seek has the same limit.
        if (size >= object.left()) return VX_BLOB_E_END;
        object.position += size;
        return done;
    },
    .Seek = seek,
    .Position = [](VX_IMI_BLOB_ITER* cursor) { return static_cast<std::uint32_t>(objectOf(cursor).position); },
    .GetCharacter = getCharacter,
    .GetString = getString,
    .GetByte = [](VX_IMI_BLOB_ITER* cursor,
                  std::uint8_t* value) { return take<1>(cursor, value, [](BlobReader& from) { return from.byte(); }); },
    .GetBool =
        [](VX_IMI_BLOB_ITER* cursor, int* value) {
            // Only the byte 1 reads as true. This matches vxBlobPutBool, which stores 1 for any
            // value other than 0.
            return take<1>(cursor, value, [](BlobReader& from) { return int{from.byte() == 1}; });
        },
    .GetShort =
        [](VX_IMI_BLOB_ITER* cursor, std::uint16_t* value) {
            return take<2>(cursor, value, [](BlobReader& from) { return from.shortNumber(); });
        },
    .GetLong =
        [](VX_IMI_BLOB_ITER* cursor, std::uint32_t* value) {
            return take<4>(cursor, value, [](BlobReader& from) { return from.longNumber(); });
        },
    .GetNumber = [](VX_IMI_BLOB_ITER* cursor,
                    double* value) { return take<8>(cursor, value, [](BlobReader& from) { return from.number(); }); },
    .GetDecimal =
        [](VX_IMI_BLOB_ITER* cursor, VX_DECIMAL* value) {
            return take<14>(cursor, value, [](BlobReader& from) { return from.decimal(); });
        },
    .GetBlock = getBlock,
    .GetBytes = getBytes,
    .GetDateTime =
        [](VX_IMI_BLOB_ITER* cursor, VX_DATETIME* value) {
            return take<11>(cursor, value, [](BlobReader& from) { return from.datetime(); });
        },
};

VX_IMI_BLOB_ITER* readFrom(VX_IMI_BLOB* blob, std::size_t position) {
    auto* const cursor = new (std::nothrow) CursorObject;
    if (!cursor) return nullptr;
    cursor->table = &cursorTable;
    // Sharing the vector raises its use count, which is what makes the next roomFor copy it.
    cursor->bytes = objectOf(blob).bytes;
    // Keeps the cursor's position within the vector, as left() and rest() require.
    cursor->position = std::min(position, cursor->bytes->size());
    return cursor;
}

// Writing

std::byte* roomFor(BlobObject& blob, std::size_t size) {
    // Cursors hold the old vector, so the blob goes on with a copy of its own. Without this,
    // growing the vector could move bytes to which a program still has pointers from a cursor.
    if (blob.bytes.use_count() > 1) blob.bytes = std::make_shared<Bytes>(*blob.bytes);
    // Only grows, and new bytes are zero. With 10 bytes and position 10, asking for 4 gives 14
    // bytes; the same request at position 0 changes nothing. Growing may move the vector, so
    // pointers from an earlier Room call must not be kept.
    if (blob.bytes->size() < blob.position + size) blob.bytes->resize(blob.position + size);
    return blob.bytes->data() + blob.position;
}

constexpr VX_IMI_BLOB_TABLE blobTable = {
    .QueryInterface = query<VX_IMI_BLOB>,
    .AddRef = addReference<VX_IMI_BLOB>,
    .Release = release<VX_IMI_BLOB>,
    .Length = [](VX_IMI_BLOB* blob) { return static_cast<std::uint32_t>(objectOf(blob).bytes->size()); },
    .ReadAll = [](VX_IMI_BLOB* blob) { return readFrom(blob, 0); },
    .Reset =
        [](VX_IMI_BLOB* blob, std::uint32_t room) {
            // The position must be set first, because roomFor measures the room from it. The
            // vector is not shortened, so Length does not fall.
            objectOf(blob).position = headSize;
            roomFor(objectOf(blob), room);
        },
    .Rewind = [](VX_IMI_BLOB* blob) { objectOf(blob).position = headSize; },
    .SetRaw =
        [](VX_IMI_BLOB* blob) {
            objectOf(blob).isRaw = true;
            // Writing starts at index 0, so the program's own bytes replace the head.
            objectOf(blob).position = 0;
        },
    .IsRaw = [](VX_IMI_BLOB* blob) { return int{objectOf(blob).isRaw}; },
    .Room = [](VX_IMI_BLOB* blob, std::uint32_t size) -> void* { return roomFor(objectOf(blob), size); },
    .Advance = [](VX_IMI_BLOB* blob, std::uint32_t size) -> std::uint32_t {
        // Completes a Room call, which gives the place but does not move the position. Making room
        // again keeps the position within the vector even if Room was not called or was asked for
        // less.
        roomFor(objectOf(blob), size);
        objectOf(blob).position += size;
        return done;
    },
    .ReadValues = [](VX_IMI_BLOB* blob) { return readFrom(blob, headSize); },
    .IsWide = [](VX_IMI_BLOB* blob) { return int{isWide(*objectOf(blob).bytes)}; },
};

// The address of the table identifies objects made by vxNewDataBlob. The put functions need this
// before they cast to BlobObject.
bool isBlob(const VX_IMI_BLOB* blob) { return blob && blob->table == &blobTable; }

std::uint32_t putBytes(VX_IMI_BLOB* blob, std::span<const std::byte> bytes) {
    if (!isBlob(blob)) return 0;
    BlobObject& object = objectOf(blob);
    std::ranges::copy(bytes, roomFor(object, bytes.size()));
    object.position += bytes.size();
    // The result is the position after the write, so one byte put into a new blob gives 11. A
    // pointer that is not a blob gives 0.
    return static_cast<std::uint32_t>(object.position);
}
template <class Value>
std::uint32_t putValue(VX_IMI_BLOB* blob, const Value& value) {
    BlobWriter values;
    values.put(value);
    return putBytes(blob, values.bytes);
}

template <class Value>
std::uint32_t putGiven(VX_IMI_BLOB* blob, const Value* value) {
    // A null pointer writes nothing but still returns the current position, which is 10 for a new
    // blob.
    return value ? putValue(blob, *value) : putBytes(blob, {});
}

std::span<const std::byte> bytesAt(const void* bytes, std::uint32_t size) {
    // A null pointer makes the size count as 0, so nothing is read through it.
    return {static_cast<const std::byte*>(bytes), bytes ? size : 0};
}

}  // namespace

VX_IMI_BLOB* vxNewDataBlob() {
    auto* const blob = new (std::nothrow) BlobObject;
    if (!blob) return nullptr;
    blob->table = &blobTable;
    const auto bytes = std::as_bytes(std::span(head));
    blob->bytes = std::make_shared<Bytes>(bytes.begin(), bytes.end());
    return blob;
}

std::uint32_t vxBlobPutByte(VX_IMI_BLOB* blob, std::uint8_t value) { return putValue(blob, value); }
// The conversion to one byte also selects the stored form. An int passed on as it is would not be
// written as a byte.
std::uint32_t vxBlobPutBool(VX_IMI_BLOB* blob, int value) { return putValue(blob, std::uint8_t{value != 0}); }
std::uint32_t vxBlobPutShort(VX_IMI_BLOB* blob, std::uint16_t value) { return putValue(blob, value); }
std::uint32_t vxBlobPutLong(VX_IMI_BLOB* blob, std::uint32_t value) { return putValue(blob, value); }
std::uint32_t vxBlobPutNumber(VX_IMI_BLOB* blob, double value) { return putValue(blob, value); }
std::uint32_t vxBlobPutString(VX_IMI_BLOB* blob, const char16_t* value) {
    return putValue(blob, value ? Text(value) : Text());
}
std::uint32_t vxBlobPutDecimal(VX_IMI_BLOB* blob, const VX_DECIMAL* value) { return putGiven(blob, value); }
std::uint32_t vxBlobPutDateTime(VX_IMI_BLOB* blob, const VX_DATETIME* value) { return putGiven(blob, value); }
std::uint32_t vxBlobPutBlock(VX_IMI_BLOB* blob, const void* bytes, std::uint32_t size) {
    const auto block = bytesAt(bytes, size);
    // The length is taken from the checked span, not from the parameter, so a null pointer gives a
    // block of length 0. Three bytes put into a new blob take 4 + 3 bytes and return 17. getBlock
    // reads the two parts in the same order.
    vxBlobPutLong(blob, static_cast<std::uint32_t>(block.size()));
    return putBytes(blob, block);
}
std::uint32_t vxBlobPutBytes(VX_IMI_BLOB* blob, const void* bytes, std::uint32_t size) {
    return putBytes(blob, bytesAt(bytes, size));
}
