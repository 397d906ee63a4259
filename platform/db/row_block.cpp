/*
 * Fills blocks of rows that are stored column by column, and reads single values from them.
 * start() prepares the arrays for the given types and copyRows() takes over a range of another
 * block. Columns of text hold only positions in the shared TextMemory, so these stay valid when
 * grow() moves that memory, while pointers and views into it do not.
 */
#include "platform/db/row_block.h"

#include "platform/db/db.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int usualRows = 1000;

// The width must match the C++ type with which the column is written and read, because rows are
// found by multiplying it.
std::size_t widthOf(DatabaseType type) {
    switch (type) {
        case DatabaseType::number:
            return sizeof(double);
        case DatabaseType::decimal:
            return sizeof(VX_DECIMAL);
        case DatabaseType::date:
        case DatabaseType::time:
        case DatabaseType::datetime:
            return sizeof(VX_DATETIME);
        default:
            return 4;  // offsets of texts, and numbers of 32 bits
    }
}

}  // namespace

void TextMemory::grow(std::size_t units) {
    constexpr std::size_t least = 64 * 1024;
    // Growing by half keeps repeated copying rare: with 65536 units in use, a request for 102 more
    // gives 98304.
    const std::size_t wanted = std::max({least, capacity_ + capacity_ / 2, size_ + units});
    // Positions are stored as TextOffset, so the memory must not become larger than that type can
    // count. The old memory is still intact when this throws.
    if (wanted > std::numeric_limits<TextOffset>::max())
        throw DatabaseError(foundHere, u"The texts of one row are too long.");
    auto larger = std::make_unique_for_overwrite<char16_t[]>(wanted);
    if (size_) std::memcpy(larger.get(), units_.get(), size_ * sizeof(char16_t));
    units_ = std::move(larger);
    capacity_ = wanted;
}

void RowBlock::startToKeep(const std::vector<DatabaseType>& types) {
    start(types, usualRows);
    // This has to follow start(), which sets the usual size.
    fullTextSize_ = keptTextSize;
}

// Clamps the limit to 1 to 1000 rows and empties the block. The arrays are reused if the types are
// the same and enough rows are allocated. Old null flags then remain, so a driver must call set()
// or setNull() for every cell.
void RowBlock::start(const std::vector<DatabaseType>& types, int limit) {
    const int capacity = std::clamp(limit, 1, usualRows);
    const auto rows = static_cast<std::size_t>(capacity);
    const auto fits = [&](const Column& column, DatabaseType type) { return column.type == type; };
    if (capacity > allocated_ || !std::equal(columns_.begin(), columns_.end(), types.begin(), types.end(), fits)) {
        columns_ = std::vector<Column>(types.size());
        for (std::size_t i = 0; i < types.size(); ++i) {
            columns_[i].type = types[i];
            columns_[i].nulls = std::make_unique<bool[]>(rows);
            columns_[i].values = std::make_unique<std::byte[]>(rows * widthOf(types[i]));
        }
        allocated_ = capacity;
    }
    texts_.clear();
    unrounded.clear();
    fullTextSize_ = usualTextSize;
    rowCount_ = 0;
    capacity_ = capacity;
}

void RowBlock::copyRows(const RowBlock& from, int first, int count) {
    std::vector<DatabaseType> types;
    for (const Column& column : from.columns_) types.push_back(column.type);
    start(types, count);
    // Rows are renumbered for the new block: with `first` 200 and `count` 50, row 230 becomes row
    // 30.
    for (const Unrounded& item : from.unrounded)
        if (item.row >= first && item.row - first < count)
            unrounded.push_back({item.column, item.row - first, item.value});
    for (; rowCount_ < count && first < from.rowCount_; ++first, rowEnded()) {
        for (int i = 0; i < columnCount(); ++i) {
            Column& to = column(i);
            const std::size_t width = widthOf(to.type);
            if (from.isNull(i, first)) {
                to.setNull(rowCount_);
            } else if (holdsText(to.type)) {
                // The position is only valid in the memory of `from`, so the text itself is copied
                // and gets a new one.
                const std::u16string_view text = from.text(i, first);
                std::copy(text.begin(), text.end(), texts_.begin(text.size()));
                to.set(rowCount_, texts_.end(text.size()));
            } else {
                std::memcpy(to.values.get() + width * static_cast<std::size_t>(rowCount_),
                            from.values<std::byte>(i) + width * static_cast<std::size_t>(first), width);
                to.nulls[rowCount_] = false;
            }
        }
    }
}

DatabaseValue RowBlock::value(int column, int row) const {
    // Nulls come first, because the bytes behind a null are undefined and could be taken for the
    // position of a text.
    if (isNull(column, row)) return {};
    switch (type(column)) {
        case DatabaseType::number:
            return values<double>(column)[row];
        case DatabaseType::real:
            return double{values<float>(column)[row]};
        case DatabaseType::wholeNumber:
            return double(values<std::int32_t>(column)[row]);
        case DatabaseType::unsignedNumber:
            return double(values<std::uint32_t>(column)[row]);
        case DatabaseType::decimal:
            return values<VX_DECIMAL>(column)[row];
        case DatabaseType::date:
        case DatabaseType::time:
        case DatabaseType::datetime:
            return values<VX_DATETIME>(column)[row];
        default:
            return Text(text(column, row));
    }
}
