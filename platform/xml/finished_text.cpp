/*
 * Moves text beyond a limit out of memory into a temporary file, and puts it back when the
 * document is read. keep() appends to the file and returns a mark with the byte range, joined()
 * merges the marks of neighbouring ranges, and a Reader replaces each mark by the bytes of its
 * range.
 */
#include "platform/xml/finished_text.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <utility>
#include <vector>

namespace {

constexpr char markSign = '\x01';  // no document can contain this character
constexpr std::size_t keptInMemory = 1024 * 1024, pieceSize = 64 * 1024;

struct Place {
    std::uint64_t from = 0, to = 0;
};

std::string markOf(const Place& place) {
    return markSign + std::to_string(place.from) + '-' + std::to_string(place.to) + markSign;
}

// A number that can't be read stays 0. Without a second number the range ends at 0, and insert()
// reads nothing.
Place placeIn(std::string_view text) {
    Place place;
    const char* const end = text.data() + text.size();
    const char* const at = std::from_chars(text.data(), end, place.from).ptr;
    if (at != end) std::from_chars(at + 1, end, place.to);
    return place;
}

std::optional<Place> onlyMarkIn(std::string_view text) {
    if (text.size() < 2 || text.front() != markSign || text.find(markSign, 1) != text.size() - 1) return {};
    return placeIn(text.substr(1, text.size() - 2));
}

}  // namespace

std::string FinishedText::keep(std::string text) {
    // The limit applies to the sum of all texts kept here. After a long text went to the file, a
    // shorter one can still fit.
    if (inMemory_ + text.size() <= keptInMemory) {
        inMemory_ += text.size();
        return text;
    }
    if (!file_) file_.emplace();
    // If writing fails, the document keeps the text itself. The next text is then written at the
    // same position, because size_ has not changed.
    if (!file_->isOpen() || !file_->write(size_, std::as_bytes(std::span(text)))) return text;
    const Place place{size_, size_ + text.size()};
    size_ = place.to;
    return markOf(place);
}

std::string FinishedText::joined(std::string_view mark, std::string_view next) {
    const std::optional<Place> first = onlyMarkIn(mark), second = onlyMarkIn(next);
    // Marks for 0-100 and 100-250 become one mark for 0-250.
    return first && second && first->to == second->from ? markOf({first->from, second->to}) : std::string();
}

bool FinishedText::Reader::add(std::string_view bytes) {
    while (!bytes.empty()) {
        const std::size_t sign = std::min(bytes.find(markSign), bytes.size());
        const std::string_view before = bytes.substr(0, sign);
        // Between the two signs of a mark, place_ has a value, even if it is still empty. It
        // outlasts the call, so a mark can be split between pieces.
        if (place_)
            *place_ += before;
        else if (!before.empty() && !take_(before))
            return false;
        if (sign == bytes.size()) return true;
        bytes.remove_prefix(sign + 1);
        if (!place_)
            place_.emplace();
        else if (!insert(*std::exchange(place_, {})))
            return false;
    }
    return true;
}

bool FinishedText::Reader::insert(std::string_view text) const {
    Reader inner(finished_, take_);  // a stored text can itself contain marks for other stored texts
    std::vector<char> piece(pieceSize);
    for (Place place = placeIn(text); place.from < place.to;) {
        const std::span<char> part(piece.data(), std::min<std::uint64_t>(pieceSize, place.to - place.from));
        if (!finished_.file_ || !finished_.file_->read(place.from, std::as_writable_bytes(part))) return false;
        if (!inner.add({part.data(), part.size()})) return false;
        place.from += part.size();
    }
    return true;
}
