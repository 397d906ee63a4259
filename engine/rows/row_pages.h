// Stores the values of a row set in pages of a few rows, which are in memory or in a file.
//
// A page contains all values of the first column, then those of the second, and so on. So the values of a column are
// close together in memory, and those of a row, too. The id of a row determines its page and its slot in the page.
//
// A page in the file is loaded when one of its values is needed. If too many pages are in memory then, the one that has
// been there longest is moved to the file. Callers need not know where a page is. But a pointer to a value is valid
// only until the next call.
#pragma once

#include "engine/rows/rows.h"
#include "platform/files/temporary_file.h"
#include "platform/memory/memory_pool.h"

#include <algorithm>
#include <deque>
#include <type_traits>

// Calls the visitor with the C++ type in which values of this column type are stored. For large objects, which are
// stored elsewhere, and for unknown types it is void.
template <class Visit>
decltype(auto) withStoredType(ColumnType type, Visit&& visit) {
    switch (type) {
        case ColumnType::text:
        case ColumnType::timestamp:
            return visit.template operator()<Text>();
        case ColumnType::number:
            return visit.template operator()<double>();
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return visit.template operator()<VX_DATETIME>();
        case ColumnType::decimal:
            return visit.template operator()<VX_DECIMAL>();
        case ColumnType::real:
            return visit.template operator()<float>();
        case ColumnType::wholeNumber:
            return visit.template operator()<std::int32_t>();
        case ColumnType::unsignedNumber:
            return visit.template operator()<std::uint32_t>();
        default:
            return visit.template operator()<void>();
    }
}

class RowPages {
public:
    explicit RowPages(std::vector<ColumnType> columns);  // entry 0 is not used
    ~RowPages() { clear(); }
    RowPages(const RowPages&) = delete;
    RowPages& operator=(const RowPages&) = delete;

    int columnCount() const { return static_cast<int>(columns_.size()) - 1; }
    ColumnType type(int column) const { return columns_[column]; }
    // Adds columns, or changes the type of columns whose values are all null.
    void changeColumns(std::vector<ColumnType> columns);
    const std::vector<ColumnType>& columns() const { return columns_; }

    void addRows(RowId first, std::size_t count);  // `first` must follow the last id that was added
    void dropRow(RowId row);
    void clear();

    // Returns the value of a row, or null if it has none. `Stored` must be the type that withStoredType() passes on.
    template <class Stored>
    const Stored* find(RowId row, int column) {
        std::byte* const values = memoryOf(row) + places_[column];
        const std::size_t slot = row & slotMask_;
        const Stored* value = reinterpret_cast<const Stored*>(values) + slot;
        if constexpr (std::is_same_v<Stored, Text>)
            return value->given() ? value : nullptr;
        else
            return presenceOf(values) >> slot & 1 ? value : nullptr;
    }

    template <class Stored>
    void set(RowId row, int column, const Stored* value) {  // null removes the value
        std::byte* const values = memoryOf(row) + places_[column];
        const std::size_t slot = row & slotMask_;
        Stored& place = reinterpret_cast<Stored*>(values)[slot];
        place = value ? *value : Stored{};
        if constexpr (!std::is_same_v<Stored, Text>) {
            const std::uint64_t bit = std::uint64_t{1} << slot;
            presenceOf(values) = value ? presenceOf(values) | bit : presenceOf(values) & ~bit;
        }
        pages_[row >> slotBits_].isChanged = true;
    }

    // Sets the values of a column in consecutive rows, which must not have any yet. `valueOf` returns a value by its
    // index.
    template <class Stored, class ValueOf>
    void fill(RowId first, std::size_t count, int column, const bool* nulls, ValueOf valueOf) {
        for (std::size_t done = 0; done < count;) {
            const RowId row = first + static_cast<RowId>(done);
            const std::size_t slot = row & slotMask_, size = std::min(slotMask_ + 1 - slot, count - done);
            std::byte* const place = memoryOf(row) + places_[column];
            Stored* const values = reinterpret_cast<Stored*>(place) + slot;
            std::uint64_t present = 0;
            for (std::size_t i = 0; i < size; ++i) {
                const bool isNull = nulls[done + i];
                present |= std::uint64_t{!isNull} << i;
                if (!std::is_same_v<Stored, Text> || !isNull) values[i] = valueOf(done + i);
            }
            if constexpr (!std::is_same_v<Stored, Text>) presenceOf(place) |= present << slot;
            pages_[row >> slotBits_].isChanged = true;
            done += size;
        }
    }

    MemoryPool pool;  // memory for the values of large row sets

    void keepOnDisk(bool onDisk);
    bool isOnDisk() const { return onDisk_; }
    // Whether there is already a temporary file with values of rows. The file is created only when there are too many
    // values for the memory, so isOnDisk() can be true earlier.
    bool isInFile() const { return file_ != nullptr; }
    bool lostDisk() const { return lostDisk_; }

    // Whether most rows in this list are on another page than the row before.
    bool lieScattered(std::span<const RowId> rows) const {
        std::size_t pages = 0;
        for (std::size_t i = 1; i < rows.size(); ++i) pages += rows[i] >> slotBits_ != rows[i - 1] >> slotBits_;
        return pages > rows.size() / 2;
    }

private:
    struct Page {
        std::uint64_t place = 0;  // position in the file
        std::size_t room = 0;     // space reserved for it in the file; 0 if it has none there
        std::size_t size = 0;
        std::uint16_t rows = 0;  // number of rows that still exist
        bool isChanged = false;  // whether it has changed since it was written to the file
        bool isPooled = false;   // its memory comes from the pool
    };

    // Before the values of a column is a word with a bit for each slot. The bit is set if the slot has a value. Columns
    // of texts have no such word, because a Text can be null itself.
    static constexpr unsigned maxSlotBits = 6;
    static constexpr std::size_t presenceSize = sizeof(std::uint64_t);
    static std::uint64_t& presenceOf(std::byte* values) {
        return *reinterpret_cast<std::uint64_t*>(values - presenceSize);
    }

    std::byte* memoryOf(RowId row) {
        std::byte* memory = memory_[row >> slotBits_];
        return memory ? memory : load(row >> slotBits_);
    }

    static std::size_t sizeBefore(ColumnType type);
    void placeColumns();
    void relayout(std::vector<ColumnType> columns, unsigned slotBits);
    std::byte* newPage(std::size_t page);
    void freePage(std::size_t page);
    void freeWhenEmpty(std::size_t page);
    static void freeMemory(std::byte* memory, bool isPooled);

    std::byte* load(std::size_t page);
    void makeRoom();
    bool save(std::size_t page);

    std::vector<ColumnType> columns_;
    std::vector<std::size_t> places_;  // offset of each column's values in a page
    std::size_t pageSize_ = 0;
    // A page has room for 2^slotBits_ rows. Most row sets are small, so a new set begins with a page for 8 rows, which
    // grows to 64. Further pages are added only after that.
    unsigned slotBits_ = 3;
    RowId slotMask_ = 7;
    RowId end_ = 0;  // the id after the last row added

    std::vector<std::byte*> memory_;  // the memory of each page; null if the page is in the file or was freed
    std::vector<Page> pages_;

    std::unique_ptr<TemporaryFile> file_;  // created when the first page is moved to it
    std::uint64_t fileEnd_ = 0;
    std::deque<std::size_t> inMemory_;  // while rows are kept on disk: the pages in memory, oldest first
    bool onDisk_ = false, lostDisk_ = false;
};
