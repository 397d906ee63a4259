// The large objects in the rows: documents, and drawings with the background picture on which the user has drawn.
//
// The bytes of an object never change. An item that is edited gets a new object. So rows, copies of rows and updates
// can share them. Long objects are kept in a temporary file, so thousands of pictures need hardly any memory.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class LargeBytes {
public:
    LargeBytes() = default;  // null, which is not the same as an empty object
    explicit LargeBytes(std::span<const std::byte> bytes);

    bool given() const { return kept_ != nullptr; }
    std::size_t size() const;
    // Returns all bytes, or only the first `most`. The result is empty for null. Throws RowsUnreadable if the file
    // cannot be read.
    std::vector<std::byte> read(std::size_t most = static_cast<std::size_t>(-1)) const;
    bool holds(std::span<const std::byte> bytes) const;

    // Compares the identity, not the content: equal bytes that were stored twice are different.
    friend bool operator==(const LargeBytes&, const LargeBytes&) = default;
    const void* identity() const { return kept_.get(); }

private:
    struct Kept;
    std::shared_ptr<const Kept> kept_;
};

struct LargeObject {
    LargeBytes content, background;
    std::optional<LargeBytes> inDatabase = {};  // the content that an update expects in the database, if known
    friend bool operator==(const LargeObject& a, const LargeObject& b) {
        return a.content == b.content && a.background == b.background;
    }
};
