/*
 * Builds an image as one growing array of bytes and takes it apart again. newBlock() appends and
 * numbers the blocks, and the other writing functions find, fill or link them.
 * vxSerialWriteImage() has to come last, since it stores the final count and gives the bytes away.
 * For reading, loaderReadBlocks() splits the bytes into spans, so the bytes have to outlive the
 * context. vxLoaderResolveRef() then turns stored numbers into blocks.
 */
#include "engine/storage/image/blocks.h"

#include "engine/storage/image/image.h"

#include <stdexcept>

namespace {

constexpr char letters[] = {'K', 'V', 'X'};
constexpr char version[] = {'1', '0', '0', '0'};
constexpr std::size_t headerSize = 12;
constexpr int orderAt = 7, countAt = 8;
constexpr std::byte ownOrder{0};

// Limits for the size of a report that is read from its stored binary form, the image: the number of its parts, such as
// objects and values, and of the characters in its texts. These are the limits for a very small image. They grow with
// the size of the image.
constexpr std::size_t partsOfSmallest = 100'000, charactersOfSmallest = 50'000'000;

// Whether this is an image of version 1000 or later.
bool hasHeader(std::span<const std::byte> image) {
    const auto isDigit = [](std::byte byte) { return byte >= std::byte{'0'} && byte <= std::byte{'9'}; };
    if (image.size() < headerSize || std::memcmp(image.data(), letters, sizeof letters) != 0) return false;
    const auto digits = image.subspan(sizeof letters, sizeof version);
    return std::ranges::all_of(digits, isDigit) && digits[0] != std::byte{'0'};
}

}  // namespace

// Writing

VX_SERIAL_CONTEXT::VX_SERIAL_CONTEXT() : bytes(headerSize) {
    std::memcpy(bytes.data(), letters, sizeof letters);
    std::memcpy(bytes.data() + sizeof letters, version, sizeof version);
    bytes[orderAt] = ownOrder;
}

// The first block has its size at 12 and its content at 16. begin is an offset and not a pointer,
// so an OutBlock stays usable when later blocks make the array move.
OutBlock newBlock(VX_SERIAL_CONTEXT& image, std::size_t size) {
    const auto stored = static_cast<std::uint32_t>(size);
    const std::size_t begin = image.bytes.size() + sizeof stored;
    image.bytes.resize(begin + size);
    putPlain(image.bytes, begin - sizeof stored, stored);
    return {&image, ++image.lastId, begin};
}

std::uint16_t storedCount(std::size_t count) {
    if (count > UINT16_MAX) throw std::length_error("a list is too long for the image of a report");
    return static_cast<std::uint16_t>(count);
}

SharedBlock vxSerialRefId(VX_SERIAL_CONTEXT& image, const void* address, std::size_t size) {
    // lastId + 1 is the number that newBlock() gives next, so no other block may be created in
    // between.
    const auto [known, isNew] = image.known.try_emplace(address, image.lastId + 1);
    // For a known block only the number is useful. Its begin is 0, so nothing may be set through
    // it.
    if (!isNew) return {{&image, known->second, 0}, false};
    return {newBlock(image, size), true};
}

BlockId vxSerialCopyString(VX_SERIAL_CONTEXT& image, const Text& text) {
    if (!text.given()) return 0;
    // A new entry starts as 0, which is no valid number and so shows that the text is not written
    // yet.
    BlockId& known = image.known[text.c_str()];
    if (known == 0) known = copyCharacters(image, text);
    return known;
}

BlockId copyCharacters(VX_SERIAL_CONTEXT& image, std::u16string_view text) {
    const std::size_t size = text.size() * sizeof(char16_t);
    // The extra character stays 0 and ends the text: two characters take 6 bytes.
    const OutBlock block = newBlock(image, size + sizeof(char16_t));
    std::memcpy(image.bytes.data() + block.begin, text.data(), size);
    return block.id;
}

// For blocks 5, 7 and 9, block 7 gets 9 at offset 0 and 5 at offset 4, and the result is 5. The
// outer ends stay 0. So the first 8 bytes of a block in a chain are reserved for these links.
BlockId chained(std::span<const OutBlock> blocks) {
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        blocks[i - 1].set(0, blocks[i].id);
        blocks[i].set(4, blocks[i - 1].id);
    }
    return blocks.empty() ? 0 : blocks[0].id;
}

std::vector<std::byte> vxSerialWriteImage(VX_SERIAL_CONTEXT&& image) {
    putPlain(image.bytes, countAt, image.lastId);
    return std::move(image.bytes);
}

// Reading

ByteOrder byteOrderOf(std::span<const std::byte> image) {
    return image[orderAt] == ownOrder ? ByteOrder::little : ByteOrder::big;
}

VX_LOADER_CONTEXT loaderReadBlocks(std::span<const std::byte> bytes) {
    mustHold(hasHeader(bytes));
    VX_LOADER_CONTEXT image;
    image.order = byteOrderOf(bytes);
    image.partsLeft = bytes.size() + partsOfSmallest;
    image.charactersLeft = 10 * bytes.size() + charactersOfSmallest;
    const auto count = inOrder(image.order, plainAt<std::uint32_t>(bytes, countAt));
    ByteReader blocks(bytes.subspan(headerSize), image.order);
    // Each block takes at least the 4 bytes of its size, so 40 remaining bytes allow no more than
    // 10 blocks. Without this check, a wrong count could reserve far too much memory.
    mustHold(count <= blocks.left() / sizeof(std::uint32_t));
    image.blocks.reserve(count);
    while (image.blocks.size() < count) image.blocks.push_back(blocks.take(blocks.take<std::uint32_t>()));
    return image;
}

InBlock vxLoaderResolveRef(VX_LOADER_CONTEXT& image, BlockId id, std::size_t minSize) {
    if (id == 0) return {};
    mustHold(id <= image.blocks.size() && image.blocks[id - 1].size() >= minSize);
    return {&image, id, image.blocks[id - 1]};
}

InBlock InBlock::block(int offset, std::size_t minSize) const {
    return vxLoaderResolveRef(*image, get<BlockId>(offset), minSize);
}

Text InBlock::text(int offset) const {
    const InBlock block = this->block(offset);
    return block ? block.characters(0) : Text();
}

// Reads a text. The bytes of its characters are never swapped.
Text InBlock::characters(int offset) const {
    mustHold(static_cast<std::size_t>(offset) < bytes.size());
    const auto stored = bytes.subspan(offset);
    const auto [known, isNew] = image->texts.try_emplace(stored.data());
    if (isNew)
        known->second = Text::written(stored.size() / sizeof(char16_t), [&](char16_t* characters) {
            // Without a zero, the text ends with the block. An odd last byte is ignored: 7 bytes
            // give 3 characters.
            char16_t* const end = characters + stored.size() / sizeof(char16_t);
            std::memcpy(characters, stored.data(), static_cast<std::size_t>(end - characters) * sizeof(char16_t));
            return static_cast<std::size_t>(std::find(characters, end, u'\0') - characters);
        });
    // This counts each use, even if the text was already read, because a few bytes can be referred
    // to many times.
    image->countCharacters(known->second.size());
    return known->second;
}
