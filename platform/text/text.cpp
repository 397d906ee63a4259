/*
 * Allocates, fills and frees the memory of texts. A block holds its header, the units and a final
 * zero in one piece, and comes from the heap if there is no pool or the pool returns null. The
 * lowest bit of `uses` records the origin, by which release() and destroy() choose how to free it.
 */
#include "platform/text/text.h"

#include "platform/memory/memory_pool.h"

#include <cstring>
#include <new>
#include <stdexcept>

Text::Text(std::u16string_view text) : block_(allocate(text.size(), nullptr)) { fill(text); }
Text::Text(std::u16string_view text, MemoryPool& pool) : block_(allocate(text.size(), &pool)) { fill(text); }

void Text::fill(std::u16string_view text) {
    char16_t* to = characters(block_);
    if (!text.empty()) std::memcpy(to, text.data(), text.size() * sizeof(char16_t));
    to[text.size()] = 0;
}

Text::Block* Text::allocate(std::size_t room, MemoryPool* pool) {
    if (room > 0x7FFFFFF0) throw std::length_error("text too long");
    const std::size_t size = sizeof(Block) + (room + 1) * sizeof(char16_t);
    void* const pooled = pool ? pool->take(size) : nullptr;
    void* const memory = pooled ? pooled : ::operator new(size);
    return new (memory) Block{pooled ? oneUse | inPool : oneUse, static_cast<std::uint32_t>(room)};
}

// Sets the length of a text that was written. Slightly too much memory is kept, because a copy would cost more than the
// few unused units.
void Text::finish(std::size_t room, std::size_t size) {
    characters(block_)[size] = 0;
    block_->length = static_cast<std::uint32_t>(size);
    // With room for 100 units, 70 stay in place (30 unused, limit 33), but 60 are copied (40
    // unused, limit 31).
    if (room - size > 16 + size / 4) *this = Text(view());
}

void Text::release(Block* block) noexcept {
    if (block->uses & inPool)
        MemoryPool::giveBack(block);
    else
        ::operator delete(block);
}

void Text::destroy(std::span<Text> texts) noexcept {
    MemoryPool::Returns returns;
    for (Text& text : texts) {
        // Null keeps the destructor from counting down again. A pooled block with one user goes
        // from 3 to 1, below oneUse, and is freed.
        Block* const block = std::exchange(text.block_, nullptr);
        if (!block || (block->uses -= oneUse) >= oneUse) continue;
        if (block->uses & inPool)
            returns.add(block);
        else
            ::operator delete(block);
    }
}
