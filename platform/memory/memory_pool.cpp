#include "platform/memory/memory_pool.h"

#include "platform/memory/large_vector.h"

#include <atomic>

// The piece is freed when `uses` reaches 0. Changing `uses` is slow, because several threads share it. So
// MemoryPool::take() leaves it alone, and counts the objects that it takes from the piece in MemoryPool::taken_.
// Meanwhile, `uses` is the large number `mine`, minus 1 for each object that was freed. When the pool no longer needs
// the piece, it subtracts `mine` and adds `taken_`. From then on, `uses` is the number of objects that were not freed
// yet.
struct MemoryPool::Piece {
    static constexpr std::uint32_t mine = 1u << 30;

    std::atomic<std::uint32_t> uses = mine;
    alignas(8) std::byte memory[];

    void drop(std::uint32_t count) noexcept {
        if (uses.fetch_sub(count, std::memory_order_acq_rel) == count) giveBackLargePages(this, pieceSize);
    }
};

void* MemoryPool::takeElsewhere(std::size_t bytes) {
    constexpr std::size_t worthIt = 1024 * 1024, longest = pieceSize / 16;
    if (bytes > longest || asked_ < worthIt) {
        asked_ += bytes;
        return nullptr;
    }
    leavePiece();
    piece_ = new (takeLargePages(pieceSize)) Piece;
    next_ = piece_->memory;
    left_ = pieceSize - offsetof(Piece, memory);
    return take(bytes);
}

void MemoryPool::Returns::finish() noexcept {
    if (piece_) piece_->drop(std::exchange(count_, 0));
}

void MemoryPool::startAgain() noexcept {
    leavePiece();
    asked_ = 0;
}

void MemoryPool::leavePiece() noexcept {
    if (piece_) piece_->drop(Piece::mine - taken_);
    piece_ = nullptr;
    left_ = taken_ = 0;
}
