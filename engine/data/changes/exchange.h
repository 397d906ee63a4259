// Who takes part when reports exchange their changes, and by what names they know each other's rows.
//
// Every report that exchanges changes keeps a table of the two that take part, itself first. A row is named by the one
// that made it and its number there, so the same row has one name everywhere. A report without rows takes the table and
// the names of the one whose changes it gets: it speaks for that one, and may answer in its place.
//
// Both sides may change rows at a time, and their messages cross:
//
//     there                               here
//     types Anna, sends 1      ────────>  takes 1, stores Anna
//     types a phone, sends 2   ───.  .──  sends A, which answers 1
//                                  ><
//     takes A: Anna is stored  <──'  '─>  takes 2, stores the phone
//
// Each message says which one of the other side it answers, so A says nothing of the phone. Whoever changed something
// since it last wrote its changes writes them before it takes others: what was typed has to be known apart from what
// comes.
//
// Of a row that an update stored the other one only hears that, unless it got other values behind its back: by the
// database, or by the program beside it.
//
// Messages cross each other and get lost. So each side remembers the rows as they travelled, and tells which changes it
// has heard of. What was typed since then, here or there, is typed once more on top of what the database holds by now;
// and what the other one didn't hear is told again.
#pragma once

#include "engine/data/changes/synced_rows.h"
#include "engine/model/instance.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

struct ExchangedRow {
    std::uint32_t madeBy = 0;  // place in the table
    std::uint32_t number = 0;
    auto operator<=>(const ExchangedRow&) const = default;
};

struct TakenChanges {
    std::uint32_t numbersFrom = 0;  // of the rows of the report that sent them, which tells it from others
    std::uint32_t number = 0;
};

struct RowExchange {
    std::vector<std::uint32_t> partners;  // 0: not known yet
    std::vector<TakenChanges> taken;      // the last of each

    static constexpr std::uint64_t neverWritten = ~std::uint64_t{0};
    std::uint64_t writtenAt = 0;    // RowSet::valueChanges() when changes were last written
    std::uint32_t readAt = 0;       // changesNumber() when the rows were there; others may still answer to those before
    std::uint32_t numbersFrom = 0;  // of rows made here; those of another one that this report speaks for differ
    std::unordered_map<RowId, ExchangedRow> names;  // of the others
    std::map<ExchangedRow, RowId> rows;
    SyncedRows synced;
};

// Tells the changes that a report sends from those before. Where it goes on from a stored one, so do its numbers, also
// when the rows are read again: answers to that one may still come.
std::uint32_t changesNumber(VX_INSTANCE& owner);

ExchangedRow exchangedName(const RowSet& rows, RowId row);
RowId rowOfName(const RowSet& rows, ExchangedRow name);  // 0 when there never was one
void setExchangedName(RowSet& rows, RowId row, ExchangedRow name);

// An update here was refused, or taken back. Whoever asked for it may give it up.
void noteRefusedRows(RowSet& rows);
// An update deleted the row from the database. Those who know it have to hear of that.
void noteDeletedRow(RowSet& rows, RowId row);
// The rows go for good. Those who were to store the new ones must not do so any more.
void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped);

// The table as it travels: how many take part, and for each one its id and how often rows had changed, now and when
// changes were written before. With that they count as written.
std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance);

// What another report's table means here.
struct JoinedExchange {
    std::vector<std::uint32_t> partners;
    std::vector<std::uint32_t> placeOf;     // the place here for each place there, and one behind the last
    bool takesOver = false;                 // the names of a report that it speaks for
    std::vector<std::uint32_t> askerNames;  // see askerOf; it is that one itself, which was stored, when there are any
};
// Nothing when changes of others must not come in now.
std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids);
// Who asks to have a row stored: who is told so knows his own rows again, also when he has read them anew since. Others
// may go by the same name, but their numbers differ.
inline std::uint32_t askerOf(std::uint32_t partner, std::uint32_t numbersFrom) {
    return std::max(partner + numbersFrom, std::uint32_t{1});
}
inline constexpr std::size_t maxNames = 64;  // that one has had and still knows
// By the numbers that it gives to rows: those of the other one begin below.
inline bool speaksForOther(std::uint32_t numbersFrom) { return numbersFrom >= 0x80000000; }
void takePart(VX_INSTANCE& owner, const JoinedExchange& joined);

// A report that is stored goes on later, as the same one: it knows the rows by the same names. What the places in the
// table there mean here; nothing when it can't be taken over. The counts of the first one are the number of its
// changes, or 0 when it never sent any: both, as others take a difference for changes that must be sent first. Behind
// the table stands what not every stored report has.
std::vector<std::uint32_t> exchangeToStore(VX_INSTANCE& instance);
std::vector<std::uint32_t> goOnExchanging(VX_INSTANCE& instance, std::span<const std::uint32_t> stored);
// Once its rows are there. Those that wait may have been sent, so an answer finds them as they are now.
void noteRowsBack(VX_INSTANCE& owner);
inline constexpr std::uint32_t maxPartners = 2;
