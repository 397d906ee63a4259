// An image is a numbered list of blocks that name each other by number.
//
// Twelve bytes stand before the blocks: "KVX", four digits of a version, the byte order of who wrote it, and how many
// blocks follow. Each block is its size and so many bytes. Nothing in a block says what it is; that follows from where
// it is named.
//
// What can be shared (texts, values, fonts) is one block for all who share it.
#pragma once

#include "platform/memory/bytes.h"
#include "platform/text/text.h"

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <map>
#include <span>
#include <type_traits>
#include <unordered_map>
#include <vector>

using BlockId = std::uint32_t;  // from 1; 0 names none

// Writing

struct VX_SERIAL_CONTEXT {
    std::vector<std::byte> bytes;
    BlockId lastId = 0;
    std::unordered_map<const void*, BlockId> known;          // by the address of what is shared
    std::map<std::vector<const void*>, BlockId> knownFonts;  // by their values: equal fonts are one

    VX_SERIAL_CONTEXT();
};

// A block that is being filled. Whatever is not set stays 0.
struct OutBlock {
    VX_SERIAL_CONTEXT* image = nullptr;
    BlockId id = 0;
    std::size_t begin = 0;  // in the image

    template <class Number>
    void set(int offset, Number value) const {
        putPlain(image->bytes, begin + static_cast<std::size_t>(offset), value);
    }
    template <class Number>
    Number get(int offset) const {
        return plainAt<Number>(image->bytes, begin + static_cast<std::size_t>(offset));
    }
};

OutBlock newBlock(VX_SERIAL_CONTEXT& image, std::size_t size);
std::uint16_t storedCount(std::size_t count);  // throws std::length_error: lists are counted in 16 bits

// The block of what several may name. Whoever comes first has to fill it.
struct SharedBlock {
    OutBlock block;
    bool isNew = false;
};
SharedBlock vxSerialRefId(VX_SERIAL_CONTEXT& image, const void* address, std::size_t size);
BlockId vxSerialCopyString(VX_SERIAL_CONTEXT& image, const Text& text);      // 0 for none
BlockId copyCharacters(VX_SERIAL_CONTEXT& image, std::u16string_view text);  // of a text that does not last

BlockId chained(std::span<const OutBlock> blocks);  // each names the next and the one before; answers the first

std::vector<std::byte> vxSerialWriteImage(VX_SERIAL_CONTEXT&& image);

// Reading

struct VX_LOADER_CONTEXT;

// A block, or none. Reading beyond its end throws BytesMissing.
struct InBlock {
    VX_LOADER_CONTEXT* image = nullptr;
    BlockId id = 0;
    std::span<const std::byte> bytes;

    explicit operator bool() const { return id != 0; }

    template <class Number>  // in the byte order of who wrote it
    Number get(int offset) const;
    template <class Number>  // as it lies there
    Number plain(int offset) const {
        mustHold(offset >= 0 && static_cast<std::size_t>(offset) + sizeof(Number) <= bytes.size());
        return plainAt<Number>(bytes, static_cast<std::size_t>(offset));
    }
    InBlock block(int offset, std::size_t minSize = 0) const;  // that is named there
    Text text(int offset) const;                               // the same, for one that holds characters
    Text characters(int offset) const;                         // from there up to their end
};

struct VX_LOADER_CONTEXT {
    std::vector<std::span<const std::byte>> blocks;
    ByteOrder order = ByteOrder::little;
    std::unordered_map<const std::byte*, Text> texts;  // by where they begin

    // Blocks may be named again and again, but a small image must not become a large report, nor a large text.
    std::size_t partsLeft = 0, charactersLeft = 0;
    void countParts(std::size_t more) { spend(partsLeft, more); }
    void countCharacters(std::size_t more) { spend(charactersLeft, more); }

private:
    static void spend(std::size_t& left, std::size_t more) {
        mustHold(more <= left);
        left -= more;
    }
};

VX_LOADER_CONTEXT loaderReadBlocks(std::span<const std::byte> image);
InBlock vxLoaderResolveRef(VX_LOADER_CONTEXT& image, BlockId id, std::size_t minSize = 0);

template <class Number>
Number InBlock::get(int offset) const {
    const Number value = inOrder(image->order, plain<Number>(offset));
    if constexpr (std::is_floating_point_v<Number>) mustHold(std::isfinite(value));
    return value;
}
