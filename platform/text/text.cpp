#include "platform/text/text.h"

#include <cstring>
#include <new>
#include <stdexcept>

Text::Text(std::u16string_view text) {
    if (text.size() > 0x7FFFFFF0) throw std::length_error("text too long");
    void* memory = ::operator new(sizeof(Block) + (text.size() + 1) * sizeof(char16_t));
    block_ = new (memory) Block{1, static_cast<std::uint32_t>(text.size())};
    char16_t* to = characters(block_);
    if (!text.empty()) std::memcpy(to, text.data(), text.size() * sizeof(char16_t));
    to[text.size()] = 0;
}

void Text::release(Block* block) noexcept { ::operator delete(block); }
