#include "engine/rows/row_pages.h"

#include "engine/model/column_types.h"
#include "platform/memory/bytes.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

namespace {

// How many pages stay in memory while rows are kept on disk. A page has up to 64 rows, so these are 65536 rows at most.
constexpr std::size_t maxInMemory = 1024;

std::size_t widthOf(ColumnType type) {
    return withStoredType(type, []<class Stored>() -> std::size_t {
        if constexpr (std::is_void_v<Stored>)
            return 0;
        else
            return sizeof(Stored);
    });
}

// These functions write a text to the file with the pages that are not in memory, and read it back. The file contains
// the length of the text + 1, or 0 for null, and then the characters.
void putText(ByteWriter& to, const Text& text) {
    to.put(static_cast<std::uint32_t>(text.given() ? text.size() + 1 : 0));
    to.put(text.view());
}
Text takeText(ByteReader& from, std::u16string& characters, MemoryPool& pool) {
    const auto length = from.take<std::uint32_t>();
    if (length == 0) return {};
    characters.resize(length - 1);
    std::ranges::copy(from.take(characters.size() * sizeof(char16_t)),
                      std::as_writable_bytes(std::span(characters)).begin());
    return Text(characters, pool);
}

}  // namespace

RowPages::RowPages(std::vector<ColumnType> columns) : columns_(std::move(columns)) { placeColumns(); }

std::size_t RowPages::sizeBefore(ColumnType type) { return widthOf(type) && !holdsTexts(type) ? presenceSize : 0; }

void RowPages::placeColumns() {
    const std::size_t slots = slotMask_ + 1;
    places_.resize(columns_.size());
    pageSize_ = 0;
    for (std::size_t i = 1; i < columns_.size(); ++i) {
        places_[i] = pageSize_ + sizeBefore(columns_[i]);
        pageSize_ = places_[i] + widthOf(columns_[i]) * slots;
    }
    pageSize_ = std::max<std::size_t>(pageSize_, 1);
}

// Returns memory for a page. All its bytes are zero, which means that all values are null.
std::byte* RowPages::newPage(std::size_t page) {
    void* memory = pool.take(pageSize_);
    pages_[page].isPooled = memory;
    if (!memory) memory = std::calloc(1, pageSize_);
    if (!memory) throw std::bad_alloc();
    return memory_[page] = static_cast<std::byte*>(memory);
}

void RowPages::freePage(std::size_t page) {
    std::byte* const memory = std::exchange(memory_[page], nullptr);
    if (!memory) return;
    for (std::size_t i = 1; i < columns_.size(); ++i) {
        if (holdsTexts(columns_[i])) Text::destroy({reinterpret_cast<Text*>(memory + places_[i]), slotMask_ + 1});
    }
    freeMemory(memory, pages_[page].isPooled);
}

void RowPages::freeMemory(std::byte* memory, bool isPooled) {
    if (isPooled)
        MemoryPool::giveBack(memory);
    else
        std::free(memory);
}

void RowPages::addRows(RowId first, std::size_t count) {
    end_ = first + static_cast<RowId>(count);
    while (slotBits_ < maxSlotBits && end_ > slotMask_ + 1) relayout(columns_, slotBits_ + 1);
    while (memory_.size() <= (end_ - 1) >> slotBits_) {
        pages_.emplace_back();
        memory_.push_back(nullptr);
        newPage(memory_.size() - 1);
        if (isOnDisk()) {
            inMemory_.push_back(memory_.size() - 1);
            makeRoom();
        }
    }
    for (RowId row = first; row != end_; ++row) ++pages_[row >> slotBits_].rows;
    const std::size_t before = (first - 1) >> slotBits_;
    if (before != first >> slotBits_) freeWhenEmpty(before);
}

void RowPages::freeWhenEmpty(std::size_t page) {
    if (pages_[page].rows) return;
    freePage(page);
    std::erase(inMemory_, page);
}

void RowPages::dropRow(RowId row) {
    const std::size_t page = row >> slotBits_;
    for (std::size_t i = 1; i < columns_.size() && memory_[page]; ++i) {
        if (holdsTexts(columns_[i])) set<Text>(row, static_cast<int>(i), nullptr);
    }
    --pages_[page].rows;
    if (page != (end_ - 1) >> slotBits_) freeWhenEmpty(page);  // the last page may still be needed for new rows
}

void RowPages::changeColumns(std::vector<ColumnType> columns) {
    const bool onDisk = isOnDisk();
    keepOnDisk(false);
    relayout(std::move(columns), slotBits_);
    keepOnDisk(onDisk);
}

// Moves the values by copying their bytes. This works for texts, too, because the old ones are not destroyed.
void RowPages::relayout(std::vector<ColumnType> columns, unsigned slotBits) {
    const std::vector<std::size_t> oldPlaces = places_;
    const std::size_t oldSlots = slotMask_ + 1;
    const std::vector<ColumnType> oldColumns = std::exchange(columns_, std::move(columns));
    slotBits_ = slotBits;
    slotMask_ = (RowId{1} << slotBits) - 1;
    placeColumns();
    for (std::size_t page = 0; page < pages_.size(); ++page) {
        std::byte* const memory = memory_[page];
        if (!memory) continue;
        const bool wasPooled = pages_[page].isPooled;
        std::byte* const larger = newPage(page);
        for (std::size_t i = 1; i < oldPlaces.size(); ++i) {
            if (columns_[i] != oldColumns[i]) continue;
            const std::size_t before = sizeBefore(columns_[i]);
            std::memcpy(larger + places_[i] - before, memory + oldPlaces[i] - before,
                        before + widthOf(columns_[i]) * oldSlots);
        }
        freeMemory(memory, wasPooled);
    }
}

void RowPages::clear() {
    for (std::size_t page = 0; page < pages_.size(); ++page) freePage(page);
    memory_.clear();
    pages_.clear();
    inMemory_.clear();
    end_ = 0;
    pool.startAgain();
    file_.reset();
    fileEnd_ = 0;
}

void RowPages::keepOnDisk(bool onDisk) {
    if (onDisk == onDisk_ && !lostDisk_) return;
    inMemory_.clear();
    onDisk_ = false;
    lostDisk_ = file_ != nullptr;  // stays true if load() throws
    for (std::size_t page = 0; page < pages_.size(); ++page) {
        if (!memory_[page] && pages_[page].rows) load(page);
        pages_[page].room = 0;
    }
    file_.reset();
    lostDisk_ = false;
    if (!onDisk) return;

    onDisk_ = true;
    for (std::size_t page = 0; page < pages_.size(); ++page) {
        if (memory_[page]) inMemory_.push_back(page);
    }
    makeRoom();
}

std::byte* RowPages::load(std::size_t page) {
    std::vector<std::byte> bytes(pages_[page].size);
    if (!file_ || !file_->read(pages_[page].place, bytes)) throw RowsUnreadable();
    std::byte* const memory = newPage(page);
    ByteReader from(bytes);
    std::u16string characters;
    for (std::size_t i = 1; i < columns_.size(); ++i) {
        if (holdsTexts(columns_[i])) {
            auto* values = reinterpret_cast<Text*>(memory + places_[i]);
            for (std::size_t slot = 0; slot <= slotMask_; ++slot) values[slot] = takeText(from, characters, pool);
        } else {
            const std::size_t before = sizeBefore(columns_[i]);
            std::ranges::copy(from.take(before + widthOf(columns_[i]) * (slotMask_ + 1)), memory + places_[i] - before);
        }
    }
    if (onDisk_) {
        inMemory_.push_back(page);
        makeRoom();
    }
    return memory;
}

// Moves the oldest pages to the file if there are too many in memory. If this fails, all pages in memory stay there
// from then on. Pages that are in the file already are still read from it.
void RowPages::makeRoom() {
    while (inMemory_.size() > maxInMemory) {
        const std::size_t page = inMemory_.front();
        if (!save(page)) {
            onDisk_ = false;
            lostDisk_ = true;
            inMemory_.clear();
            return;
        }
        inMemory_.pop_front();
        freePage(page);
    }
}

bool RowPages::save(std::size_t number) {
    Page& page = pages_[number];
    if (page.room && !page.isChanged) return true;

    ByteWriter to;
    const std::byte* memory = memory_[number];
    for (std::size_t i = 1; i < columns_.size(); ++i) {
        if (holdsTexts(columns_[i])) {
            const auto* values = reinterpret_cast<const Text*>(memory + places_[i]);
            for (std::size_t slot = 0; slot <= slotMask_; ++slot) putText(to, values[slot]);
        } else {
            const std::size_t before = sizeBefore(columns_[i]);
            to.put(std::span(memory + places_[i] - before, before + widthOf(columns_[i]) * (slotMask_ + 1)));
        }
    }
    const std::size_t size = to.bytes.size();
    if (!file_) {
        file_ = std::make_unique<TemporaryFile>();
        fileEnd_ = 0;
    }
    if (size > page.room) {  // leaves room to grow, so that a page that is edited often can stay at its position
        page.place = fileEnd_;
        page.room = size + size / 8;
        fileEnd_ += page.room;
    }
    page.size = size;
    page.isChanged = false;
    return file_->isOpen() && file_->write(page.place, to.bytes);
}
