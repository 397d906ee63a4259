// Memory for very many objects that are made and freed together, such as the values of a million rows.
//
// They are stored side by side in large pieces. That saves an allocation for each of them and, above all, the time that
// the system needs to provide memory in small pages. A piece is freed when everything in it has been freed. So objects
// that are likely to be replaced one by one should not be stored here.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

class MemoryPool {
    struct Piece;

public:
    MemoryPool() noexcept = default;
    MemoryPool(const MemoryPool&) = delete;
    MemoryPool& operator=(const MemoryPool&) = delete;
    ~MemoryPool() { leavePiece(); }

    // Returns memory for an object, aligned to 8 bytes and filled with zeros. Can return null for large objects, and
    // returns null until a total of about 1 MB was requested from the pool. Use ordinary memory then.
    void* take(std::size_t bytes) {
        bytes = (bytes + 7) & ~std::size_t{7};
        if (bytes > left_) return takeElsewhere(bytes);
        left_ -= bytes;
        ++taken_;
        return std::exchange(next_, next_ + bytes);
    }

    // Frees an object. Can be called from any thread, even after the pool was destroyed.
    static void giveBack(void* memory) noexcept { Returns().add(memory); }

    // Frees many objects together, which is faster.
    class Returns {
    public:
        Returns() = default;
        Returns(const Returns&) = delete;
        Returns& operator=(const Returns&) = delete;
        ~Returns() { finish(); }
        void add(void* memory) noexcept {
            Piece* const piece = pieceOf(memory);
            if (piece != piece_) finish();
            piece_ = piece;
            ++count_;
        }

    private:
        void finish() noexcept;
        Piece* piece_ = nullptr;
        std::uint32_t count_ = 0;
    };

    void startAgain() noexcept;  // the next take() behaves as in a new pool

private:
    static constexpr std::size_t pieceSize = 2 * 1024 * 1024;
    static Piece* pieceOf(void* memory) {
        return reinterpret_cast<Piece*>(reinterpret_cast<std::uintptr_t>(memory) & ~(pieceSize - 1));
    }
    void* takeElsewhere(std::size_t bytes);
    void leavePiece() noexcept;

    Piece* piece_ = nullptr;
    std::byte* next_ = nullptr;
    std::size_t left_ = 0;     // free bytes after `next_`
    std::uint32_t taken_ = 0;  // number of objects in the current piece
    std::size_t asked_ = 0;    // bytes that were requested, but not taken from the pool
};
