// Texts of the engine: UTF-16, immutable, shared.
//
// Copying a Text only increments a reference count; the characters are never copied and never change. The count is not
// atomic: a Text, like the report that holds it, belongs to one thread at a time. Text constants are u"..." literals.
//
// A Text without a value (null) is not the same as an empty one: given() returns false for it. But comparisons only see
// the characters, so null and an empty text are equal there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string_view>
#include <utility>

class MemoryPool;

class Text {
public:
    Text() noexcept = default;
    Text(std::u16string_view characters);
    Text(const char16_t* characters) : Text(characters ? Text(std::u16string_view(characters)) : Text()) {}

    // Allocates the text in a pool if possible, for texts that are freed together.
    Text(std::u16string_view characters, MemoryPool& pool);

    Text(const Text& other) noexcept : block_(other.block_) {
        if (block_) block_->uses += oneUse;
    }
    Text(Text&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
    Text& operator=(Text other) noexcept {
        std::swap(block_, other.block_);
        return *this;
    }
    ~Text() {
        if (block_ && (block_->uses -= oneUse) < oneUse) release(block_);
    }

    // Creates a text in place: `write` gets memory for `room` units, writes the characters, and returns how many units
    // it wrote.
    template <class Write>
    static Text written(std::size_t room, Write&& write) {
        Text text;
        text.block_ = allocate(room);
        text.finish(room, write(characters(text.block_)));
        return text;
    }

    // Clears many texts at once, which is faster if they are in the same pool.
    static void destroy(std::span<Text> texts) noexcept;

    bool given() const { return block_ != nullptr; }
    bool empty() const { return size() == 0; }
    std::size_t size() const { return block_ ? block_->length : 0; }

    const char16_t* c_str() const { return block_ ? characters(block_) : u""; }  // ends with a zero unit
    std::u16string_view view() const { return {c_str(), size()}; }
    operator std::u16string_view() const { return view(); }

    // Whether both texts use the same memory. This is a quick test for equality, but equal texts can be in different
    // memory.
    bool sharesWith(const Text& other) const { return block_ == other.block_; }

    friend bool operator==(const Text& a, const Text& b) { return a.block_ == b.block_ || a.view() == b.view(); }
    friend bool operator==(const Text& a, std::u16string_view b) { return a.view() == b; }
    friend bool operator==(const Text& a, const char16_t* b) { return a.view() == b; }

private:
    struct Block {
        std::uint32_t uses;  // the reference count in steps of oneUse; the lowest bit is set if the block is in a pool
        std::uint32_t length;
    };
    static constexpr std::uint32_t oneUse = 2, inPool = 1;

    static char16_t* characters(Block* block) { return reinterpret_cast<char16_t*>(block + 1); }
    static Block* allocate(std::size_t room, MemoryPool* pool = nullptr);
    static void release(Block* block) noexcept;
    void fill(std::u16string_view text);
    void finish(std::size_t room, std::size_t size);

    Block* block_ = nullptr;
};

template <>
struct std::hash<Text> {
    std::size_t operator()(const Text& text) const { return std::hash<std::u16string_view>()(text.view()); }
};
