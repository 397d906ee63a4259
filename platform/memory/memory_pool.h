// Memory for very many things that come and go together, such as the values of a million rows.
//
// They lie side by side in large pieces, which saves an allocation for each and, above all, the time the system takes
// to hand out memory in small pages. A piece is given back when everything in it was, so one that is likely to be
// replaced on its own is better kept elsewhere.
#pragma once

#include <cstddef>
#include <utility>

class MemoryPool {
public:
    MemoryPool() noexcept = default;
    MemoryPool(const MemoryPool&) = delete;
    MemoryPool& operator=(const MemoryPool&) = delete;
    ~MemoryPool() { leavePiece(); }

    // Null as long as little was asked for, and for a large part of a piece: ordinary memory is better then.
    // All bytes are zero, and the place suits every type that needs no more than 8.
    void* take(std::size_t bytes);
    // From any thread, also when the pool is gone.
    static void giveBack(void* memory) noexcept;

    void startAgain() noexcept;  // as if nothing had been asked for

private:
    struct Piece;
    void leavePiece() noexcept;

    Piece* piece_ = nullptr;
    std::size_t asked_ = 0;
};
