// Memory for very many things that come and go together, such as the values of a million rows.
//
// They lie side by side in large pieces, which saves an allocation for each and, above all, the time the system takes
// to hand out memory in small pages. A piece is given back when everything in it was, so one that is likely to be
// replaced on its own is better kept elsewhere.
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

    // Null as long as little was asked for, and for a large part of a piece: ordinary memory is better then.
    // All bytes are zero, and the place suits every type that needs no more than 8.
    void* take(std::size_t bytes) {
        bytes = (bytes + 7) & ~std::size_t{7};
        if (bytes > left_) return takeElsewhere(bytes);
        left_ -= bytes;
        ++taken_;
        return std::exchange(next_, next_ + bytes);
    }

    // From any thread, also when the pool is gone.
    static void giveBack(void* memory) noexcept { Returns().add(memory); }

    // For many that are given back together, which is faster.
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

    void startAgain() noexcept;  // as if nothing had been asked for

private:
    static constexpr std::size_t pieceSize = 2 * 1024 * 1024;
    static Piece* pieceOf(void* memory) {
        return reinterpret_cast<Piece*>(reinterpret_cast<std::uintptr_t>(memory) & ~(pieceSize - 1));
    }
    void* takeElsewhere(std::size_t bytes);
    void leavePiece() noexcept;

    Piece* piece_ = nullptr;
    std::byte* next_ = nullptr;
    std::size_t left_ = 0;     // behind `next_`
    std::uint32_t taken_ = 0;  // of this piece
    std::size_t asked_ = 0;    // before there was one
};
