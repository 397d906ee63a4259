// Which reports exchange their changes, and the names by which they know each other's rows.
//
// Each report that exchanges changes keeps a table of the two reports that take part, beginning with itself. A row is
// named by the report that created it, and its number there. So it has the same name everywhere. A report without rows
// takes over the table and the names of the report whose changes it gets. From then on it acts for that report, and can
// answer in its place.
//
// Both reports can change rows at the same time, and their messages can cross:
//
//     there                               here
//     types Anna, sends 1      ────────>  takes 1, stores Anna
//     types a phone, sends 2   ───.  .──  sends A, which answers 1
//                                  ><
//     takes A: Anna is stored  <──'  '─>  takes 2, stores the phone
//
// Each message says which message of the other report it answers. So A says nothing about the phone. If a report was
// changed since it last wrote its changes, it has to write them before it takes others. Otherwise it could not tell
// what was typed here from what has arrived.
//
// If an update has stored a row, the other report is told only that. It also gets the values if it does not know them,
// because the database or the program here has changed them.
//
// Messages can be lost. So each report remembers rows as they were when they were sent, and says which changes of the
// other one it has received. What was typed since then, on either side, is applied again to what the database has now.
// What the other report has not received is sent again.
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
    std::uint32_t madeBy = 0;  // index in RowExchange::partners
    std::uint32_t number = 0;
    auto operator<=>(const ExchangedRow&) const = default;
};

// The last changes that were taken from a report.
struct TakenChanges {
    // RowExchange::numbersFrom of the sender, which distinguishes it from others with the same id
    std::uint32_t numbersFrom = 0;
    std::uint32_t number = 0;
};

struct RowExchange {
    std::vector<std::uint32_t> partners;  // ids of the reports; 0 if not known yet
    std::vector<TakenChanges> taken;      // the last changes that were taken from each partner

    static constexpr std::uint64_t neverWritten = ~std::uint64_t{0};
    std::uint64_t writtenAt = 0;  // RowSet::valueChanges() when changes were last written
    // changesNumber() when the exchange began. An answer to a smaller number is about the rows that this report had
    // before.
    std::uint32_t readAt = 0;
    // Added to the ids of rows that were created here, to get the numbers in their names. If this report acts for
    // another one, the rows of both are named as if one report had created them. So the two reports begin with
    // different numbers.
    std::uint32_t numbersFrom = 0;
    std::unordered_map<RowId, ExchangedRow> names;  // names of the rows that other reports have named
    std::map<ExchangedRow, RowId> rows;
    SyncedRows synced;
};

// Identifies the changes that a report sends. The numbers grow. If the report continues a stored one, it also continues
// the numbers of that one, even after the rows are retrieved again, because answers to the stored report may still
// arrive.
std::uint32_t changesNumber(VX_INSTANCE& owner);

ExchangedRow exchangedName(const RowSet& rows, RowId row);
RowId rowOfName(const RowSet& rows, ExchangedRow name);  // 0 if no row has had this name
void setExchangedName(RowSet& rows, RowId row, ExchangedRow name);

// Call it if an update here was refused or rolled back. The report that has asked to store the rows may then give up
// their changes.
void noteRefusedRows(RowSet& rows);
// Call it after an update has deleted the row in the database. Other reports that know the row have to be told.
void noteDeletedRow(RowSet& rows, RowId row);
// Call it before rows are discarded for good. Other reports are told not to store the new rows among them any more.
void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped);

// Returns the table of reports as it is sent: the number of reports, and for each one its id and two counts of changes,
// now and when changes were last written. The counts are the same, because the changes count as written from now on.
std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance);

// The table of ids that another report has sent, as this report uses it.
struct JoinedExchange {
    std::vector<std::uint32_t> partners;
    // For each index in the table of the other report, the index here. The last entry is for rows that were loaded with
    // a whole report.
    std::vector<std::uint32_t> placeOf;
    bool takesOver = false;  // whether this report uses the names of the other one, and acts for it
    // Names that this report had before it was stored and loaded again. See askerOf(). Empty for other reports.
    std::vector<std::uint32_t> askerNames;
};
// Reads the ids in the table of another report. Returns std::nullopt if changes of others cannot be taken now.
std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids);
// Returns a name for the report that asks for a row to be stored. When this report gets the name back, it recognises
// its own row, even if it has retrieved its rows again since then. Other reports can have the same id, but their row
// numbers begin elsewhere.
inline std::uint32_t askerOf(std::uint32_t partner, std::uint32_t numbersFrom) {
    return std::max(partner + numbersFrom, std::uint32_t{1});
}
inline constexpr std::size_t maxNames = 64;  // how many of its own names a report remembers
// Whether a report acts for another one. It then gives its rows higher numbers than others do.
inline bool speaksForOther(std::uint32_t numbersFrom) { return numbersFrom >= 0x80000000; }
void takePart(VX_INSTANCE& owner, const JoinedExchange& joined);

// A report can be stored, and go on exchanging changes when it is loaded again. It then has the same id, and knows the
// rows by the same names. exchangeToStore() returns the numbers that must be stored for this. goOnExchanging() takes
// them over after loading, and returns the index in RowExchange::partners for each report of the stored table. The
// result is empty if that is not possible.
//
// In the stored table, both counts of the first report are the number of its changes, or 0 if it has never sent any.
// They have to be equal, because others take a difference for changes that must be sent first. Some stored reports have
// nothing after the table.
std::vector<std::uint32_t> exchangeToStore(VX_INSTANCE& instance);
std::vector<std::uint32_t> goOnExchanging(VX_INSTANCE& instance, std::span<const std::uint32_t> stored);
// Call it after the rows of a stored report were loaded. Changes that are not saved yet may have been sent before the
// report was stored. So the state of these rows is remembered, because answers may still arrive.
void noteRowsBack(VX_INSTANCE& owner);
inline constexpr std::uint32_t maxPartners = 2;
