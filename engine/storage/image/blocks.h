// The image of a report: the compiled report as bytes. It is a numbered list of blocks, which refer to each other by
// number.
//
// An image begins with twelve bytes: "KVX", four digits of a version, the byte order, and the number of blocks. Each
// block consists of its size and this many bytes. The first block is the report. What any other block contains depends
// on where its number is used. An appendix can follow as the last block, to which no other block refers
// (ReportWriter::writeAppendix()).
//
// If several objects share a text, value or font, it has only one block.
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

using BlockId = std::uint32_t;  // from 1; 0 for none

// Writing

struct VX_SERIAL_CONTEXT {
    std::vector<std::byte> bytes;
    BlockId lastId = 0;
    std::unordered_map<const void*, BlockId> known;  // by the address of what is stored in the block
    // The key consists of the addresses of all attribute values of a font, such as its face and its height. Fonts that
    // share all these values also share a block.
    std::map<std::vector<const void*>, BlockId> knownFonts;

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
std::uint16_t storedCount(std::size_t count);  // throws std::length_error if it needs more than 16 bits

// A block that may be used several times. If it is new, the caller has to fill it.
struct SharedBlock {
    OutBlock block;
    bool isNew = false;
};
SharedBlock vxSerialRefId(VX_SERIAL_CONTEXT& image, const void* address, std::size_t size);
BlockId vxSerialCopyString(VX_SERIAL_CONTEXT& image, const Text& text);  // 0 if not given
// Writes a text into a new block. vxSerialCopyString() writes a text only once, because it finds the block again by the
// address of the text. That is not possible for temporary texts: another text can have the same address later.
BlockId copyCharacters(VX_SERIAL_CONTEXT& image, std::u16string_view text);

// Writes into each block the numbers of the next and the previous one. Returns the number of the first block, or 0 if
// there are none.
BlockId chained(std::span<const OutBlock> blocks);

std::vector<std::byte> vxSerialWriteImage(VX_SERIAL_CONTEXT&& image);

// Reading

struct VX_LOADER_CONTEXT;

// A block that is being read. If a record refers to no block, the id is 0. Reading beyond the end of a block throws
// BytesMissing.
struct InBlock {
    VX_LOADER_CONTEXT* image = nullptr;
    BlockId id = 0;
    std::span<const std::byte> bytes;

    explicit operator bool() const { return id != 0; }

    template <class Number>  // reads a number in the byte order in which the report was stored
    Number get(int offset) const;
    template <class Number>  // reads a number without swapping its bytes
    Number plain(int offset) const {
        mustHold(offset >= 0 && static_cast<std::size_t>(offset) + sizeof(Number) <= bytes.size());
        return plainAt<Number>(bytes, static_cast<std::size_t>(offset));
    }
    InBlock block(int offset, std::size_t minSize = 0) const;  // the block whose number is at the offset
    Text text(int offset) const;                               // the text in the block whose number is at the offset
    Text characters(int offset) const;                         // a text that begins at the offset and ends with a zero
};

struct VX_LOADER_CONTEXT {
    std::vector<std::span<const std::byte>> blocks;
    ByteOrder order = ByteOrder::little;
    std::unordered_map<const std::byte*, Text> texts;  // by the address of their first character

    // Limits for the size of the report that is read. A block can be used again and again, so a few bytes could
    // otherwise become a huge report.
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
