// The form in which changes travel: what the writer and the reader must agree on.
//
// Behind the header stand the types of the columns, the table of those who take part, and three sections of rows. Older
// readers stop there. Behind them stand a sign of the names of the columns, and what the database holds in place of
// values that are rounded for their columns; timestamps too, as they have no place among the others. Some readers stop
// there. The rest tells which changes these answer, the names that their sender has had, and what the database held in
// place of each large object.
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
    {u"Version 10.0", false},  // written
    {u"Version 9.0", false},  {u"Version 8.0", false}, {u"Version 7.5", false}, {u"Tesmark 7.0", true},
};

// The head of a row is described like a column before the first one.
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
    hasOtherKey = 0x1000,  // than in the database
    isStored = 0x0800
};
// Behind the flags stand four numbers: the row's twice, who asked for it (see askerOf; 0 for what was changed here),
// and who made it. Some readers pass over the third one.
enum class Part : std::uint8_t { value, null, original, nullOriginal, noOriginal, storedRow };

// Where there is no object the length tells whether it was taken away or never there. No bytes follow either.
inline constexpr std::uint32_t noObject = 0xFFFFFFFF, takenAway = 0xFFFFFFFE, lengthOfLength = 4;

// Large objects travel when something shows them: by column, from 0.
std::vector<bool> columnsWithObjects(VX_INSTANCE& instance);
bool travels(ColumnType type);

inline constexpr std::u16string_view columnSign = u"COLUMNS", heldValues = u"HELD", answered = u"ANSWERS",
                                     objectsBefore = u"OBJECTS";
enum class ObjectBefore : std::uint8_t { same, none, other };  // its bytes follow
std::uint64_t fingerprintOfNames(const VX_TABLE& table);       // with others, or in another order, it is another one
void putValue(BlobWriter& blob, const Value& value, ColumnType type);  // not null

// What the database holds need not be of its column's type, so its own stands before it.
void putHeld(BlobWriter& blob, const Value& value);
Value takeHeld(BlobReader& blob);

}  // namespace changes_form

// Of the rows that wait for their DELETE, those that need none any more.
void discardDeleted(RowSet& rows, const std::vector<bool>& areStored);
