// Which reports exchange their changes, and the names by which they know each other's rows.
//
// Each report that exchanges changes has an id. It keeps a table with the ids of the reports that take part, at most
// two, beginning with its own. A row is named by the report that created it, and its number there. So it has the same
// name everywhere. A report that has no rows yet when it gets changes takes over the table of the sender. It then has
// the same id as the sender and the same names for rows, and can answer in place of the sender.
//
// Both reports can change rows at the same time, and their messages can cross:
//
//     there                               here
//     types Anna, sends 1      ────────>  takes 1, stores Anna
//     types a phone, sends 2   ───.  .──  sends A, which answers 1
//                                  ><
//     takes A: Anna is stored  <──'  '─>  takes 2, stores the phone
//
// Each message says which message of the other report it answers. So A says nothing about the phone. A report that
// takes part in an exchange has to write its own changes before it takes others (see RowExchange::writtenAt). Otherwise
// its own changes could be lost.
//
// If an update has stored a row, the next message says so. It contains the values of the row only if the other report
// may not know them, for example because the database or the program has changed them.
//
// Messages can be lost. So each report remembers rows as they were when they were sent, and each message says which
// changes of the other report have arrived. What was typed in either report since the remembered state is applied again
// to the values that the database has now. Changes are sent again with each message, until the report knows that they
// are saved.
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
    // The report that has created the row, as an index in RowExchange::partners. Some rows of stored reports have an
    // index beyond the end.
    std::uint32_t madeBy = 0;
    std::uint32_t number = 0;
    auto operator<=>(const ExchangedRow&) const = default;
};

// The latest changes that this report has taken from another one.
struct TakenChanges {
    // RowExchange::numbersFrom of the sender. Several reports can have the same id, because one can take over the id of
    // another. This number distinguishes them.
    std::uint32_t numbersFrom = 0;
    std::uint32_t number = 0;
};

struct RowExchange {
    std::vector<std::uint32_t> partners;  // ids of the reports; 0 if not known yet
    std::vector<TakenChanges> taken;      // the last changes that were taken from each partner

    static constexpr std::uint64_t neverWritten = ~std::uint64_t{0};
    // If this number differs from RowSet::valueChanges(), this report has to write its changes before it can take
    // changes of other reports.
    std::uint64_t writtenAt = 0;
    // changesNumber() of this report when it began to exchange its present rows, or 0 if it has taken over the id of
    // another report. If the last changes that another report has received from this one have a lower number, that
    // report only knows rows that this one had earlier. See IncomingChanges::answers.
    std::uint32_t readAt = 0;
    // If the present rows were loaded from a stored report, and this report continues its exchange: changesNumber()
    // after loading them. Otherwise 0.
    std::uint32_t loadedAt = 0;
    // The name of a row (ExchangedRow) contains the sum of this number and the RowId, unless the row is in `names`. If
    // this report has taken over the id of another one, both reports create rows under the same id. `numbersFrom` is
    // then a random number, so that their rows hardly ever get the same name.
    std::uint32_t numbersFrom = 0;
    std::unordered_map<RowId, ExchangedRow> names;  // names of the rows that other reports have named
    std::map<ExchangedRow, RowId> rows;
    SyncedRows synced;
};

// Returns the number that identifies the changes of this report when they are sent. It grows when rows change. A report
// that was stored and loaded again goes on from its old number. Otherwise it could mistake late answers to its earlier
// changes for answers to new ones.
std::uint32_t changesNumber(VX_INSTANCE& owner);

ExchangedRow exchangedName(const RowSet& rows, RowId row);
RowId rowOfName(const RowSet& rows, ExchangedRow name);  // 0 for an unknown name
void setExchangedName(RowSet& rows, RowId row, ExchangedRow name);

// Call it if an update of this report was refused or rolled back. The update may have contained changes of rows that
// another report has asked this one to store. If the next message of the other report no longer contains these rows,
// this report undoes the changes, except in rows that were edited here in the meantime.
void noteRefusedRows(RowSet& rows);
// Call it after an update has deleted the row in the database. If another report knows the row, it is notified with the
// next changes that are sent to it.
void noteDeletedRow(RowSet& rows, RowId row);
// Call it before rows are discarded for good. If some of them are new and another report has them, too, the next
// changes that are sent to it say that these rows must not be stored any more.
void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped);

// Returns the table of reports as it is sent: the number of reports, and for each one its id and two counts of changes,
// which are equal here. After this call, the present changes count as written, so that this report can take changes of
// other reports.
std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance);

// How a report takes part in an exchange.
struct JoinedExchange {
    std::vector<std::uint32_t> partners;
    // For each report in the table that was sent or stored, the index of the same report in `partners`. One more entry
    // at the end is for rows whose ExchangedRow::madeBy is the index after the last one of the table.
    std::vector<std::uint32_t> placeOf;
    bool takesOver = false;  // whether this report takes over the id of the other one, and its names for rows
    // The numbers with which this report has identified itself (see askerOf()) before it was stored and loaded again.
    // Empty if it was not loaded from a stored report.
    std::vector<std::uint32_t> askerNames;
};
// Finds out how this report takes part in an exchange. `ids` are the ids of the reports that take part, from a table
// that was sent or stored. Returns std::nullopt if this report cannot take changes of these reports now.
std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids);
// Returns the number by which a report identifies itself when it asks another one to store rows. The other report sends
// this number back with each of these rows until it changes or stores the row. So the first report recognises its own
// rows, even if it has retrieved its rows again since then. The id of the report (`partner`) is not enough, because
// another report can have taken it over. `numbersFrom` distinguishes the two.
inline std::uint32_t askerOf(std::uint32_t partner, std::uint32_t numbersFrom) {
    return std::max(partner + numbersFrom, std::uint32_t{1});
}
// A report remembers at most this many of the numbers with which it has identified itself (see askerOf()).
inline constexpr std::size_t maxNames = 64;
// Whether a report has taken over the id of another one. The numbers of its rows then begin at 0x80000000 or higher.
inline bool speaksForOther(std::uint32_t numbersFrom) { return numbersFrom >= 0x80000000; }
void takePart(VX_INSTANCE& owner, const JoinedExchange& joined);

// A report can be stored, and go on exchanging changes when it is loaded again. It then has the same id, and knows the
// rows by the same names. exchangeToStore() returns the numbers that must be stored for this. Call goOnExchanging()
// with them before the stored rows are loaded. It returns the index in RowExchange::partners for each report of the
// stored table. The result is empty if the exchange cannot go on.
//
// The stored numbers begin with a table like that of vxWriteChangeSyncTable(): for each report that takes part, its id
// and two equal counts of changes. The first report is the stored one. Its counts are changesNumber(), or 0 if it has
// never sent changes. If the two counts were different, some readers of the table would conclude that the report must
// send its changes first.
//
// After the table come the last changes that were taken from each report, and the numbers with which the stored report
// has identified itself (see askerOf()). Some stored reports do not have this part.
std::vector<std::uint32_t> exchangeToStore(VX_INSTANCE& instance);
std::vector<std::uint32_t> goOnExchanging(VX_INSTANCE& instance, std::span<const std::uint32_t> stored);
// Call it after the rows of a stored report were loaded. Before it was stored, the report may have sent changes that
// are not saved yet, and another report may still answer them. So this function remembers the present state of the rows
// with such changes. If an answer arrives, the changes in it are compared with this state.
void noteRowsBack(VX_INSTANCE& owner);
inline constexpr std::uint32_t maxPartners = 2;
