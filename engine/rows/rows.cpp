#include "engine/rows/rows.h"

#include "engine/model/column_types.h"
#include "engine/model/table.h"
#include "engine/rows/database_value.h"
#include "engine/rows/recent_texts.h"
#include "engine/rows/row_pages.h"
#include "platform/db/row_block.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <atomic>
#include <numeric>
#include <stdexcept>
#include <type_traits>

namespace {

std::vector<ColumnType> typesOf(const VX_TABLE& table) {
    std::vector<ColumnType> types;
    for (const VX_COLUMN_DESC& column : table.columns) types.push_back(column.type);
    return types;
}

template <class Stored>
constexpr bool isNumeric = std::is_arithmetic_v<Stored> || std::is_same_v<Stored, VX_DECIMAL>;

template <class Stored>
double numberOf(const Stored& stored) {
    if constexpr (std::is_same_v<Stored, VX_DECIMAL>)
        return toDouble(stored);
    else if constexpr (std::is_same_v<Stored, float>)
        return asWritten(stored);
    else
        return static_cast<double>(stored);
}

template <class Stored>
std::optional<Stored> storedNumber(double number) {
    if (number == nullNumber) return {};
    if constexpr (std::is_same_v<Stored, VX_DECIMAL>) {
        return makeDecimal(number, keepScale);
    } else if constexpr (std::is_integral_v<Stored>) {
        return static_cast<Stored>(lowInt32(number));
    } else {
        return static_cast<Stored>(number);
    }
}

// Keeps only the date or the time if the column type cannot hold both. A datetime without a time gets midnight.
std::optional<VX_DATETIME> storedDateTime(ColumnType type, VX_DATETIME value) {
    const bool hasDate = value.year != ORVEX_NO_DATE, hasTime = value.hour != ORVEX_NO_TIME;
    if (type == ColumnType::time ? !hasTime : !hasDate) return {};
    if (type == ColumnType::time) {
        value.year = ORVEX_NO_DATE;
        value.month = value.day = 0;
    } else if (type == ColumnType::date || !hasTime) {
        value.hour = type == ColumnType::date ? ORVEX_NO_TIME : 0;
        value.minute = value.second = 0;
        value.microsecond = 0;
    }
    value.reserved = 0;
    return value;
}

template <class Stored>
std::optional<Stored> storedForm(ColumnType type, const Value& value) {
    if constexpr (std::is_same_v<Stored, Text>) {
        const Text* text = std::get_if<Text>(&value);
        return text && text->given() ? std::optional(*text) : std::nullopt;
    } else if constexpr (std::is_same_v<Stored, VX_DATETIME>) {
        const VX_DATETIME* datetime = std::get_if<VX_DATETIME>(&value);
        return datetime ? storedDateTime(type, *datetime) : std::nullopt;
    } else {
        if (const double* number = std::get_if<double>(&value)) return storedNumber<Stored>(*number);
        const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value);
        if (!decimal) return {};
        if constexpr (std::is_same_v<Stored, VX_DECIMAL>)
            return *decimal;
        else
            return storedNumber<Stored>(numberOf(*decimal));
    }
}

}  // namespace

RowSet::RowSet(std::vector<ColumnType> columns) {
    columns.insert(columns.begin(), ColumnType::unknown);
    pages_ = std::make_shared<RowPages>(std::move(columns));
}
RowSet::RowSet(const VX_TABLE& table) : RowSet(typesOf(table)) {}

RowSet::RowSet(const RowSet& other, RowIds order)
    : arguments(other.arguments),
      shownBy(other.shownBy),
      pages_(other.pages_),
      buffers_{std::move(order)},
      marks_(other.marks_),
      lastId_(other.lastId_),
      originals_(other.originals_) {
    // The new set has rows of `other` in an order of its own. It gets its own range of change numbers, so that a result
    // computed from one of the two sets is never taken for a result of the other.
    static std::atomic<std::uint64_t> orders = 0;
    constexpr unsigned changesOfAll = 40;
    changes_ = other.changes() + (++orders << changesOfAll);
}
RowSet::~RowSet() { sent.reset(); }  // destroys `sent` first, because its destructor uses the rows

int RowSet::columnCount() const { return pages_->columnCount(); }
ColumnType RowSet::type(int column) const { return pages_->type(column); }
std::vector<ColumnType> RowSet::types() const {
    std::vector<ColumnType> types;
    for (int column = 1; column <= columnCount(); ++column) types.push_back(type(column));
    return types;
}

void RowSet::addColumn(ColumnType type) {
    std::vector<ColumnType> columns = pages_->columns();
    columns.push_back(type);
    pages_->changeColumns(std::move(columns));
    ++changes_;
    forgetChanges();
}

void RowSet::replaceColumn(int column, ColumnType type) {
    for (RowList& buffer : buffers_)
        for (const RowId row : buffer.all()) store(row, column, {});
    for (ItemValues* values : {&originals_, &unrounded_})
        for (auto& [row, items] : *values) std::erase_if(items, [&](const auto& item) { return item.first == column; });
    std::erase_if(largeObjects_, [&](const auto& object) { return object.first.second == column; });
    if (type != this->type(column)) {
        std::vector<ColumnType> columns = pages_->columns();
        columns[column] = type;
        pages_->changeColumns(std::move(columns));
    }
    ++changes_;
    forgetChanges();
}

std::span<const RowId> RowSet::rows(RowBuffer buffer, int first, int rowCount) const {
    return listOf(buffer).some(static_cast<std::size_t>(first), static_cast<std::size_t>(rowCount));
}

// Reading

bool RowSet::isNull(RowId row, int column) const {
    return withStoredType(type(column), [&]<class Stored>() {
        if constexpr (std::is_void_v<Stored>)
            return true;
        else
            return !pages_->find<Stored>(row, column);
    });
}

double RowSet::number(RowId row, int column) const {
    return withStoredType(type(column), [&]<class Stored>() {
        if constexpr (isNumeric<Stored>)
            if (const Stored* found = pages_->find<Stored>(row, column)) return numberOf(*found);
        return nullNumber;
    });
}

Text RowSet::text(RowId row, int column) const {
    if (!holdsTexts(type(column))) return {};
    const Text* found = pages_->find<Text>(row, column);
    return found ? *found : Text();
}

VX_DATETIME RowSet::datetime(RowId row, int column) const {
    if (!holdsDatesOrTimes(type(column))) return nullDateTime;
    const VX_DATETIME* found = pages_->find<VX_DATETIME>(row, column);
    return found ? *found : nullDateTime;
}

Value RowSet::value(RowId row, int column) const {
    return withStoredType(type(column), [&]<class Stored>() -> Value {
        if constexpr (!std::is_void_v<Stored>) {
            const Stored* found = pages_->find<Stored>(row, column);
            if (!found) return {};
            if constexpr (std::is_arithmetic_v<Stored>)
                return numberOf(*found);
            else
                return *found;
        }
        return {};
    });
}

void RowSet::read(int column, std::span<const RowId> rows, std::span<double> results) const {
    withStoredType(type(column), [&]<class Stored>() {
        if constexpr (isNumeric<Stored>) {
            for (std::size_t i = 0; i < rows.size(); ++i) {
                const Stored* found = pages_->find<Stored>(rows[i], column);
                results[i] = found ? numberOf(*found) : nullNumber;
            }
        } else {
            std::ranges::fill(results, nullNumber);
        }
    });
}

void RowSet::read(int column, std::span<const RowId> rows, std::span<Text> results) const {
    if (!holdsTexts(type(column))) std::ranges::fill(results, Text());
    for (std::size_t i = 0; i < rows.size() && holdsTexts(type(column)); ++i) {
        const Text* found = pages_->find<Text>(rows[i], column);
        results[i] = found ? *found : Text();
    }
}

void RowSet::read(int column, std::span<const RowId> rows, std::span<VX_DATETIME> results) const {
    if (!holdsDatesOrTimes(type(column))) std::ranges::fill(results, nullDateTime);
    for (std::size_t i = 0; i < rows.size() && holdsDatesOrTimes(type(column)); ++i) {
        const VX_DATETIME* found = pages_->find<VX_DATETIME>(rows[i], column);
        results[i] = found ? *found : nullDateTime;
    }
}

// Storing

void RowSet::store(RowId row, int column, const Value& value) {
    withStoredType(type(column), [&]<class Stored>() {
        if constexpr (!std::is_void_v<Stored>) {
            const std::optional<Stored> stored = storedForm<Stored>(type(column), value);
            pages_->set(row, column, stored ? &*stored : nullptr);
        }
    });
    valueChanged({row, column});
}

void RowSet::valueChanged(Item item) {
    // How many of the last changes are kept when older ones are forgotten. Enough for code that often calls
    // changedSince().
    constexpr std::ptrdiff_t remembered = 256;
    ++changes_;
    ++valueChanges_;
    if (std::ssize(lately_) == 2 * remembered) {
        const auto kept = lately_.begin() + remembered;
        latelyFrom_ = std::prev(kept)->first;
        lately_.erase(lately_.begin(), kept);
    }
    lately_.emplace_back(changes_, item);
}

std::optional<std::vector<RowSet::Item>> RowSet::changedSince(std::uint64_t changes) const {
    if (changes < latelyFrom_) return {};
    std::vector<Item> items;
    for (const auto& [count, item] : lately_)
        if (count > changes) items.push_back(item);
    return items;
}

void RowSet::forgetChanges() {
    lately_.clear();
    latelyFrom_ = changes_;
}

void RowSet::edit(RowId row, int column, const Value& value) {
    RowMarks& marks = marks_[row];
    if (!marks.isNew && !find(originals_, row, column)) originals_[row].emplace_back(column, this->value(row, column));
    marks.modified = true;
    marks.updated = false;
    store(row, column, value);
}

const Value* RowSet::find(const ItemValues& values, RowId row, int column) {
    const auto kept = values.find(row);
    if (kept == values.end()) return nullptr;
    const auto found = std::ranges::find(kept->second, column, &std::pair<int, Value>::first);
    return found == kept->second.end() ? nullptr : &found->second;
}

void RowSet::replace(ItemValues& values, RowId row, int column, std::optional<Value> value) {
    auto& kept = values[row];
    std::erase_if(kept, [&](const auto& item) { return item.first == column; });
    if (value) kept.emplace_back(column, std::move(*value));
    if (kept.empty()) values.erase(row);
}

std::optional<Value> RowSet::original(RowId row, int column) const {
    const Value* found = find(originals_, row, column);
    return found ? std::optional(*found) : std::nullopt;
}

std::optional<Value> RowSet::unrounded(RowId row, int column) const {
    const Value* found = find(unrounded_, row, column);
    return found ? std::optional(*found) : std::nullopt;
}

Value RowSet::valueBefore(RowId row, int column) const {
    const Value* found = find(originals_, row, column);
    return found ? *found : value(row, column);
}

void RowSet::setOriginal(RowId row, int column, std::optional<Value> original) {
    if (!original && find(originals_, row, column)) setUnrounded(row, column, {});
    replace(originals_, row, column, std::move(original));
    ++changes_;
}

void RowSet::dropOriginals(RowId row) {
    const auto dropped = originals_.extract(row);
    if (dropped.empty() || unrounded_.empty()) return;
    for (const auto& [column, value] : dropped.mapped()) setUnrounded(row, column, {});
}

void RowSet::setUnrounded(RowId row, int column, std::optional<Value> value) {
    if (value || !unrounded_.empty()) replace(unrounded_, row, column, std::move(value));
}

void RowSet::setMarks(RowId row, RowMarks marks) {
    marks_[row] = marks;
    ++changes_;
}

const LargeObject* RowSet::largeObject(RowId row, int column) const {
    const auto found = largeObjects_.find({row, column});
    return found == largeObjects_.end() ? nullptr : &found->second;
}

void RowSet::storeLargeObject(RowId row, int column, LargeObject object) {
    largeObjects_[{row, column}] = std::move(object);
    valueChanged({row, column});
}

void RowSet::editLargeObject(RowId row, int column, LargeObject object) {
    edit(row, column, {});
    if (const LargeObject* before = largeObject(row, column)) object.inDatabase = before->inDatabase;
    storeLargeObject(row, column, std::move(object));
}

void RowSet::setInDatabase(RowId row, int column, std::optional<LargeBytes> content) {
    const auto found = largeObjects_.find({row, column});
    if (found != largeObjects_.end()) found->second.inDatabase = std::move(content);
}

// Adding rows

void RowSet::throwIfBusy() const {
    if (isWalked()) throw RowsBusy();
}

RowId RowSet::insert(RowBuffer buffer, int position) {
    throwIfBusy();
    const RowId row = lastId_ + 1;
    pages_->addRows(row, 1);
    lastId_ = row;
    marks_.resize(row + 1);
    RowIds& rows = list(buffer);
    if (position != count(buffer)) positionsChanged();
    if (positions_.size() == row) positions_.push_back(static_cast<std::uint32_t>(position));
    rows.insert(rows.begin() + position, row);
    orderedAt_ = ++changes_;
    return row;
}

void RowSet::append(const RowBlock& rows, std::span<const int> columns) {
    throwIfBusy();
    for (int i = 0; i < rows.columnCount(); ++i) {
        const int column = columns[i];
        if (column && rows.type(i) != fetchedAs(type(column)))
            throw std::invalid_argument("rows were fetched as another type");
    }
    const RowId first = lastId_ + 1;
    pages_->addRows(first, static_cast<std::size_t>(rows.rowCount()));
    lastId_ += static_cast<RowId>(rows.rowCount());
    marks_.resize(lastId_ + 1);
    for (int i = 0; i < rows.columnCount(); ++i) {
        const int column = columns[i];
        if (column) fillColumn(first, column, rows, i);
    }
    for (const RowBlock::Unrounded& item : rows.unrounded)
        if (const int column = columns[item.column])
            setUnrounded(first + static_cast<RowId>(item.row), column, columnValue(item.value));
    RowIds& primary = list(RowBuffer::primary);
    for (RowId row = first; row <= lastId_; ++row) primary.push_back(row);
    orderedAt_ = ++changes_;
    ++valueChanges_;
}

RecentTexts* RowSet::recentTexts(int column) {
    constexpr RowId worthIt = 5000;
    if (lastId_ < worthIt || isOnDisk()) return nullptr;
    recentTexts_.resize(columnCount() + 1);
    std::unique_ptr<RecentTexts>& recent = recentTexts_[column];
    if (!recent) recent = std::make_unique<RecentTexts>();
    return recent.get();
}

void RowSet::fillColumn(RowId first, int column, const RowBlock& rows, int from) {
    const auto rowCount = static_cast<std::size_t>(rows.rowCount());
    withStoredType(type(column), [&]<class Stored>() {
        if constexpr (std::is_same_v<Stored, Text>) {
            RecentTexts* const recent = recentTexts(column);
            pages_->fill<Text>(first, rowCount, column, rows.nulls(from), [&](std::size_t row) {
                const std::u16string_view text = rows.text(from, static_cast<int>(row));
                return recent ? recent->textFor(text, pages_->pool) : Text(text, pages_->pool);
            });
        } else if constexpr (!std::is_void_v<Stored>) {
            const Stored* values = rows.values<Stored>(from);
            pages_->fill<Stored>(first, rowCount, column, rows.nulls(from),
                                 [&](std::size_t row) { return values[row]; });
        }
    });
}

DatabaseType fetchedAs(ColumnType type) {
    switch (type) {
        case ColumnType::text:
            return DatabaseType::text;
        case ColumnType::number:
            return DatabaseType::number;
        case ColumnType::datetime:
            return DatabaseType::datetime;
        case ColumnType::date:
            return DatabaseType::date;
        case ColumnType::time:
            return DatabaseType::time;
        case ColumnType::timestamp:
            return DatabaseType::timestamp;
        case ColumnType::decimal:
            return DatabaseType::decimal;
        case ColumnType::real:
            return DatabaseType::real;
        case ColumnType::wholeNumber:
            return DatabaseType::wholeNumber;
        case ColumnType::unsignedNumber:
            return DatabaseType::unsignedNumber;
        default:
            return DatabaseType::unknown;
    }
}

// Moving and removing rows

int RowSet::positionOf(RowId row, RowBuffer buffer) const {
    const RowIds& rows = list(buffer);
    const auto isAt = [&](std::uint32_t position) { return position < rows.size() && rows[position] == row; };
    if (row == 0 || row > lastId_) return -1;
    if (const int position = findNearby(row, rows); position >= 0) return position;
    notePositions();
    return isAt(positions_[row]) ? static_cast<int>(positions_[row]) : -1;
}

// Looks for a row near its old position, because rows move only a little if a few others are added or removed. If many
// rows are looked up, it is faster to note the positions of all rows once. So after some calls this function returns
// -1, and the caller then notes all positions.
int RowSet::findNearby(RowId row, const RowIds& rows) const {
    constexpr std::ptrdiff_t near = 50;
    constexpr int worthNoting = 20;
    if (!positionsAreOld_ || row >= positions_.size() || ++askedSinceOld_ > worthNoting) return -1;
    const std::ptrdiff_t before = positions_[row], count = std::ssize(rows);
    const auto first = rows.begin() + std::clamp<std::ptrdiff_t>(before - near, 0, count),
               end = rows.begin() + std::clamp<std::ptrdiff_t>(before + near, 0, count);
    const auto found = std::find(first, end, row);
    if (found == end) return -1;
    positions_[row] = static_cast<std::uint32_t>(found - rows.begin());
    return static_cast<int>(positions_[row]);
}

void RowSet::positionsChanged() {
    positionsAreOld_ = true;
    askedSinceOld_ = 0;
}

// Notes the position of each row. If rows were only appended since the last time, only these are noted. They are at the
// ends of their buffers, so the rest of each buffer need not be searched.
void RowSet::notePositions() const {
    if (std::exchange(positionsAreOld_, false)) positions_.clear();
    const auto known = static_cast<RowId>(positions_.size());
    if (known > lastId_) return;
    positions_.resize(lastId_ + 1);
    for (RowList& buffer : buffers_) {
        const RowIds& each = buffer.all();
        for (std::size_t end = each.size(); end > 0 && each[end - 1] >= known; --end)
            positions_[each[end - 1]] = static_cast<std::uint32_t>(end - 1);
    }
}

void RowSet::move(RowBuffer from, int first, int rowCount, RowBuffer to, int position) {
    throwIfBusy();
    if (from == to) {
        RowIds& rows = list(from);
        const auto begin = rows.begin() + first, end = begin + rowCount, place = rows.begin() + position;
        if (place < begin) std::rotate(place, begin, end);
        if (place > end) std::rotate(begin, end, place);
        if (!positionsAreOld_ && positions_.size() == std::size_t(lastId_) + 1) {
            for (auto each = std::min(begin, place); each < std::max(end, place); ++each)
                positions_[*each] = static_cast<std::uint32_t>(each - rows.begin());
            orderedAt_ = ++changes_;
            return;
        }
    } else {
        const std::span<const RowId> moved = rows(from, first, rowCount);
        if (to == RowBuffer::deleted) {
            for (const RowId row : moved) marks_[row].updated = false;
            ++valueChanges_;
        }
        RowIds& target = list(to);
        target.insert(target.begin() + position, moved.begin(), moved.end());
        listOf(from).erase(first, rowCount);
    }
    orderChanged();
}

void RowSet::arrange(RowBuffer buffer, RowIds order) {
    throwIfBusy();
    list(buffer) = std::move(order);
    orderChanged();
}

void RowSet::orderChanged() {
    positionsChanged();
    orderedAt_ = ++changes_;
}

void RowSet::discard(RowBuffer buffer, int first, int rowCount) {
    throwIfBusy();
    for (const RowId row : rows(buffer, first, rowCount)) {
        originals_.erase(row);
        unrounded_.erase(row);
        largeObjects_.erase(largeObjects_.lower_bound({row, 0}), largeObjects_.lower_bound({row + 1, 0}));
        pages_->dropRow(row);
    }
    listOf(buffer).erase(first, rowCount);
    orderChanged();
}

void RowSet::discardAll() {
    throwIfBusy();
    sent.reset();
    for (RowList& rows : buffers_) rows = {};
    marks_ = {};
    positions_ = {};
    originals_.clear();
    unrounded_.clear();
    largeObjects_.clear();
    recentTexts_.clear();
    exchange.reset();
    pages_->clear();
    lastId_ = 0;
    ++generation_;
    orderChanged();
    forgetChanges();
}

// No recent texts are remembered while rows are on disk, because a single text would keep a large piece of the memory
// pool in use.
void RowSet::keepOnDisk(bool onDisk) {
    recentTexts_.clear();
    pages_->keepOnDisk(onDisk);
}
bool RowSet::isOnDisk() const { return pages_->isOnDisk(); }
bool RowSet::lostDisk() const { return pages_->lostDisk(); }

std::vector<std::uint32_t> RowSet::asTheyLie(std::span<const RowId> rows) const {
    constexpr std::size_t many = 2000;
    if (rows.size() < many || !pages_->isInFile() || !pages_->lieScattered(rows)) return {};
    std::vector<std::uint32_t> places(rows.size());
    std::iota(places.begin(), places.end(), 0u);
    std::ranges::sort(places, {}, [&](std::uint32_t place) { return rows[place]; });
    return places;
}
