#include "platform/memory/memory_pool.h"

#include <sys/mman.h>

#include <atomic>
#include <cstdint>
#include <new>

namespace {

// What the system can hand out as one page.
constexpr std::size_t pieceSize = 2 * 1024 * 1024;
constexpr std::size_t worthIt = 1024 * 1024, longest = pieceSize / 16;

// At a multiple of its size, so that everything in a piece leads to its beginning.
void* newPiece() {
    void* const mapped = ::mmap(nullptr, 2 * pieceSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) throw std::bad_alloc();
    const auto start = reinterpret_cast<std::uintptr_t>(mapped);
    const std::uintptr_t aligned = (start + pieceSize - 1) & ~(pieceSize - 1);
    if (aligned != start) ::munmap(mapped, aligned - start);
    ::munmap(reinterpret_cast<void*>(aligned + pieceSize), start + pieceSize - aligned);
    ::madvise(reinterpret_cast<void*>(aligned), pieceSize, MADV_HUGEPAGE);
    return reinterpret_cast<void*>(aligned);
}

}  // namespace

// The pool holds `mine` uses from the start and gives back at the end those it handed nothing out for, so that take()
// does not count.
struct MemoryPool::Piece {
    static constexpr std::uint32_t mine = 1u << 30;

    std::atomic<std::uint32_t> uses = mine;
    std::uint32_t taken = 0;
    std::size_t end = sizeof(Piece);

    void drop(std::uint32_t count) noexcept {
        if (uses.fetch_sub(count, std::memory_order_acq_rel) == count) ::munmap(this, pieceSize);
    }
};

void* MemoryPool::take(std::size_t bytes) {
    if (bytes > longest || asked_ < worthIt) {
        asked_ += bytes;
        return nullptr;
    }
    bytes = (bytes + 7) & ~std::size_t{7};
    if (!piece_ || pieceSize - piece_->end < bytes) {
        leavePiece();
        piece_ = new (newPiece()) Piece;
    }
    void* const memory = reinterpret_cast<std::byte*>(piece_) + piece_->end;
    piece_->end += bytes;
    ++piece_->taken;
    return memory;
}

void MemoryPool::giveBack(void* memory) noexcept {
    const auto address = reinterpret_cast<std::uintptr_t>(memory);
    reinterpret_cast<Piece*>(address & ~(pieceSize - 1))->drop(1);
}

void MemoryPool::startAgain() noexcept {
    leavePiece();
    asked_ = 0;
}

void MemoryPool::leavePiece() noexcept {
    if (Piece* piece = std::exchange(piece_, nullptr)) piece->drop(Piece::mine - piece->taken);
}
