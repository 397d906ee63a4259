// What a column of large objects holds in a row: a document, or a drawing with the picture below it.
//
// Nobody changes the bytes: an item that changes gets others. So rows, copies of rows and updates share them. Long ones
// lie in a file without a name, and thousands of pictures need no memory.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class LargeBytes {
public:
    LargeBytes() = default;  // none, which is not the same as an empty object
    explicit LargeBytes(std::span<const std::byte> bytes);

    bool given() const { return kept_ != nullptr; }
    std::size_t size() const;
    // All, or the first ones. Throws RowsUnreadable when the file fails; none are empty.
    std::vector<std::byte> read(std::size_t most = static_cast<std::size_t>(-1)) const;
    bool holds(std::span<const std::byte> bytes) const;

    // The same bytes and no copy of them
    friend bool operator==(const LargeBytes&, const LargeBytes&) = default;
    const void* identity() const { return kept_.get(); }

private:
    struct Kept;
    std::shared_ptr<const Kept> kept_;
};

struct LargeObject {
    LargeBytes content, background;
    std::optional<LargeBytes> inDatabase = {};  // what that held when it was read; nothing when nobody knows
    friend bool operator==(const LargeObject& a, const LargeObject& b) {
        return a.content == b.content && a.background == b.background;
    }
};
