#include "engine/data/changes/exchange.h"

#include "engine/data/data.h"
#include "engine/data/database/state.h"

#include <algorithm>
#include <random>

namespace {

// Other processes have reports with the same handles, and reports can exchange changes with them. So ids also depend on
// the process.
std::uint32_t idOf(VX_INSTANCE& instance) {
    if (const std::uint32_t before = retrieveState(instance).exchangesAs) return before;
    static const std::uint32_t ofProcess = std::random_device()();
    // An odd factor, so that different handles have different ids even if the product is too large for 32 bits.
    constexpr std::uint32_t odd = 2654435761;
    return std::max(std::uint32_t{1}, ofProcess + static_cast<std::uint32_t>(instance.handle) * odd);
}

// Returns the number that is added to the RowId of each row that this report creates. The sum is the number in the
// row's name (ExchangedRow). Normally 0 is added. But other reports may still know rows that this report had earlier.
// And if this report has taken over the id of another one, both reports create rows under this id. In these cases the
// numbers begin at a random number, so that hardly any name can be used twice.
std::uint32_t firstNumber(VX_INSTANCE& owner, bool isOfOther) {
    if (retrieveState(owner).askerNames.empty() && !isOfOther) return 0;
    std::random_device random;
    const std::uint32_t from = isOfOther ? 0x80000000 : 0x10000000;
    return std::uniform_int_distribution(from, from + 0x60000000)(random);
}

bool hasRows(const RowSet& rows) {
    return rows.count(RowBuffer::primary) || rows.count(RowBuffer::deleted) || rows.count(RowBuffer::filtered);
}

}  // namespace

std::uint32_t changesNumber(VX_INSTANCE& owner) {
    return static_cast<std::uint32_t>(owner.rows.set->changes()) + retrieveState(owner).changesBefore;
}

ExchangedRow exchangedName(const RowSet& rows, RowId row) {
    if (!rows.exchange) return {0, row};
    const auto named = rows.exchange->names.find(row);
    return named == rows.exchange->names.end() ? ExchangedRow{0, rows.exchange->numbersFrom + row} : named->second;
}

RowId rowOfName(const RowSet& rows, ExchangedRow name) {
    if (rows.exchange) {
        const auto named = rows.exchange->rows.find(name);
        if (named != rows.exchange->rows.end()) return named->second;
    }
    const RowId row = name.number - (rows.exchange ? rows.exchange->numbersFrom : 0);
    const bool isMadeHere = name.madeBy == 0 && row >= 1 && row <= rows.lastId();
    return isMadeHere && exchangedName(rows, row) == name ? row : 0;
}

void setExchangedName(RowSet& rows, RowId row, ExchangedRow name) {
    rows.exchange->names[row] = name;
    rows.exchange->rows[name] = row;
}

void noteRefusedRows(RowSet& rows) {
    if (!rows.exchange) return;
    for (auto& [row, synced] : rows.exchange->synced.all) synced.isRefused = synced.isAsked;
}

void noteDeletedRow(RowSet& rows, RowId row) {
    if (!rows.exchange) return;
    SyncedRow& known = rows.exchange->synced.all[row];
    known.isGone = known.mustTell = true;
}

void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped) {
    if (!rows.exchange) return;
    for (const RowId row : dropped) {
        const auto known = rows.exchange->synced.all.find(row);
        if (!rows.marks(row).isNew || known == rows.exchange->synced.all.end()) continue;
        // Skip rows that the database has. They can still be marked as new, because the program can keep the marks of
        // rows after an update has stored them.
        if (!known->second.states.empty() && known->second.states.back().isStored) continue;
        known->second.isGone = known->second.wasNew = known->second.mustTell = true;
        rows.exchange->writtenAt = RowExchange::neverWritten;
    }
}

std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    RowSet& rows = *owner.rows.set;
    if (!rows.exchange) takePart(owner, {.partners = {idOf(owner)}});
    RowExchange& exchange = *rows.exchange;
    exchange.writtenAt = rows.valueChanges();
    const auto count = static_cast<std::uint32_t>(exchange.writtenAt);
    std::vector<std::uint32_t> table = {static_cast<std::uint32_t>(exchange.partners.size())};
    for (const std::uint32_t partner : exchange.partners) table.insert(table.end(), {partner, count, count});
    return table;
}

std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const RowSet& rows = *owner.rows.set;
    if (ids.empty() || ids.size() > maxPartners) return {};
    if (rows.exchange && rows.exchange->writtenAt != rows.valueChanges()) return {};

    JoinedExchange joined{.takesOver = !rows.exchange && !hasRows(rows)};
    std::vector<std::uint32_t>& partners = joined.partners;
    if (rows.exchange)
        partners = rows.exchange->partners;
    else if (!joined.takesOver)
        partners = {idOf(owner)};
    partners.resize(std::max(partners.size(), ids.size()));
    for (const std::uint32_t id : ids) {
        auto place = std::ranges::find(partners, id);
        if (place == partners.end()) place = std::ranges::find(partners, 0U);
        if (place == partners.end() && partners.size() == maxPartners) return {};
        if (place == partners.end()) place = partners.insert(partners.end(), id);
        *place = id;
        joined.placeOf.push_back(static_cast<std::uint32_t>(place - partners.begin()));
    }
    // The sender may have loaded rows from a stored report. For such rows, `madeBy` can also be the index after the
    // last entry in the sender's table, so `placeOf` has one more entry.
    joined.placeOf.push_back(joined.takesOver ? static_cast<std::uint32_t>(ids.size()) : 0);
    return joined;
}

void takePart(VX_INSTANCE& owner, const JoinedExchange& joined) {
    RowSet& rows = *owner.rows.set;
    if (!rows.exchange) {
        RetrieveState& state = retrieveState(owner);
        rows.exchange = std::make_shared<RowExchange>();
        rows.exchange->numbersFrom = firstNumber(owner, joined.takesOver);
        if (!joined.takesOver) rows.exchange->readAt = changesNumber(owner);
        if (!joined.askerNames.empty()) state.exchangesAs = joined.partners[0];
        state.askerNames.insert(state.askerNames.end(), joined.askerNames.begin(), joined.askerNames.end());
        state.askerNames.push_back(askerOf(joined.partners[0], rows.exchange->numbersFrom));
        if (state.askerNames.size() > maxNames)
            state.askerNames.erase(state.askerNames.begin(), state.askerNames.end() - maxNames);
    }
    rows.exchange->partners = joined.partners;
    rows.exchange->taken.resize(joined.partners.size());
    rows.exchange->synced.fit(rows);
}

// The result of exchangeToStore() begins with the number of reports. For each report, its id and two counts of changes
// follow. The first report is the one that is stored, and its counts begin at this index.
constexpr std::size_t countsOfFirst = 2;

std::vector<std::uint32_t> exchangeToStore(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    std::vector<std::uint32_t> numbers = vxWriteChangeSyncTable(owner);
    const std::uint32_t number = retrieveState(owner).hasSentChanges ? changesNumber(owner) : 0;
    numbers[countsOfFirst] = numbers[countsOfFirst + 1] = number;
    for (const TakenChanges& taken : owner.rows.set->exchange->taken)
        numbers.insert(numbers.end(), {taken.numbersFrom, taken.number});
    const std::vector<std::uint32_t>& names = retrieveState(owner).askerNames;
    numbers.insert(numbers.end(), names.begin(), names.end());
    return numbers;
}

std::vector<std::uint32_t> goOnExchanging(VX_INSTANCE& instance, std::span<const std::uint32_t> stored) {
    constexpr std::size_t idAndCounts = 3, whoseAndNumber = 2;
    const std::size_t count = stored.empty() ? 0 : stored[0];
    if (count == 0 || count > maxPartners || stored.size() <= count * idAndCounts) return {};
    std::vector<std::uint32_t> ids;
    for (std::size_t i = 0; i < count; ++i) ids.push_back(stored[1 + i * idAndCounts]);
    auto joined = vxReadChangeSyncTable(instance, ids);
    if (!joined) return {};
    const std::span<const std::uint32_t> rest = stored.subspan(1 + count * idAndCounts);
    const bool isWhole = rest.size() > count * whoseAndNumber;
    if (isWhole) joined->askerNames.assign(rest.begin() + count * whoseAndNumber, rest.end());
    if (!isWhole) joined->askerNames = {askerOf(ids[0], 0)};
    takePart(instance, *joined);
    const std::uint32_t now = changesNumber(instance), before = stored[countsOfFirst];
    if (now < before) retrieveState(instance).changesBefore += before - now;
    if (before > 0) retrieveState(instance).hasSentChanges = true;
    for (std::size_t i = 0; isWhole && i < count; ++i)
        instance.rows.set->exchange->taken[joined->placeOf[i]] = {rest[i * whoseAndNumber],
                                                                  rest[i * whoseAndNumber + 1]};
    joined->placeOf.resize(count);
    return std::move(joined->placeOf);
}

void noteRowsBack(VX_INSTANCE& owner) {
    RowSet& rows = *owner.rows.set;
    if (!rows.exchange) return;
    // Loading rows is not a change that has to be sent. So this report can take changes of others without sending its
    // own first.
    rows.exchange->writtenAt = rows.valueChanges();
    rows.exchange->loadedAt = changesNumber(owner);
    if (!retrieveState(owner).hasSentChanges) return;
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::deleted, RowBuffer::filtered}) {
        for (const RowId row : rows.rows(buffer)) {
            const RowVersion state = {&rows, row, buffer};
            if (state.isWaiting() && !rows.marks(row).updated) rows.exchange->synced.write(state, changesNumber(owner));
        }
    }
}
