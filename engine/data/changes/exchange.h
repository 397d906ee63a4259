// Who takes part when reports exchange their changes, and by what names they know each other's rows.
//
// Every report that exchanges changes keeps a table of the two that take part, itself first. A row is named by the one
// that made it and its number there, so the same row has one name everywhere. A report without rows takes the table and
// the names of the one whose changes it gets: it speaks for that one, and may answer in its place.
//
// Only one side may change rows at a time. The table counts: whoever changed something since it last wrote its changes
// takes none from others.
//
// Of a row that an update stored the other one only hears that, unless it got other values behind its back: by the
// database, or by the program beside it.
//
// Messages cross each other and get lost. So each side remembers the rows as they travelled, and tells which changes it
// answers. Whoever went on with a row meanwhile does so again on top of the answer; and what was stored here and comes
// once more, because the answer never arrived, is not stored twice.
#pragma once

#include "engine/data/changes/travelled_rows.h"
#include "engine/model/instance.h"
#include "engine/rows/large_object.h"
#include "engine/rows/rows.h"

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct ExchangedRow {
    std::uint32_t madeBy = 0;  // place in the table
    std::uint32_t number = 0;
    auto operator<=>(const ExchangedRow&) const = default;
};

// Values of a row, for comparison.
struct ValuesOfRow {
    std::size_t hash = 0;
    std::vector<LargeBytes> objects;
    bool operator==(const ValuesOfRow&) const = default;
};

struct GoneRow {
    ExchangedRow name;
    bool wasNew = false;  // and never stored, as far as is known here
};

// A row that another report wants to be stored here.
struct AskedRow {
    std::uint32_t by = 0;  // place in the table
    bool isStored = false;
    bool isRefused = false;               // by an update here, since it came
    std::optional<ValuesOfRow> asItCame;  // nothing where something was typed here before
};

struct WrittenChanges {
    std::uint32_t number;
    std::shared_ptr<const TravelledRows> rows;
    std::unordered_set<RowId> stored;  // by an update here, since then
};

struct RowExchange {
    std::vector<std::uint32_t> partners;  // 0: not known yet
    std::vector<std::uint32_t> taken;     // the number of the last changes of each, which the next ones answer
    std::size_t lastTaken = 0;            // a hash of the last that came: new reports give the same numbers again
    std::vector<WrittenChanges> written;  // the last few
    std::unordered_map<RowId, AskedRow> asked;
    std::shared_ptr<TravelledRows> asAsked;  // as those came the last time

    static constexpr std::uint64_t neverWritten = ~std::uint64_t{0};
    std::uint64_t writtenAt = 0;    // RowSet::valueChanges() when changes were last written
    std::uint32_t numbersFrom = 0;  // of rows made here; those of another one that this report speaks for differ
    std::unordered_map<RowId, ExchangedRow> names;  // of the others
    std::map<ExchangedRow, RowId> rows;
    std::vector<GoneRow> gone;                     // that the others may have, since changes were last written
    std::unordered_map<RowId, ValuesOfRow> known;  // what the others have in rows that wait for an update
};

ValuesOfRow valuesOf(const RowSet& rows, RowId row);

ExchangedRow exchangedName(const RowSet& rows, RowId row);
RowId rowOfName(const RowSet& rows, ExchangedRow name);  // 0 when there never was one
void setExchangedName(RowSet& rows, RowId row, ExchangedRow name);

// An update sent what was asked for, or it was refused or taken back.
void noteStoredRow(RowSet& rows, RowId row);
void noteRefusedRows(RowSet& rows);

// An update deleted the row from the database. Those who know it have to hear of that.
void noteDeletedRow(RowSet& rows, RowId row);
// The rows go for good. Those who were to store the new ones must not do so any more.
void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped);

void noteKnownRow(RowSet& rows, RowId row);  // the others have it now as it is here
bool isKnownRow(const RowSet& rows, RowId row);

// The table as it travels: how many take part, and for each one its id and how often rows had changed, now and when
// changes were written before. With that they count as written.
std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance);

// What another report's table means here.
struct JoinedExchange {
    std::shared_ptr<RowExchange> exchange;  // for the rows of this report, when the changes are really taken
    std::vector<std::uint32_t> placeOf;     // the place here for each place there, and one behind the last
};
// Nothing when changes of others must not come in now.
std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids);
inline constexpr std::uint32_t mostPartners = 2;
