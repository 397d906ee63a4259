#include "engine/rows/large_object.h"

#include "engine/rows/rows.h"
#include "platform/files/temporary_file.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <mutex>

namespace {

constexpr std::size_t maxInMemory = 10240;

// A temporary file that many long objects share, because a process can only open a limited number of files. The file is
// deleted with the last object in it.
class SharedFile {
public:
    // Writes the bytes and returns their position, or std::nullopt if that fails, for example because the disk is full.
    std::optional<std::uint64_t> add(std::span<const std::byte> bytes) {
        if (!file_.isOpen()) return {};
        const std::uint64_t place = end_.fetch_add(roomFor(bytes.size()));  // no other thread gets this position
        if (file_.write(place, bytes)) return place;
        drop(place, bytes.size());
        return {};
    }
    void drop(std::uint64_t place, std::size_t size) {
        if (place >= readByOthers_) file_.release(place, roomFor(size));
    }
    bool read(std::uint64_t place, std::span<std::byte> bytes) const { return file_.read(place, bytes); }

    void keepForOthers() { readByOthers_ = end_.load(); }
    bool isLong() const {
        constexpr std::uint64_t most = 64 * 1024 * 1024;
        return end_ > most;
    }

private:
    // Rounds up to whole blocks, because only whole blocks can be freed on the disk.
    static std::uint64_t roomFor(std::size_t size) {
        constexpr std::uint64_t block = 4096;
        return (size + block - 1) / block * block;
    }

    TemporaryFile file_;
    std::atomic<std::uint64_t> end_ = 0;
    std::atomic<std::uint64_t> readByOthers_ = 0;  // bytes before this position are also read by a forked process
};

// The file to which new objects are written. After fork(), both processes still read the old file, and the new process
// writes to a file of its own. From then on, the space of the old objects is only freed when the whole file is deleted.
// So if the file is long, the first process begins a new one, too.
class CurrentFile {
public:
    static std::shared_ptr<SharedFile> get() {
        CurrentFile& current = only();
        const std::lock_guard guard(current.lock_);
        std::shared_ptr<SharedFile> file = current.file_.lock();
        if (!file) current.file_ = file = std::make_shared<SharedFile>();
        return file;
    }

private:
    CurrentFile() { pthread_atfork(share, goOn, leave); }
    static CurrentFile& only() {
        // Never deleted, because programs may still destroy reports while they exit.
        static CurrentFile* const current = new CurrentFile;
        return *current;
    }
    static void share() {
        only().lock_.lock();
        const std::shared_ptr<SharedFile> file = only().file_.lock();
        if (!file) return;
        file->keepForOthers();
        if (file->isLong()) only().file_.reset();
    }
    static void goOn() { only().lock_.unlock(); }
    static void leave() {
        only().file_.reset();
        goOn();
    }

    std::mutex lock_;
    std::weak_ptr<SharedFile> file_;
};

}  // namespace

struct LargeBytes::Kept {
    explicit Kept(std::span<const std::byte> bytes) : size(bytes.size()) {
        if (size > maxInMemory) {
            const std::shared_ptr<SharedFile> shared = CurrentFile::get();
            if (const auto added = shared->add(bytes)) {
                file = shared;
                place = *added;
                return;
            }
        }
        inMemory.assign(bytes.begin(), bytes.end());
    }
    ~Kept() {
        if (file) file->drop(place, size);
    }
    Kept(const Kept&) = delete;
    Kept& operator=(const Kept&) = delete;

    std::size_t size;
    std::vector<std::byte> inMemory;
    std::shared_ptr<SharedFile> file;  // null if the bytes are in memory
    std::uint64_t place = 0;
};

LargeBytes::LargeBytes(std::span<const std::byte> bytes) : kept_(std::make_shared<Kept>(bytes)) {}

std::size_t LargeBytes::size() const { return kept_ ? kept_->size : 0; }

std::vector<std::byte> LargeBytes::read(std::size_t most) const {
    if (!kept_) return {};
    const std::size_t wanted = std::min(most, kept_->size);
    if (!kept_->file) return {kept_->inMemory.begin(), kept_->inMemory.begin() + static_cast<std::ptrdiff_t>(wanted)};
    std::vector<std::byte> bytes(wanted);
    if (!kept_->file->read(kept_->place, bytes)) throw RowsUnreadable();
    return bytes;
}

bool LargeBytes::holds(std::span<const std::byte> bytes) const {
    return given() && size() == bytes.size() && std::ranges::equal(read(), bytes);
}
