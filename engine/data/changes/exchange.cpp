#include "engine/data/changes/exchange.h"

#include "engine/data/changes/form.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"

#include <algorithm>
#include <random>
#include <string_view>

namespace {

// Reports may exchange changes with those of other processes, whose handles are like ours.
std::uint32_t idOf(const VX_INSTANCE& instance) {
    static const std::uint32_t ofProcess = std::random_device()();
    constexpr std::uint32_t odd = 2654435761;  // so that no two handles give the same
    return std::max(std::uint32_t{1}, ofProcess + static_cast<std::uint32_t>(instance.handle) * odd);
}

// The report whose name this one uses gives numbers to rows too, from 1 on.
std::uint32_t farAwayNumber() {
    std::random_device random;
    return std::uniform_int_distribution<std::uint32_t>(0x80000000, 0xF0000000)(random);
}

// Others may still know rows that the report had before. So that none of their numbers comes again, they begin
// elsewhere each time: multiples of this lie far apart, however many there are. The upper half is for rows made far
// away.
std::shared_ptr<RowExchange> newExchange(VX_INSTANCE& owner) {
    constexpr std::uint32_t apart = 506952113, lowerHalf = 0x7FFFFFFF;
    auto exchange = std::make_shared<RowExchange>();
    exchange->numbersFrom = retrieveState(owner).exchanges++ * apart & lowerHalf;
    return exchange;
}

bool hasRows(const RowSet& rows) {
    return rows.count(RowBuffer::primary) || rows.count(RowBuffer::deleted) || rows.count(RowBuffer::filtered);
}

}  // namespace

ValuesOfRow valuesOf(const RowSet& rows, RowId row) {
    BlobWriter blob;
    ValuesOfRow values;
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const Value value = rows.value(row, column);
        const bool travels = changes_form::travels(rows.type(column)) || rows.type(column) == ColumnType::timestamp;
        const bool isGiven = travels && !isNull(value);
        blob.put(static_cast<std::uint8_t>(isGiven));
        if (isGiven) changes_form::putValue(blob, value, rows.type(column));
        const std::optional<Value> held = rows.unrounded(row, column);
        if (held && !isNull(*held)) changes_form::putValue(blob, *held, ColumnType::number);
        if (const LargeObject* object = rows.largeObject(row, column)) values.objects.push_back(object->content);
    }
    values.hash = std::hash<std::string_view>()({reinterpret_cast<const char*>(blob.bytes.data()), blob.bytes.size()});
    return values;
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

void noteStoredRow(RowSet& rows, RowId row) {
    for (WrittenChanges& written : rows.exchange->written)
        if (written.rows->has(row)) written.stored.insert(row);
    const auto asked = rows.exchange->asked.find(row);
    if (asked != rows.exchange->asked.end()) asked->second.isStored = true;
}

void noteRefusedRows(RowSet& rows) {
    if (!rows.exchange) return;
    for (auto& [row, asked] : rows.exchange->asked) asked.isRefused = true;
}

void noteDeletedRow(RowSet& rows, RowId row) {
    if (!rows.exchange) return;
    noteStoredRow(rows, row);
    rows.exchange->gone.push_back({exchangedName(rows, row), false});
}

void noteDroppedRows(RowSet& rows, std::span<const RowId> dropped) {
    if (!rows.exchange) return;
    for (const RowId row : dropped) {
        if (!rows.marks(row).isNew || rows.exchange->known.erase(row) == 0) continue;
        rows.exchange->gone.push_back({exchangedName(rows, row), true});
        rows.exchange->writtenAt = RowExchange::neverWritten;
    }
}

void noteKnownRow(RowSet& rows, RowId row) { rows.exchange->known[row] = valuesOf(rows, row); }
bool isKnownRow(const RowSet& rows, RowId row) {
    const auto known = rows.exchange->known.find(row);
    return known != rows.exchange->known.end() && known->second == valuesOf(rows, row);
}

std::vector<std::uint32_t> vxWriteChangeSyncTable(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    RowSet& rows = *owner.rows.set;
    if (!rows.exchange) {
        rows.exchange = newExchange(owner);
        rows.exchange->partners = {idOf(owner)};
    }
    RowExchange& exchange = *rows.exchange;
    exchange.taken.resize(exchange.partners.size());
    exchange.writtenAt = rows.valueChanges();
    const auto count = static_cast<std::uint32_t>(exchange.writtenAt);
    std::vector<std::uint32_t> table = {static_cast<std::uint32_t>(exchange.partners.size())};
    for (const std::uint32_t partner : exchange.partners) table.insert(table.end(), {partner, count, count});
    return table;
}

std::optional<JoinedExchange> vxReadChangeSyncTable(VX_INSTANCE& instance, std::span<const std::uint32_t> ids) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const RowSet& rows = *owner.rows.set;
    if (ids.empty() || ids.size() > mostPartners) return {};
    if (rows.exchange && rows.exchange->writtenAt != rows.valueChanges()) return {};

    JoinedExchange joined{rows.exchange ? std::make_shared<RowExchange>(*rows.exchange) : newExchange(owner), {}};
    const bool takesOver = !rows.exchange && !hasRows(rows);
    if (takesOver) joined.exchange->numbersFrom = farAwayNumber();
    std::vector<std::uint32_t>& partners = joined.exchange->partners;
    if (!rows.exchange && !takesOver) partners = {idOf(owner)};
    partners.resize(std::max(partners.size(), ids.size()));
    for (const std::uint32_t id : ids) {
        auto place = std::ranges::find(partners, id);
        if (place == partners.end()) place = std::ranges::find(partners, 0U);
        if (place == partners.end() && partners.size() == mostPartners) return {};
        if (place == partners.end()) place = partners.insert(partners.end(), id);
        *place = id;
        joined.placeOf.push_back(static_cast<std::uint32_t>(place - partners.begin()));
    }
    // Rows that came with a whole report name the place behind the only one.
    joined.placeOf.push_back(takesOver ? static_cast<std::uint32_t>(ids.size()) : 0);
    return joined;
}
