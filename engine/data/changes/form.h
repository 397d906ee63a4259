// The binary format of changes, on which the writer and the reader have to agree.
//
// After the header come the types of the columns, the table of reports that take part, and three sections of rows.
// Older readers stop there. Then come a fingerprint of the column names, and a list of values that the database has,
// for items whose rows contain something else. For example, the row has a value that was rounded for its column, and
// the list has the exact one. Timestamps are also in this list, because the rows are written without them. Some readers
// stop there. The last part says which changes of the other report the sender has taken, with which numbers the sender
// has identified itself so far (see askerOf()), and which content the database had for large objects.
#pragma once

#include "engine/data/changes/data_blob.h"
#include "engine/model/instance.h"
#include "engine/rows/rows.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace changes_form {

inline constexpr std::u16string_view header = u"Kovrin ChangeBlob";
struct Version {
    std::u16string_view text;
    bool isFirstForm;
};
inline constexpr Version versions[] = {
    {u"Version 10.0", false},  // this one is written
    {u"Version 9.0", false},  {u"Version 8.0", false}, {u"Version 7.5", false}, {u"Tesmark 7.0", true},
};

// The list of column types begins with an entry for the flags and numbers at the beginning of each row, as if they were
// a column, too. `headType` and `headLength` are the type and the length in this entry. Readers also accept
// `oldHeadType`.
inline constexpr std::uint32_t headType = 16, oldHeadType = 17, headLength = 4;

struct Section {
    std::u16string_view name;
    RowBuffer buffer;
};
inline constexpr Section sections[] = {
    {u"DATA", RowBuffer::primary}, {u"DELETE", RowBuffer::deleted}, {u"FILTER", RowBuffer::filtered}};

enum Flag : std::uint16_t {
    isNew = 0x8000,
    isModified = 0x4000,
    isDeleted = 0x2000,
    hasOtherKey = 0x1000,  // a key column counts as changed
    isStored = 0x0800
};
// Each row begins with its flags and four numbers:
//
// - The first two are equal: ExchangedRow::number.
// - The third identifies the report that has asked to store the row (see askerOf()). It is 0 if none has asked, or if
// the sender has stored the row or changed it itself. Some readers skip it.
// - The fourth is ExchangedRow::madeBy, the index of the report that has created the row.
//
// Then come the items. A `Part` before each value and each original value says whether there is one, and whether it is
// null. If the row is only reported as stored or gone, there are no items, but a single `storedRow`.
enum class Part : std::uint8_t { value, null, original, nullOriginal, noOriginal, storedRow };

// The content of a large object is written after its length. If there is no content, no bytes follow. The length is
// then `takenAway` if the item was changed, for example because the object was deleted. Otherwise it is `noObject`.
inline constexpr std::uint32_t noObject = 0xFFFFFFFF, takenAway = 0xFFFFFFFE, lengthOfLength = 4;

// Which large objects are sent: only those that the report shows. By column, from 0.
std::vector<bool> columnsWithObjects(VX_INSTANCE& instance);
bool travels(ColumnType type);

inline constexpr std::u16string_view columnSign = u"COLUMNS", heldValues = u"HELD", answered = u"ANSWERS",
                                     objectsBefore = u"OBJECTS";
// What the database had for a large object: the content that the sender has, no object, or other content. After
// `other`, this content is written.
enum class ObjectBefore : std::uint8_t { same, none, other };
std::uint64_t fingerprintOfNames(const VX_TABLE& table);               // of the names in their order, in lower case
void putValue(BlobWriter& blob, const Value& value, ColumnType type);  // must not be null

// A value in the database can have another type than its column, so its type comes first.
void putHeld(BlobWriter& blob, const Value& value);
Value takeHeld(BlobReader& blob);

}  // namespace changes_form

// Discards the rows in the deleted buffer that the database does not have to delete. `areStored` says which ones; its
// index is the RowId.
void discardDeleted(RowSet& rows, const std::vector<bool>& areStored);
