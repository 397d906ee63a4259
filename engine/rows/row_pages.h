// Where the values of a row set lie: pages of a few rows, in memory or in a file.
//
// A page holds the values of one column after those of another, so that walking a column and reading a whole row both
// stay close together in memory. The id of a row leads to its page and to a slot in it. A page that lies in the file is
// read when one of its values is needed, and the one that has been in memory longest makes room; everything above works
// the same in both cases. So a pointer to a value holds only until the next call.
#pragma once

#include "engine/rows/rows.h"
#include "platform/files/temporary_file.h"
#include "platform/memory/memory_pool.h"

#include <algorithm>
#include <deque>
#include <type_traits>

// Calls the visitor for the type that values of such a column are stored as; void for large objects, which lie
// elsewhere.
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
    // More columns, or others in place of those whose values are all null.
    void changeColumns(std::vector<ColumnType> columns);
    const std::vector<ColumnType>& columns() const { return columns_; }

    void addRows(RowId first, std::size_t count);  // their ids follow those that were added before
    void dropRow(RowId row);
    void clear();

    // The value of a row, or null. Stored is the type of withStoredType().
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
    void set(RowId row, int column, const Stored* value) {  // null takes the value away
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

    // Values of rows that follow each other, for which none were set yet. `valueOf` gives one by its number.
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

    MemoryPool pool;  // for values that arrive in large numbers

    void keepOnDisk(bool onDisk);
    bool isOnDisk() const { return onDisk_; }
    bool isInFile() const { return file_ != nullptr; }  // at least some of it
    bool lostDisk() const { return lostDisk_; }

    // Whether the rows need a page each, more or less.
    bool lieScattered(std::span<const RowId> rows) const {
        std::size_t pages = 0;
        for (std::size_t i = 1; i < rows.size(); ++i) pages += rows[i] >> slotBits_ != rows[i - 1] >> slotBits_;
        return pages > rows.size() / 2;
    }

private:
    struct Page {
        std::uint64_t place = 0;  // in the file
        std::size_t room = 0;     // there; none when it was never written
        std::size_t size = 0;
        std::uint16_t rows = 0;  // that live
        bool isChanged = false;  // since it was written
        bool isPooled = false;   // its memory
    };

    // Before the values of a column stands a word with a bit for each slot that has one. Texts need none.
    static constexpr unsigned mostSlotBits = 6;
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
    std::vector<std::size_t> places_;  // of each column's values within a page
    std::size_t pageSize_ = 0;
    unsigned slotBits_ = 3;  // grow while there is one page, because most row sets are small
    RowId slotMask_ = 7;
    RowId end_ = 0;  // behind the last row added

    std::vector<std::byte*> memory_;  // null: in the file
    std::vector<Page> pages_;

    std::unique_ptr<TemporaryFile> file_;  // made for the first page that has to go there
    std::uint64_t fileEnd_ = 0;
    std::deque<std::size_t> inMemory_;  // while rows are kept on disk: the pages that are not, oldest first
    bool onDisk_ = false, lostDisk_ = false;
};
