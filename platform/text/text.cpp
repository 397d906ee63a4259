#include "platform/text/text.h"

#include <cstring>
#include <new>
#include <stdexcept>

Text::Text(std::u16string_view text) {
    block_ = allocate(text.size());
    char16_t* to = characters(block_);
    if (!text.empty()) std::memcpy(to, text.data(), text.size() * sizeof(char16_t));
    to[text.size()] = 0;
}

Text::Block* Text::allocate(std::size_t room) {
    if (room > 0x7FFFFFF0) throw std::length_error("text too long");
    void* memory = ::operator new(sizeof(Block) + (room + 1) * sizeof(char16_t));
    return new (memory) Block{1, static_cast<std::uint32_t>(room)};
}

// Keeps memory that is a little too large; a copy costs more than a few units.
void Text::finish(std::size_t room, std::size_t size) {
    characters(block_)[size] = 0;
    block_->length = static_cast<std::uint32_t>(size);
    if (room - size > 16 + size / 4) *this = Text(view());
}

void Text::release(Block* block) noexcept { ::operator delete(block); }
