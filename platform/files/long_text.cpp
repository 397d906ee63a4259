#include "platform/files/long_text.h"

#include <span>
#include <utility>

void LongText::add(std::u16string& gathered) {
    // Write the text to the file as soon as it has this many characters. If the pieces were much larger, the program
    // would have to request new memory from the system whenever it encodes a piece.
    constexpr std::size_t much = 1 << 15;
    if (gathered.size() < much || isFull_) return;
    if (!file_) file_.emplace();
    const auto bytes = std::as_bytes(std::span(gathered));
    if (!file_->isOpen() || !file_->write(end_, bytes)) {
        isFull_ = true;
        return;
    }
    end_ += bytes.size();
    parts_.push_back(gathered.size());
    gathered.clear();
}

void LongText::addLast(std::u16string& gathered) { last_ = std::exchange(gathered, {}); }

bool LongText::read(const std::function<bool(std::u16string_view part)>& take) const {
    std::u16string part;
    std::uint64_t place = 0;
    for (const std::size_t size : parts_) {
        part.resize(size);
        const auto bytes = std::as_writable_bytes(std::span(part));
        if (!file_->read(place, bytes) || !take(part)) return false;
        place += bytes.size();
    }
    return take(last_);
}
